import type { FormatType, ParagraphAction } from 'kivo/actions'
import type { DesktopWindow } from 'shell'
import type { Push } from '#common/channels'
import type { EditAction, LayoutEntry, ViewMode } from '#common/channels/commands'
import { COMMANDS } from '#common/commands'
import { pushTo } from '../channels'
import type { CommandManager } from './commandManager'

const edit = (action: EditAction): Push => ['lv::editor-edit-action', action]
const paragraph = (type: ParagraphAction): Push => ['lv::editor-paragraph-action', { type }]
const format = (type: FormatType): Push => ['lv::editor-format-action', { type }]
const view = (entry: ViewMode): Push => ['lv::toggle-view-mode-entry', entry]
const layout = (entry: LayoutEntry): Push => ['lv::toggle-view-layout-entry', entry]
const tab = (index: number): Push => ['lv::switch-tab-by-index', index]
const paletteCommand = (id: string): Push => ['lv::execute-command-by-id', id]

/** Commands that the page of the window carries out itself, and the message that it gets for each. */
const PUSHES: Readonly<Record<string, Push>> = {
  [COMMANDS.FILE_NEW_TAB]: ['lv::new-untitled-tab'],
  [COMMANDS.FILE_SAVE]: ['lv::editor-ask-file-save'],
  [COMMANDS.FILE_SAVE_AS]: ['lv::editor-ask-file-save-as'],
  [COMMANDS.FILE_MOVE_FILE]: ['lv::editor-move-file'],
  [COMMANDS.FILE_RENAME_FILE]: ['lv::editor-rename-file'],
  [COMMANDS.FILE_EXPORT_FILE_PDF]: ['lv::show-export-dialog', 'pdf'],
  [COMMANDS.FILE_PRINT]: ['lv::show-export-dialog', 'print'],
  [COMMANDS.FILE_CLOSE_TAB]: ['lv::editor-close-tab'],
  [COMMANDS.FILE_QUICK_OPEN]: paletteCommand(COMMANDS.FILE_QUICK_OPEN),
  [COMMANDS.FILE_QUICK_OPEN_RECENT]: paletteCommand(COMMANDS.FILE_QUICK_OPEN_RECENT),

  [COMMANDS.EDIT_UNDO]: edit('undo'),
  [COMMANDS.EDIT_REDO]: edit('redo'),
  [COMMANDS.EDIT_COPY_AS_RICH]: edit('copyAsRich'),
  [COMMANDS.EDIT_COPY_AS_HTML]: edit('copyAsHtml'),
  [COMMANDS.EDIT_PASTE_AS_PLAINTEXT]: edit('pasteAsPlainText'),
  [COMMANDS.EDIT_SELECT_ALL]: edit('selectAll'),
  [COMMANDS.EDIT_DUPLICATE]: edit('duplicate'),
  [COMMANDS.EDIT_CREATE_PARAGRAPH]: edit('createParagraph'),
  [COMMANDS.EDIT_DELETE_PARAGRAPH]: edit('deleteParagraph'),
  [COMMANDS.EDIT_FIND]: edit('find'),
  [COMMANDS.EDIT_FIND_NEXT]: edit('findNext'),
  [COMMANDS.EDIT_FIND_PREVIOUS]: edit('findPrev'),
  [COMMANDS.EDIT_REPLACE]: edit('replace'),
  [COMMANDS.EDIT_FIND_IN_FOLDER]: edit('findInFolder'),

  [COMMANDS.PARAGRAPH_HEADING_1]: paragraph('heading 1'),
  [COMMANDS.PARAGRAPH_HEADING_2]: paragraph('heading 2'),
  [COMMANDS.PARAGRAPH_HEADING_3]: paragraph('heading 3'),
  [COMMANDS.PARAGRAPH_HEADING_4]: paragraph('heading 4'),
  [COMMANDS.PARAGRAPH_HEADING_5]: paragraph('heading 5'),
  [COMMANDS.PARAGRAPH_HEADING_6]: paragraph('heading 6'),
  [COMMANDS.PARAGRAPH_INCREASE_HEADING]: paragraph('upgrade heading'),
  [COMMANDS.PARAGRAPH_DEGRADE_HEADING]: paragraph('degrade heading'),
  [COMMANDS.PARAGRAPH_TABLE]: paragraph('table'),
  [COMMANDS.PARAGRAPH_CODE_FENCE]: paragraph('pre'),
  [COMMANDS.PARAGRAPH_QUOTE_BLOCK]: paragraph('blockquote'),
  [COMMANDS.PARAGRAPH_MATH_FORMULA]: paragraph('mathblock'),
  [COMMANDS.PARAGRAPH_HTML_BLOCK]: paragraph('html'),
  [COMMANDS.PARAGRAPH_ORDERED_LIST]: paragraph('ol-order'),
  [COMMANDS.PARAGRAPH_BULLET_LIST]: paragraph('ul-bullet'),
  [COMMANDS.PARAGRAPH_TASK_LIST]: paragraph('ul-task'),
  [COMMANDS.PARAGRAPH_LOOSE_LIST_ITEM]: paragraph('loose-list-item'),
  [COMMANDS.PARAGRAPH_PARAGRAPH]: paragraph('paragraph'),
  [COMMANDS.PARAGRAPH_HORIZONTAL_LINE]: paragraph('hr'),
  [COMMANDS.PARAGRAPH_FRONT_MATTER]: paragraph('front-matter'),

  [COMMANDS.FORMAT_STRONG]: format('strong'),
  [COMMANDS.FORMAT_EMPHASIS]: format('em'),
  [COMMANDS.FORMAT_UNDERLINE]: format('u'),
  [COMMANDS.FORMAT_SUPERSCRIPT]: format('sup'),
  [COMMANDS.FORMAT_SUBSCRIPT]: format('sub'),
  [COMMANDS.FORMAT_HIGHLIGHT]: format('mark'),
  [COMMANDS.FORMAT_INLINE_CODE]: format('inline_code'),
  [COMMANDS.FORMAT_INLINE_MATH]: format('inline_math'),
  [COMMANDS.FORMAT_STRIKE]: format('del'),
  [COMMANDS.FORMAT_HYPERLINK]: format('link'),
  [COMMANDS.FORMAT_IMAGE]: format('image'),
  [COMMANDS.FORMAT_CLEAR_FORMAT]: format('clear'),

  [COMMANDS.VIEW_COMMAND_PALETTE]: ['lv::show-command-palette'],
  [COMMANDS.VIEW_READ_ONLY_MODE]: ['lv::toggle-read-only'],
  [COMMANDS.VIEW_SOURCE_CODE_MODE]: view('sourceCode'),
  [COMMANDS.VIEW_TYPEWRITER_MODE]: view('typewriter'),
  [COMMANDS.VIEW_FOCUS_MODE]: view('focus'),
  [COMMANDS.VIEW_TOGGLE_SIDEBAR]: layout('showSideBar'),
  [COMMANDS.VIEW_TOGGLE_TABBAR]: layout('showTabBar'),
  [COMMANDS.VIEW_TOGGLE_TOC]: layout('showToc'),
  [COMMANDS.VIEW_OUTLINE_COLLAPSE_ALL]: paletteCommand(COMMANDS.VIEW_OUTLINE_COLLAPSE_ALL),
  [COMMANDS.VIEW_OUTLINE_EXPAND_ALL]: paletteCommand(COMMANDS.VIEW_OUTLINE_EXPAND_ALL),
  [COMMANDS.VIEW_FORCE_RELOAD_IMAGES]: ['lv::invalidate-image-cache'],

  [COMMANDS.TABS_CYCLE_FORWARD]: ['lv::tabs-cycle-right'],
  [COMMANDS.TABS_CYCLE_BACKWARD]: ['lv::tabs-cycle-left'],
  [COMMANDS.TABS_SWITCH_TO_LEFT]: ['lv::tabs-cycle-left'],
  [COMMANDS.TABS_SWITCH_TO_RIGHT]: ['lv::tabs-cycle-right'],
  [COMMANDS.TABS_SWITCH_TO_FIRST]: tab(0),
  [COMMANDS.TABS_SWITCH_TO_SECOND]: tab(1),
  [COMMANDS.TABS_SWITCH_TO_THIRD]: tab(2),
  [COMMANDS.TABS_SWITCH_TO_FOURTH]: tab(3),
  [COMMANDS.TABS_SWITCH_TO_FIFTH]: tab(4),
  [COMMANDS.TABS_SWITCH_TO_SIXTH]: tab(5),
  [COMMANDS.TABS_SWITCH_TO_SEVENTH]: tab(6),
  [COMMANDS.TABS_SWITCH_TO_EIGHTH]: tab(7),
  [COMMANDS.TABS_SWITCH_TO_NINTH]: tab(8),
  [COMMANDS.TABS_SWITCH_TO_TENTH]: tab(9),
}

export function loadPageCommands(commands: CommandManager): void {
  for (const [id, push] of Object.entries(PUSHES)) {
    commands.add(id, (window?: DesktopWindow) => pushTo(window?.page, ...push))
  }
}
