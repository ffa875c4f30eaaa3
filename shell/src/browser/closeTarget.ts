import { setTimeout as wait } from 'node:timers/promises'
import type { Session } from './protocol'

/** In milliseconds. A page that hangs gets half of it from the browser, counted from the last attempt. */
const PATIENCE = 1000

/** Closes a page. The browser forgets that while another document is on its way into it, and has to be told again. */
export async function closeTarget(browser: Session, targetId: string): Promise<void> {
  // Telling fails once the page is gone.
  while (await browser.send('Target.closeTarget', { targetId }).then(Boolean, () => false))
    await wait(PATIENCE, undefined, { ref: false })
}
