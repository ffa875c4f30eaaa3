import type { LiveMenuItem, Menu } from 'shell'
import type { ApplicationMenuState, SelectionFormatState, ViewState } from '#common/channels/menus'
import {
  COMMAND_TABLE,
  COMMANDS,
  type CommandId,
  isReadingCommandAllowed,
  needsDocument,
  needsRendering,
} from '#common/commands'
import { itemIdOf, type MenuEntryId } from './itemIds'

/** What is known of a window, most of it from its page. The flags of its menu follow from this and nothing else. */
export interface MenuState {
  readonly readOnly: boolean
  readonly hasDocument: boolean
  /** Null until the page has reported one. */
  readonly selection: ApplicationMenuState | null
  readonly formats: SelectionFormatState
  /** False in the source view, where the commands of the rendered view do nothing. */
  readonly formatMenusEnabled: boolean
  readonly view: ViewState
  readonly lineEnding: 'lf' | 'crlf' | null
  readonly alwaysOnTop: boolean
}

export const INITIAL_MENU_STATE: MenuState = {
  readOnly: false,
  hasDocument: true,
  selection: null,
  formats: {},
  formatMenusEnabled: true,
  view: { showToc: true },
  lineEnding: null,
  alwaysOnTop: false,
}

/** What the page calls the block that checks a Paragraph item, and the format that checks a Format item. */
const MENU_ID_MAP = keysByItem((command) => COMMAND_TABLE[command].blockKind)
const MENU_ID_FORMAT_MAP = keysByItem((command) => {
  const { push } = COMMAND_TABLE[command]
  return push?.[0] === 'lv::editor-format-action' ? push[1].type : null
})

function keysByItem(
  keyOf: (command: CommandId) => string | null | undefined,
): Readonly<Record<string, string>> {
  const commands = Object.values(COMMANDS)
  return Object.fromEntries(commands.map((command) => [itemIdOf(command), keyOf(command) ?? '']))
}

/** What can be made of several blocks together. */
const CROSS_BLOCK_ENABLED_PARAGRAPH: readonly CommandId[] = [
  'paragraph.code-fence',
  'paragraph.quote-block',
  'paragraph.order-list',
  'paragraph.bullet-list',
  'paragraph.task-list',
]

/** Those that are of no use at times. */
const CONDITIONAL_COMMANDS: readonly CommandId[] = Object.values(COMMANDS).filter(
  (command) => needsDocument(command) || !isReadingCommandAllowed(command),
)

/** Checks and enables the items of an editor's menu. An item that the preferences leave out is skipped. */
export function showMenuState(menu: Menu, state: MenuState): void {
  for (const command of Object.values(COMMANDS)) {
    const item = menu.item(itemIdOf(command))
    if (item?.type === 'check') item.checked = isChecked(command, state)
    if (item && CONDITIONAL_COMMANDS.includes(command)) item.enabled = isUseful(command, state)
  }
  showEntries(menu, state)
}

/** The items and submenus that stand for no command. */
function showEntries(menu: Menu, state: MenuState): void {
  const { readOnly, hasDocument, formatMenusEnabled, selection, lineEnding } = state
  const set = (id: MenuEntryId, flags: Partial<Pick<LiveMenuItem, 'checked' | 'enabled'>>) =>
    Object.assign(menu.item(id) ?? {}, flags)
  const canEdit = !readOnly && hasDocument
  set('paragraphMenuEntry', { enabled: canEdit })
  set('formatMenuItem', { enabled: canEdit })
  set('crlfLineEndingMenuEntry', { enabled: canEdit, checked: lineEnding === 'crlf' })
  set('lfLineEndingMenuEntry', { enabled: canEdit, checked: lineEnding === 'lf' })
  set('convertWithPandocMenuItem', { enabled: hasDocument })

  const enabled = canEdit && formatMenusEnabled && (selection?.canGithubAlerts ?? true)
  set('githubAlertsMenuItem', { enabled })
  for (const item of menu.item('githubAlertsMenuItem')?.submenu?.items ?? [])
    Object.assign(item, { enabled, checked: item.label === selection?.alertType })
}

function isChecked(command: CommandId, state: MenuState): boolean {
  const { push, send } = COMMAND_TABLE[command]
  const sent = push ?? send
  switch (sent?.[0]) {
    case 'lv::editor-format-action':
      return isMarked(state.formats, MENU_ID_FORMAT_MAP[itemIdOf(command)])
    case 'lv::editor-paragraph-action':
      return state.selection !== null && isParagraphChecked(command, state.selection)
    case 'lv::toggle-view-mode-entry':
    case 'lv::toggle-view-layout-entry':
      return Boolean(state.view[sent[1]])
    case 'lv::toggle-read-only':
      return state.readOnly
    case 'lv::window-toggle-always-on-top':
      return state.alwaysOnTop
    default:
      throw new Error(`Nothing says when the item of "${command}" is checked.`)
  }
}

function isParagraphChecked(command: CommandId, selection: ApplicationMenuState): boolean {
  if (command === 'paragraph.loose-list-item') return selection.isLooseListItem
  if (command === 'paragraph.quote-block' && selection.alertType) return false
  if (command === 'paragraph.table' && selection.isTable) return true
  if (command === 'paragraph.code-fence' && isInCode(selection)) return true
  return isMarked(selection.affiliation, MENU_ID_MAP[itemIdOf(command)])
}

const isMarked = (marks: Readonly<Record<string, true>>, key = ''): boolean => Boolean(marks[key])

function isUseful(command: CommandId, state: MenuState): boolean {
  const { readOnly, hasDocument, formatMenusEnabled, selection, view } = state
  if (view.sourceCode && (command === 'view.typewriter-mode' || command === 'view.focus-mode')) return false
  return (
    (!readOnly || isReadingCommandAllowed(command)) &&
    (hasDocument || !needsDocument(command)) &&
    (formatMenusEnabled || !needsRendering(command)) &&
    (!selection || fitsSelection(command, selection))
  )
}

/** Whether there is something for a command in what is selected. */
function fitsSelection(command: CommandId, selection: ApplicationMenuState): boolean {
  if (command.startsWith('format.')) return isFormatEnabled(command, selection)
  return !command.startsWith('paragraph.') || isParagraphEnabled(command, selection)
}

function isParagraphEnabled(command: CommandId, selection: ApplicationMenuState): boolean {
  if (selection.isDisabled) return false
  if (selection.isCodeFences)
    return command === 'paragraph.code-fence' && selection.isCodeContent && isInCode(selection)
  if (selection.isMultiline) return CROSS_BLOCK_ENABLED_PARAGRAPH.includes(command)
  if (command === 'paragraph.loose-list-item')
    return ['ul', 'ol', 'task'].some((list) => selection.affiliation[list])
  return command !== 'paragraph.front-matter' || !selection.hasFrontMatter
}

function isFormatEnabled(
  command: CommandId,
  { isDisabled, isCodeFences, isMultiline }: ApplicationMenuState,
): boolean {
  // The cells of a table take every format.
  if (isDisabled) return true
  if (isCodeFences) return false
  return !isMultiline || (command !== 'format.hyperlink' && command !== 'format.image')
}

function isInCode({ affiliation }: ApplicationMenuState): boolean {
  return Object.keys(affiliation).some((kind) => kind.endsWith('code'))
}
