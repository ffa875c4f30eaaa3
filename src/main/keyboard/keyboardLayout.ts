import type { Desktop } from 'shell'
import type { KeyboardMapper, LayoutInfo } from '../../common/keyboard/keyboardMapper'
import { type Keymap, US_KEYMAP } from '../../common/keyboard/keymap'
import { SHORTCUT_CHANNELS } from '../../common/keyboard/pageShortcuts'

export interface KeyboardInfo {
  readonly layout: LayoutInfo
  readonly keymap: Keymap
}

/** Layout changes come in bursts. */
const SETTLING_TIME = 150

/** Follows the keyboard's layout, which pages report, and answers pages that ask for it. */
export function followKeyboardLayout(
  { messages }: Pick<Desktop, 'messages'>,
  mapper: KeyboardMapper,
  onChange: (info: KeyboardInfo) => void = () => {},
): void {
  let current: KeyboardInfo = { layout: { name: mapper.layoutName }, keymap: US_KEYMAP }
  let settling: NodeJS.Timeout | undefined
  messages.on(SHORTCUT_CHANNELS.layout, (_, layout: LayoutInfo, keymap: Keymap) => {
    clearTimeout(settling)
    settling = setTimeout(() => {
      current = { layout, keymap }
      mapper.setKeyboardLayout(layout, keymap)
      onChange(current)
    }, SETTLING_TIME)
    settling.unref()
  })
  messages.handle('lv::keybinding-get-keyboard-info', () => current)
}
