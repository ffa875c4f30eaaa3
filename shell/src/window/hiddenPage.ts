import type { Session } from '../browser/protocol'
import { PATHS_REQUEST } from '../transport/pageReports'
import type { PageServices } from '../transport/pageServices'
import { readPaths } from './filePaths'
import type { OpenedPage } from './opener'
import { PageLink } from './pageLink'
import { addScript, type PageScripts } from './pageScripts'

/** The shell's own page that nobody sees: its hands on the clipboard. */
export class HiddenPage {
  readonly #session: Session
  readonly #link: PageLink

  constructor({ session, target }: OpenedPage, scripts: PageScripts, spool: string) {
    this.#session = session
    this.#link = new PageLink(
      session,
      { binding: 'shellPage', world: null, frame: target, spool },
      {
        hear: () => {},
        answer: (name, values) =>
          name === PATHS_REQUEST ? readPaths(session, this.#link, Number(values[0])) : null,
      },
    )
    session.on('Inspector.targetCrashed', () => {
      this.#link.close()
      session.tell('Page.reload')
    })
    session.tell('Page.enable')
    session.tell('Runtime.enable')
    session.tell('Runtime.addBinding', { name: 'shellPage' })
    addScript(session, scripts.page)
    // The clipboard speaks only to a page that has the focus.
    session.tell('Emulation.setFocusEmulationEnabled', { enabled: true })
    session.tell('Runtime.runIfWaitingForDebugger')
  }

  ask<Name extends keyof PageServices>(service: Name, ...values: Parameters<PageServices[Name]>) {
    return this.#link.ask(service, ...values)
  }

  /** The paths of the files that were copied in a file manager. */
  async copiedFiles(): Promise<readonly string[]> {
    await this.ask('expectPaste')
    this.#session.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: ['paste'] })
    const paths = await this.ask('pastedFiles')
    return paths.filter(Boolean)
  }
}
