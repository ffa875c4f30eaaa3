import { rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Desktop } from 'shell'
import type { KeyboardInfo } from '#common/channels/keyboard'
import type { KeyboardMapper, LayoutInfo } from '#common/keyboard/keyboardMapper'
import { type Keymap, US_KEYMAP } from '#common/keyboard/keymap'
import { QUIRELLE_DEBUG } from '../utils/flags'
import { log } from '../utils/logger'

/** Layout changes come in bursts. */
const SETTLING_TIME = 150

/** Follows the keyboard's layout, which pages report, and returns it to pages that ask. */
export function followKeyboardLayout(
  { messages, system }: Pick<Desktop, 'messages' | 'system'>,
  mapper: KeyboardMapper,
): void {
  let current: KeyboardInfo = { layout: { name: mapper.layoutName }, keymap: US_KEYMAP }
  let settling: NodeJS.Timeout | undefined
  messages.on('lv::shortcuts::keyboard-layout', (_, layout: LayoutInfo, keymap: Keymap) => {
    clearTimeout(settling)
    settling = setTimeout(() => {
      current = { layout, keymap }
      mapper.setKeyboardLayout(layout, keymap)
      if (QUIRELLE_DEBUG && process.env.QUIRELLE_DEBUG_KEYBOARD)
        console.log('[DEBUG] Keyboard layout changed:\n%o', layout)
    }, SETTLING_TIME)
    settling.unref()
  })
  messages.handle('lv::keybinding-get-keyboard-info', () => current)
  messages.on('lv::keybinding-debug-dump-keyboard-info', async () => {
    const path = join(tmpdir(), 'quirelle_keyboard_info.json')
    try {
      // Anybody can put a file or a link of this name into the temporary folder: nothing is written through one.
      await rm(path, { force: true })
      await writeFile(path, JSON.stringify(current, null, 2), { flag: 'wx', mode: 0o600 })
      await system.openPath(path)
    } catch (error) {
      log.error('Error dumping keyboard information:', error)
    }
  })
}
