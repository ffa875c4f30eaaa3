import type { MessageValue } from 'shell'
import { registerLinkClicks } from '../commands/linkClicks'
import { registerDataCenterRequests } from '../dataCenter/pageRequests'
import { mainEvents } from '../events'
import { confirmAndTrashItem } from '../filesystem/trash'
import { registerPreferenceRequests } from '../preferences/pageRequests'
import { registerSpellcheckerHandlers } from '../spellchecker'
import { LOG_LEVELS, type LogLevel, logOfPage } from '../utils/logger'
import type { Accessor } from './accessor'
import type { KeybindingMap, ViewState } from './services'

/** What pages ask of the application as a whole. */
export function registerPageRequests(accessor: Accessor): void {
  const { desktop, preferences } = accessor
  const { messages } = desktop
  registerSpellcheckerHandlers(messages, desktop.spelling)
  registerPreferenceRequests(messages, preferences)
  registerDataCenterRequests(accessor)
  registerKeybindingRequests(accessor)
  registerMenuReports(accessor)
  registerLinkClicks(desktop)
  messages.on('lv::get-current-language', (sender) => {
    sender.push('lv::current-language', preferences.getItem('language') || 'en')
  })
  messages.on('lv::log', (sender, level: LogLevel, ...values: MessageValue[]) => {
    if (LOG_LEVELS.includes(level)) logOfPage(sender.window.id, level, values)
  })
  messages.on('lv::app-try-quit', () => desktop.quit())
  messages.on('lv::open-setting-window', () => mainEvents.emit('app-create-settings-window'))
  messages.on('lv::make-screenshot', (sender) => mainEvents.emit('screen-capture', sender.window))
  messages.handle('lv::fs-trash-item', (sender, path: string) => {
    return confirmAndTrashItem(desktop, sender.window, path)
  })
}

/** Menus show what the page of their window shows. The window that a page names is not asked for: it is its own. */
function registerMenuReports({ desktop: { messages }, menu }: Accessor): void {
  messages.on('lv::update-document-mode', ({ window }, readOnly: boolean, hasDocument = true) => {
    menu.updateDocumentMode(window.id, { readOnly, hasDocument })
  })
  messages.on('lv::view-layout-changed', ({ window }, _windowId: unknown, changed: ViewState) => {
    menu.viewLayoutChanged(window.id, changed)
  })
  messages.on('lv::update-line-ending-menu', ({ window }, _windowId: unknown, lineEnding: 'lf' | 'crlf') => {
    menu.updateLineEndingMenu(window.id, lineEnding)
  })
}

function registerKeybindingRequests({ desktop, keybindings, menu, windowManager }: Accessor): void {
  const { messages } = desktop
  const activeKeys = () => Object.fromEntries(keybindings.keys)
  messages.on('lv::request-keybindings', (sender) => sender.push('lv::keybindings-response', activeKeys()))
  messages.on('lv::open-keybindings-config', () => keybindings.openConfigInFileManager())
  messages.handle('lv::keybinding-get-pref-keybindings', () => ({
    defaultKeybindings: keybindings.getDefaultKeybindings(),
    userKeybindings: keybindings.getUserKeybindings(),
  }))
  messages.handle('lv::keybinding-save-user-keybindings', async (_sender, userKeybindings: KeybindingMap) => {
    const windows = windowManager.editors.flatMap((editor) => editor.nativeWindow ?? [])
    const saved = await keybindings.setUserKeybindings(userKeybindings, windows)
    menu.updateKeybindings()
    for (const window of windows) window.page.push('lv::keybindings-response', activeKeys())
    return saved
  })
}
