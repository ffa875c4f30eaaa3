import type { LiveMenuItem, Menu } from 'shell'
import type { ApplicationMenuState, SelectionFormatState, ViewState } from '#common/channels/menus'
import { COMMANDS, isReadingCommandAllowed, needsDocument, needsRendering } from '#common/commands'
import { isMenuItemId, itemIdOf, type MenuItemId } from './itemIds'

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

/** The kind of block that checks a Paragraph item. */
const MENU_ID_MAP: { readonly [Id in MenuItemId]?: string } = {
  heading1MenuItem: 'h1',
  heading2MenuItem: 'h2',
  heading3MenuItem: 'h3',
  heading4MenuItem: 'h4',
  heading5MenuItem: 'h5',
  heading6MenuItem: 'h6',
  tableMenuItem: 'figure',
  codeFencesMenuItem: 'pre',
  htmlBlockMenuItem: 'html',
  mathBlockMenuItem: 'multiplemath',
  quoteBlockMenuItem: 'blockquote',
  orderListMenuItem: 'ol',
  bulletListMenuItem: 'ul',
  taskListMenuItem: 'task',
  paragraphMenuItem: 'p',
  horizontalLineMenuItem: 'hr',
  frontMatterMenuItem: 'frontmatter',
}

/** The inline format that checks a Format item. */
const MENU_ID_FORMAT_MAP: { readonly [Id in MenuItemId]?: string } = {
  strongMenuItem: 'strong',
  emphasisMenuItem: 'em',
  underlineMenuItem: 'u',
  superscriptMenuItem: 'sup',
  subscriptMenuItem: 'sub',
  highlightMenuItem: 'mark',
  inlineCodeMenuItem: 'inline_code',
  inlineMathMenuItem: 'inline_math',
  strikeMenuItem: 'del',
  hyperlinkMenuItem: 'link',
  imageMenuItem: 'image',
}

const CROSS_BLOCK_ENABLED_PARAGRAPH: readonly (MenuItemId | null)[] = [
  'codeFencesMenuItem',
  'quoteBlockMenuItem',
  'orderListMenuItem',
  'bulletListMenuItem',
  'taskListMenuItem',
]

/** What reading mode disables beside the items of commands that edit. */
const EDITING_ENTRIES = [
  'paragraphMenuEntry',
  'formatMenuItem',
  'crlfLineEndingMenuEntry',
  'lfLineEndingMenuEntry',
] as const

/** Those that are of no use at times. */
const CONDITIONAL_COMMANDS = Object.values(COMMANDS).filter(
  (command) => needsDocument(command) || !isReadingCommandAllowed(command),
)

/** Checks and enables the items of an editor's menu. An item that the preferences leave out is skipped. */
export function showMenuState(menu: Menu, state: MenuState): void {
  const { readOnly, hasDocument, view, lineEnding } = state
  const set = (id: string, flags: Partial<Pick<LiveMenuItem, 'checked' | 'enabled'>>) =>
    Object.assign(menu.item(id) ?? {}, flags)
  const isRenderedEditing = !readOnly && !view.sourceCode
  for (const command of CONDITIONAL_COMMANDS) set(itemIdOf(command), { enabled: isUseful(command, state) })
  for (const id of EDITING_ENTRIES) set(id, { enabled: !readOnly && hasDocument })
  set('convertWithPandocMenuItem', { enabled: hasDocument })
  set('readOnlyModeMenuItem', { checked: readOnly })
  set('sourceCodeModeMenuItem', { checked: Boolean(view.sourceCode) })
  set('typewriterModeMenuItem', { checked: Boolean(view.typewriter), enabled: isRenderedEditing })
  set('focusModeMenuItem', { checked: Boolean(view.focus), enabled: isRenderedEditing })
  set('sideBarMenuItem', { checked: Boolean(view.showSideBar) })
  set('tabBarMenuItem', { checked: Boolean(view.showTabBar) })
  set('tocMenuItem', { checked: Boolean(view.showToc) })
  set('crlfLineEndingMenuEntry', { checked: lineEnding === 'crlf' })
  set('lfLineEndingMenuEntry', { checked: lineEnding === 'lf' })
  set('alwaysOnTopMenuItem', { checked: state.alwaysOnTop })
  showSelection(menu, state)
}

const isUseful = (command: string, { readOnly, hasDocument, formatMenusEnabled }: MenuState): boolean =>
  (!readOnly || isReadingCommandAllowed(command)) &&
  (hasDocument || !needsDocument(command)) &&
  (formatMenusEnabled || !needsRendering(command))

function showSelection(menu: Menu, state: MenuState): void {
  const { readOnly, hasDocument, formatMenusEnabled, selection, formats } = state
  const canEdit = formatMenusEnabled && hasDocument && !readOnly
  for (const [id, item] of itemsIn(menu, 'paragraphMenuEntry')) {
    item.checked = selection !== null && isParagraphChecked(id, selection)
    item.enabled = canEdit && (!selection || isParagraphEnabled(id, selection))
  }
  for (const [, item] of itemsIn(menu, 'githubAlertsMenuItem')) {
    item.checked = item.label === selection?.alertType
    item.enabled = canEdit && (selection?.canGithubAlerts ?? true)
  }
  for (const [id, item] of itemsIn(menu, 'formatMenuItem')) {
    item.checked = isMarked(formats, id && MENU_ID_FORMAT_MAP[id])
    item.enabled = canEdit && (!selection || isFormatEnabled(id, selection))
  }
}

function itemsIn(menu: Menu, submenuId: MenuItemId): [id: MenuItemId | null, item: LiveMenuItem][] {
  const items = menu.item(submenuId)?.submenu?.items ?? []
  return items
    .filter(({ type }) => type !== 'separator')
    .map((item) => [isMenuItemId(item.id) ? item.id : null, item])
}

const isMarked = (marks: Readonly<Record<string, true>>, key: string | null | undefined) =>
  Boolean(key && marks[key])

function isParagraphChecked(id: MenuItemId | null, selection: ApplicationMenuState): boolean {
  if (id === 'looseListItemMenuItem') return selection.isLooseListItem
  if (id === 'quoteBlockMenuItem' && selection.alertType) return false
  if (id === 'tableMenuItem' && selection.isTable) return true
  if (id === 'codeFencesMenuItem' && isInCode(selection)) return true
  return isMarked(selection.affiliation, id && MENU_ID_MAP[id])
}

function isParagraphEnabled(id: MenuItemId | null, selection: ApplicationMenuState): boolean {
  if (id === 'githubAlertsMenuItem') return selection.canGithubAlerts
  if (selection.isDisabled) return false
  if (selection.isCodeFences)
    return id === 'codeFencesMenuItem' && selection.isCodeContent && isInCode(selection)
  if (selection.isMultiline) return CROSS_BLOCK_ENABLED_PARAGRAPH.includes(id)
  if (id === 'looseListItemMenuItem') return ['ul', 'ol', 'task'].some((list) => selection.affiliation[list])
  return id !== 'frontMatterMenuItem' || !selection.hasFrontMatter
}

function isFormatEnabled(
  id: MenuItemId | null,
  { isDisabled, isCodeFences, isMultiline }: ApplicationMenuState,
): boolean {
  // The cells of a table take every format.
  if (isDisabled) return true
  if (isCodeFences) return false
  return !isMultiline || (id !== 'hyperlinkMenuItem' && id !== 'imageMenuItem')
}

function isInCode({ affiliation }: ApplicationMenuState): boolean {
  return Object.keys(affiliation).some((kind) => kind.endsWith('code'))
}
