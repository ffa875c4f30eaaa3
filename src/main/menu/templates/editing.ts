/*
 * Describes the Edit, Paragraph and Format menus, and the short Edit menu of the preferences
 * window. The functions read the language and the preferences when they are called, so a change to
 * either shows only in a menu that is built anew. They set no check marks or enabled flags:
 * `showMenuState` does that afterwards and finds the items by their ids, which therefore have to
 * agree on both sides.
 */
import type { MenuItem } from 'shell'
import type { MessageKey } from '#common/i18n'
import { t } from '../../i18n'
import type { MenuEntryId } from '../itemIds'
import { type MenuItems, pushing, SEPARATOR } from './items'

/**
 * The literal types let `paragraph.heading-${level}` be checked as a command id; a plain `number`
 * would not do.
 */
const HEADING_LEVELS = [1, 2, 3, 4, 5, 6] as const
/**
 * These serve as labels without translation, because the check mark depends on the label being
 * equal to the `alertType` that the page reports, such as "TIP".
 */
const ALERT_TYPES = ['NOTE', 'TIP', 'IMPORTANT', 'WARNING', 'CAUTION'] as const

export function edit(items: MenuItems): MenuItem {
  // The id is made from the ending, as in `crlfLineEndingMenuEntry`, and `satisfies` has the
  // compiler check it against the known ids. Until a line ending is reported, neither item is
  // checked.
  const lineEnding = (labelKey: MessageKey, ending: 'lf' | 'crlf'): MenuItem => ({
    id: `${ending}LineEndingMenuEntry` satisfies MenuEntryId,
    label: t(labelKey),
    type: 'radio',
    choose: pushing('lv::set-line-ending', ending),
  })
  return {
    label: t('menu.edit.edit'),
    submenu: [
      items.command('edit.undo'),
      items.command('edit.redo'),
      SEPARATOR,
      ...clipboard(items),
      SEPARATOR,
      items.command('edit.copy-as-rich'),
      items.command('edit.copy-as-html', t('menu.edit.copyAsHtml')),
      items.command('edit.paste-as-plaintext'),
      SEPARATOR,
      items.command('edit.select-all'),
      SEPARATOR,
      items.command('edit.duplicate'),
      items.command('edit.create-paragraph'),
      items.command('edit.delete-paragraph'),
      SEPARATOR,
      items.command('edit.find'),
      items.command('edit.find-next'),
      items.command('edit.find-previous'),
      items.command('edit.replace'),
      SEPARATOR,
      items.command('edit.find-in-folder'),
      SEPARATOR,
      ...(items.isMac ? [items.command('edit.screenshot'), SEPARATOR] : []),
      {
        label: t('menu.edit.lineEnding'),
        submenu: [lineEnding('menu.edit.lineEndingCrlf', 'crlf'), lineEnding('menu.edit.lineEndingLf', 'lf')],
      },
    ],
  }
}

/** The Edit menu of the preferences window. */
export function prefEdit(items: MenuItems): MenuItem {
  // Select All is built as a role here, but as a command in `edit`.
  return {
    label: t('menu.edit.edit'),
    submenu: [...clipboard(items), SEPARATOR, items.role('edit.select-all', 'selectAll')],
  }
}

/**
 * Shared by both Edit menus, so a change here shows in the main one and in that of the preferences
 * window.
 */
function clipboard(items: MenuItems): MenuItem[] {
  return [items.role('edit.cut', 'cut'), items.role('edit.copy', 'copy'), items.role('edit.paste', 'paste')]
}

/**
 * Alerts and math blocks appear only if their preferences are on. Leaving an item out is harmless
 * to the code that sets the flags, as it skips ids it does not find. The id of the menu itself
 * lets the whole of it be disabled in reading mode or without a document.
 */
export function paragraph(items: MenuItems): MenuItem {
  const { preferences } = items.sources
  return {
    id: 'paragraphMenuEntry' satisfies MenuEntryId,
    label: t('menu.paragraph.title'),
    submenu: [
      ...HEADING_LEVELS.map((level) => items.check(`paragraph.heading-${level}`)),
      SEPARATOR,
      items.command('paragraph.upgrade-heading', t('menu.paragraph.promoteHeading')),
      items.command('paragraph.degrade-heading', t('menu.paragraph.demoteHeading')),
      SEPARATOR,
      items.check('paragraph.table'),
      items.check('paragraph.code-fence', t('menu.paragraph.codeFences')),
      items.check('paragraph.quote-block'),
      ...(preferences.getItem('githubAlerts') ? [githubAlerts()] : []),
      ...(preferences.getItem('texMathDollars')
        ? [items.check('paragraph.math-formula', t('menu.paragraph.mathBlock'))]
        : []),
      items.check('paragraph.html-block'),
      SEPARATOR,
      items.check('paragraph.order-list'),
      items.check('paragraph.bullet-list'),
      items.check('paragraph.task-list'),
      SEPARATOR,
      items.check('paragraph.loose-list-item'),
      SEPARATOR,
      items.check('paragraph.paragraph'),
      items.check('paragraph.horizontal-line', t('menu.paragraph.horizontalRule')),
      items.check('paragraph.front-matter'),
    ],
  }
}

/**
 * No command stands for an alert, so the flags are set by going through this submenu, not by
 * looking up each item's id. The type is sent after a space, as in `github-alert TIP`.
 */
function githubAlerts(): MenuItem {
  return {
    id: 'githubAlertsMenuItem' satisfies MenuEntryId,
    label: t('menu.paragraph.githubAlerts'),
    submenu: ALERT_TYPES.map((type) => ({
      id: `githubAlert${type}MenuItem`,
      label: type,
      type: 'check',
      choose: pushing('lv::editor-paragraph-action', { type: `github-alert ${type}` as const }),
    })),
  }
}

/**
 * Everything but the last item is a check item, because a format can be present in the selection
 * and is then marked. Clearing formats has no such state, so it is a plain command.
 */
export function format(items: MenuItems): MenuItem {
  return {
    id: 'formatMenuItem' satisfies MenuEntryId,
    label: t('menu.format.format'),
    submenu: [
      items.check('format.strong'),
      items.check('format.emphasis'),
      items.check('format.underline'),
      SEPARATOR,
      items.check('format.superscript'),
      items.check('format.subscript'),
      items.check('format.highlight'),
      SEPARATOR,
      items.check('format.inline-code'),
      items.check('format.inline-math'),
      SEPARATOR,
      items.check('format.strike'),
      items.check('format.hyperlink'),
      items.check('format.image'),
      SEPARATOR,
      items.command('format.clear-format', t('menu.format.clearFormat')),
    ],
  }
}
