/*
 * Keeps a page that works for the shell and asks its script for services over one PageLink, which
 * the network shares. The constructor sets up the link, binding and script before it lets the page
 * run. Copied files are read by pasting into the page, whose script can then ask back for their
 * paths.
 */
import type { Session } from '../browser/protocol'
import { PageNetwork } from '../system/pageNetwork'
import { PATHS_REQUEST } from '../transport/pageReports'
import type { PageServices } from '../transport/pageServices'
import { readPaths } from './filePaths'
import type { OpenedPage } from './opener'
import { PageLink } from './pageLink'
import { addScript, type PageScripts } from './pageScripts'

/** The shell's hidden page, through which it reaches the clipboard and the network. */
export class HiddenPage {
  readonly network: PageNetwork
  readonly #session: Session
  readonly #link: PageLink

  constructor({ session, target }: OpenedPage, scripts: PageScripts, spool: string) {
    this.#session = session
    this.#link = new PageLink(
      session,
      { binding: 'shellPage', world: null, frame: target, spool },
      {
        // Messages are dropped. Of the requests, only the one for paths is answered; others get
        // null.
        onMessage: () => {},
        onRequest: (name, values) =>
          name === PATHS_REQUEST ? readPaths(session, this.#link, Number(values[0])) : null,
      },
    )
    this.network = new PageNetwork(session, this.#link)
    // The link is closed before the reload.
    session.on('Inspector.targetCrashed', () => {
      this.#link.close()
      session.post('Page.reload')
    })
    session.post('Page.enable')
    session.post('Runtime.enable')
    session.post('Runtime.addBinding', { name: 'shellPage' })
    addScript(session, scripts.page)
    // Only a page that has the focus may use the clipboard.
    session.post('Emulation.setFocusEmulationEnabled', { enabled: true })
    session.post('Runtime.runIfWaitingForDebugger')
  }

  ask<Name extends keyof PageServices>(service: Name, ...values: Parameters<PageServices[Name]>) {
    return this.#link.ask(service, ...values)
  }

  /** The paths of the files that were copied in a file manager. */
  async copiedFiles(): Promise<readonly string[]> {
    // The page has to expect the paste before the key event brings it about, and only then can it
    // be asked for the files.
    await this.ask('expectPaste')
    this.#session.post('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: ['paste'] })
    const paths = await this.ask('pastedFiles')
    // Empty paths are left out, so there can be fewer paths than pasted files.
    return paths.filter(Boolean)
  }
}
