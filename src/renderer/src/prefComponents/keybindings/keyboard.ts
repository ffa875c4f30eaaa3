import { toPlatform } from '#common/keyboard/accelerator'
import { KeyboardMapper } from '#common/keyboard/keyboardMapper'
import { isMac } from '../../util'
import { acceleratorToLabel } from '../../util/accelerator'

/** Reads key presses and compares accelerators on the user's layout, once the store has set it. */
export const keyboardMapper = new KeyboardMapper(toPlatform(desktopBridge.process.platform))

export function labelOfKeys(accelerator: string): string {
  return acceleratorToLabel(accelerator, isMac)
}
