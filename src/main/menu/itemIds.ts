import type { CommandId } from '#common/commands'

/** The items of commands that have a name of their own. */
const COMMAND_ITEMS = {
  'file.save': 'fileSaveMenuItem',
  'file.save-as': 'fileSaveAsMenuItem',
  'file.move-file': 'moveFileMenuItem',
  'file.rename-file': 'renameFileMenuItem',
  'file.export-file': 'exportMenuItem',
  'file.print': 'printMenuItem',
  'edit.undo': 'undoMenuItem',
  'edit.redo': 'redoMenuItem',
  'edit.cut': 'cutMenuItem',
  'edit.paste': 'pasteMenuItem',
  'edit.copy-as-rich': 'copyAsRichMenuItem',
  'edit.copy-as-html': 'copyAsHtmlMenuItem',
  'edit.paste-as-plaintext': 'pasteAsPlainTextMenuItem',
  'edit.duplicate': 'duplicateMenuItem',
  'edit.create-paragraph': 'createParagraphMenuItem',
  'edit.delete-paragraph': 'deleteParagraphMenuItem',
  'edit.find': 'findMenuItem',
  'edit.find-next': 'findNextMenuItem',
  'edit.find-previous': 'findPreviousMenuItem',
  'edit.replace': 'replaceMenuItem',
  'edit.screenshot': 'screenshot',
  'paragraph.heading-1': 'heading1MenuItem',
  'paragraph.heading-2': 'heading2MenuItem',
  'paragraph.heading-3': 'heading3MenuItem',
  'paragraph.heading-4': 'heading4MenuItem',
  'paragraph.heading-5': 'heading5MenuItem',
  'paragraph.heading-6': 'heading6MenuItem',
  'paragraph.upgrade-heading': 'upgradeHeadingMenuItem',
  'paragraph.degrade-heading': 'degradeHeadingMenuItem',
  'paragraph.table': 'tableMenuItem',
  'paragraph.code-fence': 'codeFencesMenuItem',
  'paragraph.quote-block': 'quoteBlockMenuItem',
  'paragraph.math-formula': 'mathBlockMenuItem',
  'paragraph.html-block': 'htmlBlockMenuItem',
  'paragraph.order-list': 'orderListMenuItem',
  'paragraph.bullet-list': 'bulletListMenuItem',
  'paragraph.task-list': 'taskListMenuItem',
  'paragraph.loose-list-item': 'looseListItemMenuItem',
  'paragraph.paragraph': 'paragraphMenuItem',
  'paragraph.horizontal-line': 'horizontalLineMenuItem',
  'paragraph.front-matter': 'frontMatterMenuItem',
  'format.strong': 'strongMenuItem',
  'format.emphasis': 'emphasisMenuItem',
  'format.underline': 'underlineMenuItem',
  'format.superscript': 'superscriptMenuItem',
  'format.subscript': 'subscriptMenuItem',
  'format.highlight': 'highlightMenuItem',
  'format.inline-code': 'inlineCodeMenuItem',
  'format.inline-math': 'inlineMathMenuItem',
  'format.strike': 'strikeMenuItem',
  'format.hyperlink': 'hyperlinkMenuItem',
  'format.image': 'imageMenuItem',
  'window.toggle-always-on-top': 'alwaysOnTopMenuItem',
  'view.read-only-mode': 'readOnlyModeMenuItem',
  'view.source-code-mode': 'sourceCodeModeMenuItem',
  'view.typewriter-mode': 'typewriterModeMenuItem',
  'view.focus-mode': 'focusModeMenuItem',
  'view.toggle-sidebar': 'sideBarMenuItem',
  'view.toggle-tabbar': 'tabBarMenuItem',
  'view.toggle-toc': 'tocMenuItem',
} as const satisfies Partial<Record<CommandId, string>>

const OTHER_ITEMS = [
  'convertWithPandocMenuItem',
  'crlfLineEndingMenuEntry',
  'lfLineEndingMenuEntry',
  'paragraphMenuEntry',
  'githubAlertsMenuItem',
  'formatMenuItem',
] as const

/** The ids by which `showMenuState` finds the items of an editor's menu. */
export type MenuItemId = (typeof COMMAND_ITEMS)[keyof typeof COMMAND_ITEMS] | (typeof OTHER_ITEMS)[number]

const known: ReadonlySet<string | undefined> = new Set([...Object.values(COMMAND_ITEMS), ...OTHER_ITEMS])

export function isMenuItemId(id: string | undefined): id is MenuItemId {
  return known.has(id)
}

const named: { readonly [Id in CommandId]?: MenuItemId } = COMMAND_ITEMS

/** The id of the item that stands for a command. */
export const itemIdOf = (command: CommandId): string => named[command] ?? command
