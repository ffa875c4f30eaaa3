/**
 * What the desktop shell gives this script; the page itself sees nothing of it. The type of a reply is what the main
 * process's handler of that name promises.
 */
export interface ShellConnection {
  send(name: string, ...values: unknown[]): void
  request<Reply>(name: string, ...values: unknown[]): Promise<Reply>
  /** The page stands still until the answer is there. */
  requestBlocking<Reply>(name: string, ...values: unknown[]): Reply
  on(name: string, listener: (...values: never[]) => void): () => void
  /** The path of a `File` that the user dropped or chose. */
  pathOf(file: object): string
  setZoomFactor(factor: number): void
  /** Makes `value` a global constant of the page. */
  expose(name: string, value: unknown): void
}
