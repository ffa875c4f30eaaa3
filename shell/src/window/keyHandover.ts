import type { MessageValue } from '../messages'
import { LONGEST_HOLD } from '../transport/heldInput'
import type { BrowserWindow } from './browserWindow'

/** In milliseconds. A window manager may refuse the focus. */
const FOCUS_TIMEOUT = 1000

/**
 * When a command in one window opens another or brings it to the front, what is typed behind the command belongs there.
 * Both windows hold their keys until the second has the focus; then it gets those of the first, ahead of its own.
 */
export async function handKeysOver(from: BrowserWindow, to: BrowserWindow): Promise<void> {
  const gotFocus = focusOf(to)
  let end = () => {}
  const handover = new Promise<void>((resolve) => {
    end = resolve
  })
  try {
    const isBehindCommand = from.page.overlay.call('isHoldingKeys')
    from.page.holdKeys(handover)
    if (!(await isBehindCommand)) return
    to.page.holdKeys(handover)
    if (!(await gotFocus)) return
    const typed = await from.page.overlay.call('takeTyped')
    await to.page.overlay.call('putTyped', typed as MessageValue)
  } catch {
    // One of the windows has gone.
  } finally {
    end()
  }
}

function focusOf(window: BrowserWindow): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (hasFocus: boolean): void => {
      clearTimeout(timeout)
      for (const stop of stops) stop()
      resolve(hasFocus)
    }
    const timeout = setTimeout(
      end,
      window.page.loader.hasPainted ? FOCUS_TIMEOUT : LONGEST_HOLD,
      false,
    ).unref()
    const stops = [window.on('focus', () => end(true)), window.on('closed', () => end(false))]
  })
}
