const ID_PREFIX = 'lv-'

let idCount = 0

/** Unique in this page. */
export function getUniqueId(): string {
  return `${ID_PREFIX}${idCount++}`
}

/** A copy of what JSON can hold. */
export function deepClone<Value>(value: Value): Value {
  return JSON.parse(JSON.stringify(value))
}

/** Empty in a page that the application did not open. */
const platform = typeof desktopBridge === 'undefined' ? '' : desktopBridge.process.platform

export const isMac = platform === 'darwin'
export const isWindows = platform === 'win32'
export const isLinux = platform === 'linux'

/** Whether the user wants things to move at once. */
export const avoidsMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches

/** Resolves after `time` milliseconds, unless it is cancelled: then it rejects without a reason. */
export function delay(time: number): Promise<void> & { cancel(): void } {
  let cancel = () => {}
  const waiting = new Promise<void>((resolve, reject) => {
    const timer = setTimeout(resolve, time)
    cancel = () => {
      clearTimeout(timer)
      reject()
    }
  })
  return Object.assign(waiting, { cancel })
}

/** The SHA-256 of a text's UTF-8 bytes, in lower-case hex. */
export async function getHash(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', utf8(text))
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

function utf8(text: string): Uint8Array<ArrayBuffer> {
  // Into an array that is there, a long text is written in a third of the time.
  const bytes = new Uint8Array(3 * text.length)
  return bytes.subarray(0, new TextEncoder().encodeInto(text, bytes).written)
}

/** Combines several undo functions into one. */
export function together(stops: readonly (() => void)[]): () => void {
  return () => {
    for (const stop of stops) stop()
  }
}
