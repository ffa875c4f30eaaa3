import type { MenuItem } from 'shell'
import { t } from '../../i18n'
import { type MenuItems, pushing, SEPARATOR } from './items'

const HEADING_LEVELS = [1, 2, 3, 4, 5, 6] as const
const ALERT_TYPES = ['NOTE', 'TIP', 'IMPORTANT', 'WARNING', 'CAUTION'] as const

export function edit(items: MenuItems): MenuItem {
  const lineEnding = (labelKey: string, ending: 'lf' | 'crlf'): MenuItem => ({
    id: `${ending}LineEndingMenuEntry`,
    label: t(labelKey),
    type: 'radio',
    choose: pushing('lv::set-line-ending', ending),
  })
  return {
    label: t('menu.edit.edit'),
    submenu: [
      items.command('menu.edit.undo', 'edit.undo', 'undoMenuItem'),
      items.command('menu.edit.redo', 'edit.redo', 'redoMenuItem'),
      SEPARATOR,
      ...clipboard(items),
      SEPARATOR,
      items.command('menu.edit.copyAsRich', 'edit.copy-as-rich'),
      items.command('menu.edit.copyAsHtml', 'edit.copy-as-html'),
      items.command('menu.edit.pasteAsPlainText', 'edit.paste-as-plaintext', 'pasteAsPlainTextMenuItem'),
      SEPARATOR,
      items.command('menu.edit.selectAll', 'edit.select-all'),
      SEPARATOR,
      items.command('menu.edit.duplicate', 'edit.duplicate', 'duplicateMenuItem'),
      items.command('menu.edit.createParagraph', 'edit.create-paragraph', 'createParagraphMenuItem'),
      items.command('menu.edit.deleteParagraph', 'edit.delete-paragraph', 'deleteParagraphMenuItem'),
      SEPARATOR,
      items.command('menu.edit.find', 'edit.find', 'findMenuItem'),
      items.command('menu.edit.findNext', 'edit.find-next', 'findNextMenuItem'),
      items.command('menu.edit.findPrevious', 'edit.find-previous', 'findPreviousMenuItem'),
      items.command('menu.edit.replace', 'edit.replace', 'replaceMenuItem'),
      SEPARATOR,
      items.command('menu.edit.findInFolder', 'edit.find-in-folder'),
      SEPARATOR,
      ...(items.isMac
        ? [items.command('menu.edit.screenshot', 'edit.screenshot', 'screenshot'), SEPARATOR]
        : []),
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
    items.role('menu.edit.cut', 'edit.cut', 'cut', 'cutMenuItem'),
    items.role('menu.edit.copy', 'edit.copy', 'copy'),
    items.role('menu.edit.paste', 'edit.paste', 'paste', 'pasteMenuItem'),
  ]
}

export function paragraph(items: MenuItems): MenuItem {
  const { preferences } = items.sources
  return {
    id: 'paragraphMenuEntry',
    label: t('menu.paragraph.title'),
    submenu: [
      ...HEADING_LEVELS.map((level) =>
        items.check(
          `menu.paragraph.heading${level}`,
          `paragraph.heading-${level}`,
          `heading${level}MenuItem`,
        ),
      ),
      SEPARATOR,
      items.command('menu.paragraph.promoteHeading', 'paragraph.upgrade-heading', 'upgradeHeadingMenuItem'),
      items.command('menu.paragraph.demoteHeading', 'paragraph.degrade-heading', 'degradeHeadingMenuItem'),
      SEPARATOR,
      items.check('menu.paragraph.table', 'paragraph.table', 'tableMenuItem'),
      items.check('menu.paragraph.codeFences', 'paragraph.code-fence', 'codeFencesMenuItem'),
      items.check('menu.paragraph.quoteBlock', 'paragraph.quote-block', 'quoteBlockMenuItem'),
      ...(preferences.getItem('githubAlerts') ? [githubAlerts()] : []),
      ...(preferences.getItem('texMathDollars')
        ? [items.check('menu.paragraph.mathBlock', 'paragraph.math-formula', 'mathBlockMenuItem')]
        : []),
      items.check('menu.paragraph.htmlBlock', 'paragraph.html-block', 'htmlBlockMenuItem'),
      SEPARATOR,
      items.check('menu.paragraph.orderedList', 'paragraph.order-list', 'orderListMenuItem'),
      items.check('menu.paragraph.bulletList', 'paragraph.bullet-list', 'bulletListMenuItem'),
      items.check('menu.paragraph.taskList', 'paragraph.task-list', 'taskListMenuItem'),
      SEPARATOR,
      items.check('menu.paragraph.looseListItem', 'paragraph.loose-list-item', 'looseListItemMenuItem'),
      SEPARATOR,
      items.check('menu.paragraph.paragraph', 'paragraph.paragraph', 'paragraphMenuItem'),
      items.check('menu.paragraph.horizontalRule', 'paragraph.horizontal-line', 'horizontalLineMenuItem'),
      items.check('menu.paragraph.frontMatter', 'paragraph.front-matter', 'frontMatterMenuItem'),
    ],
  }
}

function githubAlerts(): MenuItem {
  return {
    id: 'githubAlertsMenuItem',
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
    id: 'formatMenuItem',
    label: t('menu.format.format'),
    submenu: [
      items.check('menu.format.bold', 'format.strong', 'strongMenuItem'),
      items.check('menu.format.italic', 'format.emphasis', 'emphasisMenuItem'),
      items.check('menu.format.underline', 'format.underline', 'underlineMenuItem'),
      SEPARATOR,
      items.check('menu.format.superscript', 'format.superscript', 'superscriptMenuItem'),
      items.check('menu.format.subscript', 'format.subscript', 'subscriptMenuItem'),
      items.check('menu.format.highlight', 'format.highlight', 'highlightMenuItem'),
      SEPARATOR,
      items.check('menu.format.inlineCode', 'format.inline-code', 'inlineCodeMenuItem'),
      items.check('menu.format.inlineMath', 'format.inline-math', 'inlineMathMenuItem'),
      SEPARATOR,
      items.check('menu.format.strikethrough', 'format.strike', 'strikeMenuItem'),
      items.check('menu.format.hyperlink', 'format.hyperlink', 'hyperlinkMenuItem'),
      items.check('menu.format.image', 'format.image', 'imageMenuItem'),
      SEPARATOR,
      items.command('menu.format.clearFormat', 'format.clear-format'),
    ],
  }
}
