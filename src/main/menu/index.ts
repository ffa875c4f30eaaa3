import { dirname, join } from 'node:path'
import type { Desktop, DesktopWindow, MenuItem, Page } from 'shell'
import type { RecentDocument } from '#common/channels/menus'
import type { Preferences } from '#common/preferences/schema'
import type { ResourceMove } from '../applicationState/documents/resourceMove'
import { mainEvents } from '../events'
import type { Keybindings } from '../keyboard/keybindings'
import { guideFolder } from '../places'
import { INITIAL_MENU_STATE, type MenuState, showMenuState } from './menuState'
import { RecentDocumentsStore } from './recentDocuments'
import { configSettingMenu, editorMenu } from './templates'
import { MENU_RECENT_DOCUMENTS_LIMIT } from './templates/file'
import { MenuItems, type MenuSources } from './templates/items'

const RECENTLY_USED_DOCUMENTS_FILE_NAME = 'recently-used-documents.json'

const SHOWN_PREFERENCES: readonly (keyof Preferences)[] = [
  'autoSave',
  'followSystemTheme',
  'githubAlerts',
  'showPandocConvert',
  'texMathDollars',
  'theme',
]

interface MenuServices extends MenuSources {
  readonly desktop: Pick<Desktop, 'createMenu' | 'messages' | 'system'>
  readonly keybindings: Pick<
    Keybindings,
    'getAccelerator' | 'registerAccelerator' | 'registerEditorKeyHandlers'
  >
}

interface WindowMenu {
  readonly window: DesktopWindow
  /** Null for the preferences window. */
  state: MenuState | null
}

/**
 * Gives each window a menu of its own, and keeps it in step with the window's page, the preferences, the keybindings and
 * the recent documents. The desktop's application menu is not used: it would show in windows that are to have none.
 */
export class AppMenu {
  readonly #services: MenuServices
  readonly #platform: string
  readonly #items: MenuItems
  readonly #recentDocuments: RecentDocumentsStore
  readonly #windowMenus = new Map<number, WindowMenu>()
  #recentPaths: readonly string[] = []
  #lastFolder: string | undefined
  #rebuild: NodeJS.Immediate | undefined

  constructor(services: MenuServices, userDataPath: string, platform: string = process.platform) {
    this.#services = services
    this.#platform = platform
    this.#items = new MenuItems(services, platform)
    this.#recentDocuments = new RecentDocumentsStore(join(userDataPath, RECENTLY_USED_DOCUMENTS_FILE_NAME))
    this.#followPages()
    this.#followRecentDocuments()
    mainEvents.on('language-changed', () => this.updateAppMenu())
    mainEvents.on('broadcast-preferences-changed', (changed) => {
      if (SHOWN_PREFERENCES.some((key) => key in changed)) this.updateAppMenu()
    })
  }

  addEditorMenu(window: DesktopWindow, { sourceCodeModeEnabled = false } = {}): void {
    const { keybindings } = this.#services
    const view = { ...INITIAL_MENU_STATE.view, sourceCode: sourceCodeModeEnabled }
    this.#add({ window, state: { ...INITIAL_MENU_STATE, view } })
    keybindings.registerEditorKeyHandlers(window)
    if (this.#platform === 'win32') keybindings.registerAccelerator(window, 'Alt+F4', () => window.close())
  }

  addSettingMenu(window: DesktopWindow): void {
    if (this.#items.isMac) this.#add({ window, state: null })
  }

  removeWindowMenu(windowId: number): void {
    this.#windowMenus.delete(windowId)
  }

  /** Rebuilds every menu, deferred, once for all changes of this turn. */
  updateAppMenu(): void {
    this.#rebuild ??= setImmediate(() => {
      this.#rebuild = undefined
      for (const entry of this.#windowMenus.values()) this.#build(entry)
    })
  }

  updateAlwaysOnTopMenu(windowId: number, alwaysOnTop: boolean): void {
    this.#change(windowId, () => ({ alwaysOnTop }))
  }

  /** What is checked until the page has reported its document. */
  presetLineEnding(windowId: number, preferred: 'lf' | 'crlf'): void {
    this.#change(windowId, ({ lineEnding }) => ({ lineEnding: lineEnding ?? preferred }))
  }

  /** Where a file was opened or saved last, or the folder that was opened. */
  get lastFolder(): string | undefined {
    return this.#lastFolder
  }

  /** The pages of the guide are no documents of the user's. */
  addRecentlyUsedDocument(path: string): void {
    if (dirname(path) === guideFolder) return
    this.#services.desktop.system.addRecentDocument(path)
    void this.#showRecent(this.#recentDocuments.add(path))
  }

  relocateRecentlyUsedDocuments(move: ResourceMove): void {
    void this.#showRecent(this.#recentDocuments.relocate(move))
  }

  /** The window opens before its menu is built. */
  #add(entry: WindowMenu): void {
    this.#windowMenus.set(entry.window.id, entry)
    this.updateAppMenu()
  }

  #build({ window, state }: WindowMenu): void {
    if (window.isDestroyed) return
    const template = state ? editorMenu(this.#items, this.#recentPaths) : configSettingMenu(this.#items)
    const menu = this.#services.desktop.createMenu(template.map((item) => this.#withOwnChecks(item)))
    if (state) showMenuState(menu, state)
    window.menu = menu
  }

  /** The desktop switches a check mark that is chosen. It is put back, since the command may well change nothing. */
  #withOwnChecks(item: MenuItem): MenuItem {
    if (item.submenu) return { ...item, submenu: item.submenu.map((inner) => this.#withOwnChecks(inner)) }
    if (item.type !== 'check' && item.type !== 'radio') return item
    const choose: MenuItem['choose'] = (chosen, window) => {
      this.updateAppMenu()
      item.choose?.(chosen, window)
    }
    return { ...item, choose }
  }

  /** A page may still report while its window closes. */
  #change(windowId: number, change: (state: MenuState) => Partial<MenuState>): void {
    const entry = this.#windowMenus.get(windowId)
    if (!entry?.state) return
    entry.state = { ...entry.state, ...change(entry.state) }
    if (entry.window.menu) showMenuState(entry.window.menu, entry.state)
  }

  #followPages(): void {
    const { messages } = this.#services.desktop
    const report = (sender: Page, state: Partial<MenuState>) => this.#change(sender.window.id, () => state)
    messages.on('lv::update-document-mode', (sender, readOnly, hasDocument = true) =>
      report(sender, { readOnly, hasDocument }),
    )
    messages.on('lv::editor-selection-changed', (sender, _windowId, selection) =>
      report(sender, { selection, formatMenusEnabled: true }),
    )
    messages.on('lv::update-format-menu', (sender, _windowId, formats) => report(sender, { formats }))
    messages.on('lv::set-editor-format-menus-enabled', (sender, _windowId, formatMenusEnabled) =>
      report(sender, { formatMenusEnabled }),
    )
    messages.on('lv::update-line-ending-menu', (sender, _windowId, lineEnding) =>
      report(sender, { lineEnding }),
    )
    messages.on('lv::view-layout-changed', ({ window }, _windowId, changed) =>
      this.#change(window.id, ({ view }) => ({ view: { ...view, ...changed } })),
    )
  }

  #followRecentDocuments(): void {
    const { messages, system } = this.#services.desktop
    const store = this.#recentDocuments
    messages.handle('lv::get-recently-used-documents', () => this.#showRecent(store.read()))
    messages.on('lv::remove-recently-used-document', (_sender, path) => this.#showRecent(store.remove(path)))
    mainEvents.on('menu-clear-recently-used', () => {
      system.clearRecentDocuments()
      void this.#showRecent(store.clear())
    })
    void this.#showRecent(store.read())
  }

  /** Most saves change nothing in the list, and then a menu that is open stays open. */
  async #showRecent(listing: Promise<RecentDocument[]>): Promise<RecentDocument[]> {
    const documents = await listing
    const [last] = documents
    this.#lastFolder = last && (last.isDirectory ? last.pathname : dirname(last.pathname))
    const paths = documents.slice(0, MENU_RECENT_DOCUMENTS_LIMIT).map(({ pathname }) => pathname)
    if (paths.join('\0') !== this.#recentPaths.join('\0')) {
      this.#recentPaths = paths
      this.updateAppMenu()
    }
    return documents
  }
}
