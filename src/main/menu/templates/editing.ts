import type { MenuItem } from 'shell'
import type { MessageKey } from '#common/i18n'
import { t } from '../../i18n'
import type { MenuItemId } from '../itemIds'
import { type MenuItems, pushing, SEPARATOR } from './items'

const HEADING_LEVELS = [1, 2, 3, 4, 5, 6] as const
const ALERT_TYPES = ['NOTE', 'TIP', 'IMPORTANT', 'WARNING', 'CAUTION'] as const

export function edit(items: MenuItems): MenuItem {
  const lineEnding = (labelKey: MessageKey, ending: 'lf' | 'crlf'): MenuItem => ({
    id: `${ending}LineEndingMenuEntry` satisfies MenuItemId,
    label: t(labelKey),
    type: 'radio',
    choose: pushing('lv::set-line-ending', ending),
  })
  return {
    label: t('menu.edit.edit'),
    submenu: [
      items.command('menu.edit.undo', 'edit.undo'),
      items.command('menu.edit.redo', 'edit.redo'),
      SEPARATOR,
      ...clipboard(items),
      SEPARATOR,
      items.command('menu.edit.copyAsRich', 'edit.copy-as-rich'),
      items.command('menu.edit.copyAsHtml', 'edit.copy-as-html'),
      items.command('menu.edit.pasteAsPlainText', 'edit.paste-as-plaintext'),
      SEPARATOR,
      items.command('menu.edit.selectAll', 'edit.select-all'),
      SEPARATOR,
      items.command('menu.edit.duplicate', 'edit.duplicate'),
      items.command('menu.edit.createParagraph', 'edit.create-paragraph'),
      items.command('menu.edit.deleteParagraph', 'edit.delete-paragraph'),
      SEPARATOR,
      items.command('menu.edit.find', 'edit.find'),
      items.command('menu.edit.findNext', 'edit.find-next'),
      items.command('menu.edit.findPrevious', 'edit.find-previous'),
      items.command('menu.edit.replace', 'edit.replace'),
      SEPARATOR,
      items.command('menu.edit.findInFolder', 'edit.find-in-folder'),
      SEPARATOR,
      ...(items.isMac ? [items.command('menu.edit.screenshot', 'edit.screenshot'), SEPARATOR] : []),
      {
        label: t('menu.edit.lineEnding'),
        submenu: [lineEnding('menu.edit.lineEndingCrlf', 'crlf'), lineEnding('menu.edit.lineEndingLf', 'lf')],
      },
    ],
  }
}

/** The Edit menu of the preferences window. */
export function prefEdit(items: MenuItems): MenuItem {
  return {
    label: t('menu.edit.edit'),
    submenu: [
      ...clipboard(items),
      SEPARATOR,
      items.role('menu.edit.selectAll', 'edit.select-all', 'selectAll'),
    ],
  }
}

function clipboard(items: MenuItems): MenuItem[] {
  return [
    items.role('menu.edit.cut', 'edit.cut', 'cut'),
    items.role('menu.edit.copy', 'edit.copy', 'copy'),
    items.role('menu.edit.paste', 'edit.paste', 'paste'),
  ]
}

export function paragraph(items: MenuItems): MenuItem {
  const { preferences } = items.sources
  return {
    id: 'paragraphMenuEntry' satisfies MenuItemId,
    label: t('menu.paragraph.title'),
    submenu: [
      ...HEADING_LEVELS.map((level) =>
        items.check(`menu.paragraph.heading${level}`, `paragraph.heading-${level}`),
      ),
      SEPARATOR,
      items.command('menu.paragraph.promoteHeading', 'paragraph.upgrade-heading'),
      items.command('menu.paragraph.demoteHeading', 'paragraph.degrade-heading'),
      SEPARATOR,
      items.check('menu.paragraph.table', 'paragraph.table'),
      items.check('menu.paragraph.codeFences', 'paragraph.code-fence'),
      items.check('menu.paragraph.quoteBlock', 'paragraph.quote-block'),
      ...(preferences.getItem('githubAlerts') ? [githubAlerts()] : []),
      ...(preferences.getItem('texMathDollars')
        ? [items.check('menu.paragraph.mathBlock', 'paragraph.math-formula')]
        : []),
      items.check('menu.paragraph.htmlBlock', 'paragraph.html-block'),
      SEPARATOR,
      items.check('menu.paragraph.orderedList', 'paragraph.order-list'),
      items.check('menu.paragraph.bulletList', 'paragraph.bullet-list'),
      items.check('menu.paragraph.taskList', 'paragraph.task-list'),
      SEPARATOR,
      items.check('menu.paragraph.looseListItem', 'paragraph.loose-list-item'),
      SEPARATOR,
      items.check('menu.paragraph.paragraph', 'paragraph.paragraph'),
      items.check('menu.paragraph.horizontalRule', 'paragraph.horizontal-line'),
      items.check('menu.paragraph.frontMatter', 'paragraph.front-matter'),
    ],
  }
}

function githubAlerts(): MenuItem {
  return {
    id: 'githubAlertsMenuItem' satisfies MenuItemId,
    label: t('menu.paragraph.githubAlerts'),
    submenu: ALERT_TYPES.map((type) => ({
      id: `githubAlert${type}MenuItem`,
      label: type,
      type: 'check',
      choose: pushing('lv::editor-paragraph-action', { type: `github-alert ${type}` as const }),
    })),
  }
}

export function format(items: MenuItems): MenuItem {
  return {
    id: 'formatMenuItem' satisfies MenuItemId,
    label: t('menu.format.format'),
    submenu: [
      items.check('menu.format.bold', 'format.strong'),
      items.check('menu.format.italic', 'format.emphasis'),
      items.check('menu.format.underline', 'format.underline'),
      SEPARATOR,
      items.check('menu.format.superscript', 'format.superscript'),
      items.check('menu.format.subscript', 'format.subscript'),
      items.check('menu.format.highlight', 'format.highlight'),
      SEPARATOR,
      items.check('menu.format.inlineCode', 'format.inline-code'),
      items.check('menu.format.inlineMath', 'format.inline-math'),
      SEPARATOR,
      items.check('menu.format.strikethrough', 'format.strike'),
      items.check('menu.format.hyperlink', 'format.hyperlink'),
      items.check('menu.format.image', 'format.image'),
      SEPARATOR,
      items.command('menu.format.clearFormat', 'format.clear-format'),
    ],
  }
}
