// What both Node and every page have.
declare const atob: (data: string) => string
declare const btoa: (data: string) => string
declare class URL {
  /**
   * Throws for an address that it cannot parse. In drawingAt this ends in null, so such an address
   * counts as no drawing.
   */
  constructor(address: string)
  readonly pathname: string
  readonly search: string
}
declare class TextDecoder {
  constructor(encoding: string)
  decode(bytes: Uint8Array): string
}
declare function queueMicrotask(task: () => void): void
