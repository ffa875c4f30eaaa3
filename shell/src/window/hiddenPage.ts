import type { Session } from '../browser/protocol'
import type { ColorScheme, Display, Unsubscribe } from '../desktop'
import { Emitter } from '../emitter'
import type { HiddenServices } from '../hiddenServices'
import { OWN, PATHS_REQUEST } from '../pageReports'
import { readPaths } from './filePaths'
import { PageLink } from './pageLink'
import { addScript, type PageScripts } from './pageScripts'

/** The shell's own page that nobody sees: its eyes and hands on the desktop. */
export class HiddenPage {
  readonly #session: Session
  readonly #link: PageLink
  readonly #events = new Emitter<{ colorSchemeChanged: [scheme: ColorScheme] }>()
  /** Since the page is there; the system's colours have been told by then. */
  readonly ready: Promise<void>

  constructor(session: Session, target: string, scripts: PageScripts, spool: string) {
    this.#session = session
    let becomeReady = () => {}
    this.ready = new Promise((resolve) => {
      becomeReady = resolve
    })
    this.#link = new PageLink(
      session,
      { binding: 'shellPage', world: null, frame: target, spool },
      {
        hear: (name, [scheme]) => {
          if (name === `${OWN}colorScheme`) this.#tell(scheme)
        },
        answer: (name, values) =>
          name === PATHS_REQUEST ? readPaths(session, this.#link, Number(values[0])) : null,
      },
      () => {
        const scheme = this.#link.channel.request('colorScheme', [])
        scheme.then((known) => this.#tell(known)).then(becomeReady, () => {})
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

  onColorScheme(listener: (scheme: ColorScheme) => void): Unsubscribe {
    return this.#events.on('colorSchemeChanged', listener)
  }

  async ask<Name extends keyof HiddenServices>(
    service: Name,
    ...values: Parameters<HiddenServices[Name]>
  ): Promise<Awaited<ReturnType<HiddenServices[Name]>>> {
    await this.ready
    const answer = this.#link.channel.request(service, values)
    return answer as Promise<Awaited<ReturnType<HiddenServices[Name]>>>
  }

  /** The paths of the files that were copied in a file manager. */
  async copiedFiles(): Promise<readonly string[]> {
    await this.ask('expectPaste')
    this.#session.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: ['paste'] })
    const paths = await this.ask('pastedFiles')
    return paths.filter(Boolean)
  }

  async displays(): Promise<readonly Display[]> {
    const { screenInfos } = await this.#session.send('Emulation.getScreenInfos')
    return screenInfos.map((screen) => ({
      id: screen.id,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: {
        x: screen.availLeft,
        y: screen.availTop,
        width: screen.availWidth,
        height: screen.availHeight,
      },
      scale: screen.devicePixelRatio,
      primary: screen.isPrimary,
    }))
  }

  #tell(scheme: unknown): void {
    this.#events.emit('colorSchemeChanged', scheme === 'dark' ? 'dark' : 'light')
  }
}
