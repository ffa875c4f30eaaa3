import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Session } from '../browser/protocol'

/** The name of the world in which the shell's overlay runs, apart from the page's own. */
export const OVERLAY_WORLD = 'shell'

/** What runs in every page before the page's own code. */
export interface PageScripts {
  readonly overlay: string
  readonly page: string
}

export async function readPageScripts(resources: string, bridgeFile: string | null): Promise<PageScripts> {
  const [overlay, page, bridge] = await Promise.all([
    readFile(join(resources, 'overlay.js'), 'utf8'),
    readFile(join(resources, 'page.js'), 'utf8'),
    bridgeFile ? readFile(bridgeFile, 'utf8') : '',
  ])
  return {
    overlay: named('overlay.js', inPageOnly(overlay)),
    page: named('page.js', inPageOnly(withBridge(page, bridge), 'location.reload()')),
  }
}

/** Under this name, stack traces and the browser's developer tools show the script. */
const named = (name: string, script: string): string => `${script}\n//# sourceURL=shell/${name}`

/** The bridge sees the constant `shell`; the page sees neither that nor anything else of the two scripts. */
function withBridge(page: string, bridge: string): string {
  return `const shell = (() => {
let provided
const provideShell = (shell) => { provided = shell }
${page}
return provided
})();
(() => {
${bridge}
})()`
}

/**
 * Frames inside a page are no pages of the application: they lose the connection that the browser gives every frame. The
 * document that a window has before its first load is none either. A document that has got to its own scripts before ours
 * came is of no use: `ifTooLate` runs in the script's place, and messages wait for the next document.
 */
function inPageOnly(script: string, ifTooLate = ''): string {
  return `(() => {
if (window !== window.top || location.protocol === 'about:') return delete window.shellPage;
if (document.scripts.length > 0) return ${ifTooLate};
${script}
})()`
}

/**
 * Puts a script into every document that a page will have, and into the one it has: the browser begins to load a new
 * window's page at once, however long this process is busy.
 */
export function addScript(session: Session, source: string, worldName?: string): void {
  session.post('Page.addScriptToEvaluateOnNewDocument', { source, worldName, runImmediately: true })
}
