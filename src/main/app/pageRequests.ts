/*
 * Connects what pages send over `desktop.messages` to the services in the container. Several
 * groups of requests are handed to registering functions of other modules, and the rest are bound
 * here. Requests taken with `on` are answered, if at all, by a push to the sending page, while
 * those taken with `handle` give their result back as a return value. Words that come from a page,
 * such as a log level or the name of a guide page, are compared with a known list before they are
 * used.
 */
import { GUIDE_PAGES } from '#common/addresses'
import type { KeybindingMap } from '#common/channels/keyboard'
import { registerLinkClicks } from '../commands/linkClicks'
import { registerReadingModeRequests } from '../commands/readingMode'
import { registerDataCenterRequests } from '../dataCenter/pageRequests'
import { mainEvents } from '../events'
import { confirmAndTrashItem } from '../filesystem/trash'
import { registerPreferenceRequests } from '../preferences/pageRequests'
import { registerSpellcheckerHandlers } from '../spellchecker'
import { LOG_LEVELS, logOfPage } from '../utils/logger'
import type { Accessor } from './accessor'

/** What pages ask of the application as a whole. */
export function registerPageRequests(accessor: Accessor): void {
  const { desktop, preferences } = accessor
  const { messages } = desktop
  registerSpellcheckerHandlers(messages, desktop.spelling, accessor.env.disableSpellcheck)
  registerPreferenceRequests(messages, preferences)
  registerDataCenterRequests(accessor)
  registerKeybindingRequests(accessor)
  registerReadingModeRequests(desktop, preferences)
  registerLinkClicks(desktop)
  // The `||` makes an empty language fall back to `en` as well as a missing one.
  messages.on('lv::get-current-language', (sender) => {
    sender.push('lv::current-language', preferences.getItem('language') || 'en')
  })
  // A level outside `LOG_LEVELS` is dropped without a reply. What gets through is logged under the
  // id of the sending window.
  messages.on('lv::log', (sender, level, ...values) => {
    if (LOG_LEVELS.includes(level)) logOfPage(sender.window.id, level, values)
  })
  messages.on('lv::open-guide', (_sender, page) => {
    if (GUIDE_PAGES.includes(page)) mainEvents.emit('app-open-guide', page)
  })
  messages.on('lv::app-try-quit', () => desktop.quit())
  messages.on('lv::open-setting-window', () => mainEvents.emit('app-create-settings-window'))
  messages.on('lv::make-screenshot', (sender) => mainEvents.emit('screen-capture', sender.window))
  messages.handle('lv::fs-trash-item', (sender, path: string) => {
    return confirmAndTrashItem(desktop, sender.window, path)
  })
}

function registerKeybindingRequests({ desktop, keybindings, menu, windowManager }: Accessor): void {
  const { messages } = desktop
  // A function and not a value, so that each answer reads the keys as they are at that moment. The
  // entries become a plain object for the message.
  const activeKeys = () => Object.fromEntries(keybindings.keys)
  messages.on('lv::request-keybindings', (sender) => sender.push('lv::keybindings-response', activeKeys()))
  messages.on('lv::open-keybindings-config', () => keybindings.openConfigInFileManager())
  messages.handle('lv::keybinding-get-pref-keybindings', () => ({
    defaultKeybindings: keybindings.getDefaultKeybindings(),
    userKeybindings: keybindings.getUserKeybindings(),
    isFileDamaged: keybindings.isFileDamaged,
  }))
  messages.handle('lv::keybinding-save-user-keybindings', async (_sender, userKeybindings: KeybindingMap) => {
    // An editor without a native window adds nothing to the list, so the loop below needs no
    // check.
    const windows = windowManager.editors.flatMap((editor) => editor.nativeWindow ?? [])
    const saved = await keybindings.setUserKeybindings(userKeybindings, windows)
    // The menu and the pages come after the awaited save, because both are to show the new keys.
    // They are refreshed whatever `saved` says; only a rejected save skips them.
    menu.updateAppMenu()
    for (const window of windows) window.page.push('lv::keybindings-response', activeKeys())
    return saved
  })
}
