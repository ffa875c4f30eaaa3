/**
 * What the bridge script of the application receives, as the constant `shell`, before any code of the page runs. The
 * page itself sees nothing of it. A content security policy of the page has to let it connect to 'self' and to
 * https://shell.invalid, an address that only the shell serves.
 */
export interface ShellConnection {
  /** Sends a one-way message. */
  send(name: string, ...values: unknown[]): void
  /** Sends a request; rejects with the message of a handler that failed. */
  request(name: string, ...values: unknown[]): Promise<unknown>
  /** Sends a request and blocks until the reply arrives. */
  requestBlocking(name: string, ...values: unknown[]): unknown
  /** Listens to the messages of that name that the main process pushes. The first listener gets those before it, too. */
  on(name: string, listener: (...values: unknown[]) => void): () => void
  /** The path of a file that the user dropped or chose; empty for a file made by the page. */
  pathOf(file: File): string
  /** The paths of files that were pasted, in their order; empty for a picture that is in no file. */
  pathsOfPasted(files: readonly File[]): Promise<readonly string[]>
  setZoomFactor(factor: number): void
  /**
   * Keys and clicks wait until `work` has ended and the main process has had the messages sent so far; then they act in
   * their order. A menu or dialog that opens meanwhile gets the keys at once, and so does another window.
   */
  holdKeys(work: Promise<unknown>): void
  /** Leaves every key press to the page until the returned function is called: for recording a shortcut. */
  suspendShortcuts(): () => void
  /** Makes `value` a global constant of the page. */
  expose(name: string, value: unknown): void
}
