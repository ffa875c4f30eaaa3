import type { PageMessages } from '#common/bridge/pageGlobals'
import type { Pushes } from '#common/channels'

/** What the desktop shell gives this script; the page itself sees nothing of it. */
export interface ShellConnection {
  send: PageMessages['send']
  request: PageMessages['invoke']
  /** Blocks the page until the reply. */
  requestBlocking: PageMessages['sendSync']
  on<Name extends keyof Pushes>(
    name: Name,
    listener: (...values: Parameters<Pushes[Name]>) => void,
  ): () => void
  /** The path of a `File` that the user dropped or chose. */
  pathOf(file: object): string
  /** The paths of pasted files, in their order; empty for a picture that is in no file. */
  pathsOfPasted(files: readonly object[]): Promise<readonly string[]>
  setZoomFactor(factor: number): void
  /** Keys pressed from now on wait until `work` has ended, and then act in their order. */
  holdKeys(work: Promise<unknown>): void
  /** Makes `value` a global constant of the page. */
  expose(name: string, value: unknown): void
}
