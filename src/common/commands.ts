/*
 * Gives every action of the application an id and describes in one table how it is carried out and
 * when it may run. `COMMANDS` names the ids that a key can have, and `PaletteId` adds those that
 * only the palette offers. `COMMAND_TABLE` must have an entry for each of them, and small builders
 * fill in what the entries of a family share. The label keys and the lists behind `needsDocument`,
 * `needsRendering` and `isReadingCommandAllowed` are derived from that table once, when the module
 * loads, so a new command is mostly a matter of its entry there.
 */
import type { FormatType, ParagraphAction } from 'kivo/actions'
import type { Messages, Push } from './channels'
import type { EditAction, LayoutEntry, ViewMode } from './channels/commands'
import type { MessageKey } from './i18n'

/** Every action that the main process can run for a key or a menu item, by its one id. */
export const COMMANDS = {
  FILE_NEW_TAB: 'file.new-tab',
  FILE_NEW_FILE: 'file.new-window',
  FILE_OPEN_FILE: 'file.open-file',
  FILE_OPEN_FOLDER: 'file.open-folder',
  FILE_ADD_FOLDER: 'file.add-folder',
  FILE_QUICK_OPEN: 'file.quick-open',
  FILE_QUICK_OPEN_RECENT: 'file.quick-open-recent',
  FILE_SAVE: 'file.save',
  FILE_SAVE_AS: 'file.save-as',
  FILE_MOVE_FILE: 'file.move-file',
  FILE_RENAME_FILE: 'file.rename-file',
  FILE_IMPORT_FILE: 'file.import-file',
  FILE_EXPORT_FILE: 'file.export-file',
  FILE_EXPORT_FILE_PDF: 'file.export-file.pdf',
  FILE_PRINT: 'file.print',
  FILE_PREFERENCES: 'file.preferences',
  FILE_CHECK_UPDATE: 'file.check-update',
  FILE_CLOSE_TAB: 'file.close-tab',
  FILE_CLOSE_WINDOW: 'file.close-window',
  FILE_QUIT: 'file.quit',
  EDIT_UNDO: 'edit.undo',
  EDIT_REDO: 'edit.redo',
  EDIT_CUT: 'edit.cut',
  EDIT_COPY: 'edit.copy',
  EDIT_PASTE: 'edit.paste',
  EDIT_COPY_AS_RICH: 'edit.copy-as-rich',
  EDIT_COPY_AS_HTML: 'edit.copy-as-html',
  EDIT_PASTE_AS_PLAINTEXT: 'edit.paste-as-plaintext',
  EDIT_SELECT_ALL: 'edit.select-all',
  EDIT_DUPLICATE: 'edit.duplicate',
  EDIT_CREATE_PARAGRAPH: 'edit.create-paragraph',
  EDIT_DELETE_PARAGRAPH: 'edit.delete-paragraph',
  EDIT_FIND: 'edit.find',
  EDIT_FIND_NEXT: 'edit.find-next',
  EDIT_FIND_PREVIOUS: 'edit.find-previous',
  EDIT_REPLACE: 'edit.replace',
  EDIT_FIND_IN_FOLDER: 'edit.find-in-folder',
  EDIT_SCREENSHOT: 'edit.screenshot',
  PARAGRAPH_HEADING_1: 'paragraph.heading-1',
  PARAGRAPH_HEADING_2: 'paragraph.heading-2',
  PARAGRAPH_HEADING_3: 'paragraph.heading-3',
  PARAGRAPH_HEADING_4: 'paragraph.heading-4',
  PARAGRAPH_HEADING_5: 'paragraph.heading-5',
  PARAGRAPH_HEADING_6: 'paragraph.heading-6',
  PARAGRAPH_INCREASE_HEADING: 'paragraph.upgrade-heading',
  PARAGRAPH_DEGRADE_HEADING: 'paragraph.degrade-heading',
  PARAGRAPH_TABLE: 'paragraph.table',
  PARAGRAPH_CODE_FENCE: 'paragraph.code-fence',
  PARAGRAPH_QUOTE_BLOCK: 'paragraph.quote-block',
  PARAGRAPH_MATH_FORMULA: 'paragraph.math-formula',
  PARAGRAPH_HTML_BLOCK: 'paragraph.html-block',
  PARAGRAPH_ORDERED_LIST: 'paragraph.order-list',
  PARAGRAPH_BULLET_LIST: 'paragraph.bullet-list',
  PARAGRAPH_TASK_LIST: 'paragraph.task-list',
  PARAGRAPH_LOOSE_LIST_ITEM: 'paragraph.loose-list-item',
  PARAGRAPH_PARAGRAPH: 'paragraph.paragraph',
  PARAGRAPH_HORIZONTAL_LINE: 'paragraph.horizontal-line',
  PARAGRAPH_FRONT_MATTER: 'paragraph.front-matter',
  FORMAT_STRONG: 'format.strong',
  FORMAT_EMPHASIS: 'format.emphasis',
  FORMAT_UNDERLINE: 'format.underline',
  FORMAT_SUPERSCRIPT: 'format.superscript',
  FORMAT_SUBSCRIPT: 'format.subscript',
  FORMAT_HIGHLIGHT: 'format.highlight',
  FORMAT_INLINE_CODE: 'format.inline-code',
  FORMAT_INLINE_MATH: 'format.inline-math',
  FORMAT_STRIKE: 'format.strike',
  FORMAT_HYPERLINK: 'format.hyperlink',
  FORMAT_IMAGE: 'format.image',
  FORMAT_CLEAR_FORMAT: 'format.clear-format',
  WINDOW_MINIMIZE: 'window.minimize',
  WINDOW_TOGGLE_ALWAYS_ON_TOP: 'window.toggle-always-on-top',
  WINDOW_TOGGLE_FULL_SCREEN: 'window.toggle-full-screen',
  WINDOW_ZOOM_IN: 'window.zoomIn',
  WINDOW_ZOOM_OUT: 'window.zoomOut',
  WINDOW_ZOOM_RESET: 'window.resetZoom',
  VIEW_COMMAND_PALETTE: 'view.command-palette',
  VIEW_READ_ONLY_MODE: 'view.read-only-mode',
  VIEW_SOURCE_CODE_MODE: 'view.source-code-mode',
  VIEW_TYPEWRITER_MODE: 'view.typewriter-mode',
  VIEW_FOCUS_MODE: 'view.focus-mode',
  VIEW_TOGGLE_SIDEBAR: 'view.toggle-sidebar',
  VIEW_TOGGLE_TABBAR: 'view.toggle-tabbar',
  VIEW_TOGGLE_TOC: 'view.toggle-toc',
  VIEW_OUTLINE_COLLAPSE_ALL: 'view.outline-collapse-all',
  VIEW_OUTLINE_EXPAND_ALL: 'view.outline-expand-all',
  VIEW_FORCE_RELOAD_IMAGES: 'view.reload-images',
  VIEW_TOGGLE_DEV_TOOLS: 'view.toggle-dev-tools',
  VIEW_DEV_RELOAD: 'view.dev-reload',
  LV_HIDE: 'lv.hide',
  LV_HIDE_OTHERS: 'lv.hide-others',
  TABS_CYCLE_FORWARD: 'tabs.cycleForward',
  TABS_CYCLE_BACKWARD: 'tabs.cycleBackward',
  TABS_SWITCH_TO_LEFT: 'tabs.switchToLeft',
  TABS_SWITCH_TO_RIGHT: 'tabs.switchToRight',
  TABS_SWITCH_TO_FIRST: 'tabs.switchToFirst',
  TABS_SWITCH_TO_SECOND: 'tabs.switchToSecond',
  TABS_SWITCH_TO_THIRD: 'tabs.switchToThird',
  TABS_SWITCH_TO_FOURTH: 'tabs.switchToFourth',
  TABS_SWITCH_TO_FIFTH: 'tabs.switchToFifth',
  TABS_SWITCH_TO_SIXTH: 'tabs.switchToSixth',
  TABS_SWITCH_TO_SEVENTH: 'tabs.switchToSeventh',
  TABS_SWITCH_TO_EIGHTH: 'tabs.switchToEighth',
  TABS_SWITCH_TO_NINTH: 'tabs.switchToNinth',
  TABS_SWITCH_TO_TENTH: 'tabs.switchToTenth',
} as const

/**
 * The union of the id texts. It depends on the `as const` above: without that it would widen to
 * `string`, and the compiler could no longer demand a table entry for each command.
 */
export type CommandId = (typeof COMMANDS)[keyof typeof COMMANDS]

/** The palette has some more, which cannot be bound to a key. */
export type PaletteId =
  | CommandId
  | 'file.reveal-in-sidebar'
  | 'file.toggle-auto-save'
  | 'file.change-encoding'
  | 'file.line-ending'
  | 'file.trailing-newline'
  | 'file.zoom'
  | 'paragraph.reset-paragraph'
  | 'window.change-theme'
  | 'view.text-direction'
  | 'docs.user-guide'
  | 'docs.markdown-syntax'
  | 'spellchecker.switch-language'

/**
 * A flag that is left out counts as "no", so an empty entry runs in reading mode and without a
 * document. The type would allow both `push` and `send`, but no entry in the table has both.
 */
export interface Command {
  /** The page carries it out: this is what the main process sends for a key or a menu item, and what the palette raises. */
  readonly push?: Push
  /** The main process carries it out: this is what the page sends for the palette. */
  readonly send?: {
    /**
     * Builds one tuple per message and then takes the union of them, which ties each name to its
     * own values: "lv::win::set-fullscreen" must come with a boolean, "lv::win::minimize" with
     * nothing.
     */
    [Name in keyof Messages]: [name: Name, ...values: Parameters<Messages[Name]>]
  }[keyof Messages]
  /** It changes the document, the way in which it is edited, or how it is saved: reading mode refuses it. */
  readonly edits?: true
  /** Without one it would do nothing. */
  readonly needsDocument?: true
  /** Only the rendered view of a document carries it out: in the source view it would do nothing. */
  readonly needsRendering?: true
  /** What `ApplicationMenuState` calls the block that it makes: inside of one, its menu item has a check mark. */
  readonly blockKind?: string | null
  /** When the palette runs it: after so many milliseconds, or with the caret back in the document. */
  readonly palette?: 'at once' | 50 | 150 | 'in document'
}

/**
 * Does not set `edits`, because some of these actions, such as `selectAll`, leave the document
 * alone. An action that changes it has to pass `edits: true` in `rest`, or reading mode lets it
 * through.
 */
const edit = (action: EditAction, rest: Command = {}): Command => ({
  push: ['lv::editor-edit-action', action],
  ...rest,
})
/**
 * `rest` comes last, so an entry could still override the flag. `editRendered('findNext')` gives
 * the push and `needsRendering` alone: it stays allowed in reading mode, but not in the source
 * view.
 */
const editRendered = (action: EditAction, rest: Command = {}): Command =>
  edit(action, { needsRendering: true, ...rest })
/**
 * The editor's name for the action and the menu's name for the block often differ, so both are
 * given: 'ul-task' makes a 'task', 'table' a 'figure'. `blockKind` is null where the command
 * changes a block without making a kind of its own, as 'upgrade heading' does.
 */
const paragraph = (type: ParagraphAction, blockKind: string | null): Command => ({
  push: ['lv::editor-paragraph-action', { type }],
  blockKind,
  edits: true,
  needsRendering: true,
  palette: 'in document',
})
/**
 * Has no `blockKind`, since an inline format makes no block.
 */
const format = (type: FormatType): Command => ({
  push: ['lv::editor-format-action', { type }],
  edits: true,
  needsRendering: true,
  palette: 'in document',
})
/**
 * Marked as editing although the text stays the same, because a mode changes the way in which the
 * document is edited. It is not marked `needsRendering`: the toggle for the source view has to
 * work from inside that view too.
 */
const viewMode = (mode: ViewMode, palette: Command['palette']): Command => ({
  push: ['lv::toggle-view-mode-entry', mode],
  edits: true,
  palette,
})
/**
 * Unlike a view mode this carries no `edits`, so the side bar, the tab bar and the table of
 * contents can be toggled in reading mode as well.
 */
const layout = (entry: LayoutEntry, rest: Command = {}): Command => ({
  push: ['lv::toggle-view-layout-entry', entry],
  ...rest,
})
/**
 * Counts from zero: the first tab is 0, the tenth is 9.
 */
const tab = (index: number): Command => ({ push: ['lv::switch-tab-by-index', index] })
/** The work of these stands with the palette's own commands. */
const ofPalette = (id: CommandId): Command => ({ push: ['lv::execute-command-by-id', id] })

/**
 * What each command sends and whether it edits. Menus, keys, the palette and reading mode follow from this. A command
 * that sends nothing has its work where it is: in the main process's `commands`, or in those of the page.
 */
export const COMMAND_TABLE: Readonly<Record<PaletteId, Command>> = {
  'file.new-tab': { push: ['lv::new-untitled-tab'], palette: 'at once' },
  'file.new-window': { send: ['lv::cmd-new-editor-window'], palette: 'at once' },
  'file.open-file': { send: ['lv::cmd-open-file'], palette: 'at once' },
  'file.open-folder': { send: ['lv::cmd-open-folder'], palette: 'at once' },
  'file.add-folder': { send: ['lv::cmd-add-folder'], palette: 'at once' },
  'file.quick-open': ofPalette('file.quick-open'),
  'file.quick-open-recent': ofPalette('file.quick-open-recent'),
  'file.save': { push: ['lv::editor-ask-file-save'], edits: true, needsDocument: true, palette: 'at once' },
  'file.save-as': {
    push: ['lv::editor-ask-file-save-as'],
    edits: true,
    needsDocument: true,
    palette: 'at once',
  },
  'file.toggle-auto-save': { send: ['lv::cmd-toggle-autosave'], palette: 'at once' },
  'file.move-file': { push: ['lv::editor-move-file'], needsDocument: true, palette: 'at once' },
  'file.rename-file': { push: ['lv::editor-rename-file'], needsDocument: true, palette: 50 },
  'file.reveal-in-sidebar': { needsDocument: true },
  'file.change-encoding': { edits: true, needsDocument: true },
  'file.line-ending': { edits: true, needsDocument: true },
  'file.trailing-newline': { edits: true, needsDocument: true },
  'file.import-file': { send: ['lv::cmd-import-file'], palette: 'at once' },
  'file.export-file': { needsDocument: true },
  'file.export-file.pdf': { push: ['lv::show-export-dialog', 'pdf'], needsDocument: true },
  'file.print': { push: ['lv::show-export-dialog', 'print'], needsDocument: true, palette: 50 },
  'file.preferences': { send: ['lv::open-setting-window'], palette: 'at once' },
  'file.check-update': { send: ['lv::check-for-update'], palette: 'at once' },
  'file.close-tab': { push: ['lv::editor-close-tab'], palette: 'at once' },
  'file.close-window': { send: ['lv::cmd-close-window'], palette: 'at once' },
  'file.quit': { send: ['lv::app-try-quit'], palette: 'at once' },
  'file.zoom': {},

  'edit.undo': edit('undo', { edits: true, palette: 'in document' }),
  'edit.redo': edit('redo', { edits: true, palette: 'in document' }),
  'edit.cut': { edits: true },
  'edit.copy': {},
  'edit.paste': { edits: true },
  'edit.copy-as-rich': editRendered('copyAsRich'),
  'edit.copy-as-html': editRendered('copyAsHtml'),
  'edit.paste-as-plaintext': edit('pasteAsPlainText', { edits: true }),
  'edit.select-all': edit('selectAll'),
  'edit.duplicate': editRendered('duplicate', { edits: true, palette: 'in document' }),
  'edit.create-paragraph': editRendered('createParagraph', {
    edits: true,
    palette: 'in document',
  }),
  'edit.delete-paragraph': editRendered('deleteParagraph', {
    edits: true,
    palette: 'in document',
  }),
  'edit.find': editRendered('find', { palette: 150 }),
  'edit.find-next': editRendered('findNext'),
  'edit.find-previous': editRendered('findPrev'),
  'edit.replace': editRendered('replace', { edits: true, palette: 150 }),
  'edit.find-in-folder': edit('findInFolder', { palette: 150 }),
  'edit.screenshot': { send: ['lv::make-screenshot'], edits: true, palette: 'at once' },

  'paragraph.heading-1': paragraph('heading 1', 'h1'),
  'paragraph.heading-2': paragraph('heading 2', 'h2'),
  'paragraph.heading-3': paragraph('heading 3', 'h3'),
  'paragraph.heading-4': paragraph('heading 4', 'h4'),
  'paragraph.heading-5': paragraph('heading 5', 'h5'),
  'paragraph.heading-6': paragraph('heading 6', 'h6'),
  'paragraph.upgrade-heading': paragraph('upgrade heading', null),
  'paragraph.degrade-heading': paragraph('degrade heading', null),
  'paragraph.table': paragraph('table', 'figure'),
  'paragraph.code-fence': paragraph('pre', 'pre'),
  'paragraph.quote-block': paragraph('blockquote', 'blockquote'),
  'paragraph.math-formula': paragraph('mathblock', 'multiplemath'),
  'paragraph.html-block': paragraph('html', 'html'),
  'paragraph.order-list': paragraph('ol-order', 'ol'),
  'paragraph.bullet-list': paragraph('ul-bullet', 'ul'),
  'paragraph.task-list': paragraph('ul-task', 'task'),
  'paragraph.loose-list-item': paragraph('loose-list-item', null),
  'paragraph.paragraph': paragraph('paragraph', 'p'),
  'paragraph.reset-paragraph': paragraph('reset-to-paragraph', null),
  'paragraph.horizontal-line': paragraph('hr', 'hr'),
  'paragraph.front-matter': paragraph('front-matter', 'frontmatter'),

  'format.strong': format('strong'),
  'format.emphasis': format('em'),
  'format.underline': format('u'),
  'format.superscript': format('sup'),
  'format.subscript': format('sub'),
  'format.highlight': format('mark'),
  'format.inline-code': format('inline_code'),
  'format.inline-math': format('inline_math'),
  'format.strike': format('del'),
  'format.hyperlink': format('link'),
  'format.image': format('image'),
  'format.clear-format': format('clear'),

  'window.minimize': { send: ['lv::win::minimize'], palette: 'at once' },
  'window.toggle-always-on-top': { send: ['lv::window-toggle-always-on-top'], palette: 'at once' },
  'window.toggle-full-screen': { send: ['lv::win::toggle-fullscreen'], palette: 'at once' },
  'window.zoomIn': {},
  'window.zoomOut': {},
  'window.resetZoom': {},
  'window.change-theme': {},

  'view.command-palette': { push: ['lv::show-command-palette'] },
  'view.read-only-mode': { push: ['lv::toggle-read-only'], needsDocument: true, palette: 'at once' },
  'view.source-code-mode': viewMode('sourceCode', 'at once'),
  'view.typewriter-mode': viewMode('typewriter', 'in document'),
  'view.focus-mode': viewMode('focus', 'in document'),
  'view.toggle-sidebar': layout('showSideBar', { palette: 'at once' }),
  'view.toggle-tabbar': layout('showTabBar', { palette: 'at once' }),
  'view.toggle-toc': layout('showToc'),
  'view.outline-collapse-all': ofPalette('view.outline-collapse-all'),
  'view.outline-expand-all': ofPalette('view.outline-expand-all'),
  'view.text-direction': {},
  'view.reload-images': { push: ['lv::invalidate-image-cache'] },
  'view.toggle-dev-tools': {},
  'view.dev-reload': {},

  'tabs.cycleForward': { push: ['lv::tabs-cycle-right'], palette: 'at once' },
  'tabs.cycleBackward': { push: ['lv::tabs-cycle-left'], palette: 'at once' },
  'tabs.switchToLeft': { push: ['lv::tabs-cycle-left'] },
  'tabs.switchToRight': { push: ['lv::tabs-cycle-right'] },
  'tabs.switchToFirst': tab(0),
  'tabs.switchToSecond': tab(1),
  'tabs.switchToThird': tab(2),
  'tabs.switchToFourth': tab(3),
  'tabs.switchToFifth': tab(4),
  'tabs.switchToSixth': tab(5),
  'tabs.switchToSeventh': tab(6),
  'tabs.switchToEighth': tab(7),
  'tabs.switchToNinth': tab(8),
  'tabs.switchToTenth': tab(9),

  'docs.user-guide': { send: ['lv::open-guide', 'user-guide'], palette: 'at once' },
  'docs.markdown-syntax': { send: ['lv::open-guide', 'markdown-syntax'], palette: 'at once' },
  'spellchecker.switch-language': {},
  'lv.hide': {},
  'lv.hide-others': {},
}

/**
 * Drops each hyphen and raises the character after it: 'file.new-tab' becomes
 * 'commands.file.newTab'. A digit has no upper case, so 'paragraph.heading-1' becomes
 * 'commands.paragraph.heading1'. Dots stay. `CamelCase` below does the same for the compiler, so
 * the two must change together.
 */
const regularLabelKey = (id: string) =>
  `commands.${id.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())}`

/**
 * Splits at the first hyphen, converts the rest and then capitalizes it. For 'edit.copy-as-rich'
 * the rest 'as-rich' becomes 'asRich', then 'AsRich', which gives 'edit.copyAsRich'. It agrees
 * with `regularLabelKey` as long as hyphens stand singly between words; with two in a row the
 * results would differ.
 */
type CamelCase<Id extends string> = Id extends `${infer Start}-${infer End}`
  ? `${Start}${Capitalize<CamelCase<End>>}`
  : Id

/**
 * Maps each id to `never` when its regular key is a known message, and to itself otherwise; the
 * lookup at the end drops the `never`s. The record below therefore fails to compile when an
 * irregular id is missing, and also when it lists one whose regular key exists.
 * 'file.export-file.pdf' is irregular because its key would be 'commands.file.exportFile.pdf'.
 */
type IrregularId = {
  [Id in PaletteId]: `commands.${CamelCase<Id>}` extends MessageKey ? never : Id
}[PaletteId]

/** The labels that do not stand under `commands` and the command's id. When one is missing here, its text is missing there. */
const IRREGULAR_LABEL_KEYS: Readonly<Record<IrregularId, MessageKey>> = {
  'view.read-only-mode': 'readingMode.title',
  'file.reveal-in-sidebar': 'commands.file.revealInSideBar',
  'file.export-file.pdf': 'commands.file.exportFilePdf',
  'file.line-ending': 'commands.file.changeLineEnding',
  'window.resetZoom': 'menu.window.resetZoom',
}

/** The message key of each command's label: in the palette, among the shortcuts, and in the menu unless it has another. */
export const COMMAND_KEY_MAP: ReadonlyMap<string, string> = new Map([
  ...Object.keys(COMMAND_TABLE).map((id) => [id, regularLabelKey(id)] as const),
  ...Object.entries(IRREGULAR_LABEL_KEYS),
  ['file.close', 'commands.file.closeTab'],
])

/** The id itself for one without a key. */
export function commandLabelKey(id: string): string {
  // The map takes the regular keys first and the irregular ones after them, and the later entry
  // for an id wins: 'view.read-only-mode' gives 'readingMode.title'. 'file.close' has a label here
  // although it is not in the table.
  return COMMAND_KEY_MAP.get(id) ?? id
}

/**
 * Keeps the order of the table. The ids come back as plain strings, so the checks below can be
 * asked about any text.
 */
const idsWith = (trait: 'edits' | 'needsDocument' | 'needsRendering'): readonly string[] =>
  Object.entries(COMMAND_TABLE).flatMap(([id, command]) => (command[trait] ? [id] : []))

/**
 * Computed at load from `COMMAND_TABLE`, so it has to stand after the table: a `const` cannot be
 * read before its line has run.
 */
const editingCommands = idsWith('edits')
const renderedCommands = idsWith('needsRendering')
/**
 * Without a document there is no rendered view either, so what needs rendering needs a document
 * too. That is why entries such as 'format.strong' set only `needsRendering`.
 */
const documentCommands = [...renderedCommands, ...idsWith('needsDocument')]

/**
 * Matches whole ids only, so an unknown id, or one for a choice inside a command, gives false.
 */
export const needsDocument = (id: string): boolean => documentCommands.includes(id)

/**
 * The match has to be exact here: 'edit.find' needs the rendered view, while
 * 'edit.find-in-folder', which begins with the same text, does not.
 */
export const needsRendering = (id: string): boolean => renderedCommands.includes(id)

/** Whether a command, or a choice inside one, may run while the current document is in reading mode. */
export function isReadingCommandAllowed(id: string): boolean {
  // A choice inside a command is taken to have the command's id, a hyphen and something more, so
  // 'file.line-ending-lf' would be refused because of 'file.line-ending'. The hyphen keeps ids
  // that merely begin with the same letters out of it. 'edit.find-next' passes, as 'edit.find'
  // does not edit. An unknown id is allowed. A new command that only reads must not be named as an
  // editing id plus a hyphen, such as 'file.save-…', or it will be refused as well.
  return !editingCommands.some((editing) => id === editing || id.startsWith(`${editing}-`))
}
