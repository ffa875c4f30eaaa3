import { holdsPicture } from './drawingText'
import { judgeDrawing } from './judgeDrawing'
import { ReadingBudget } from './readingBudget'

export { isEndlessFilter } from './judgeDrawing'

/** Reading so many characters of an embedded picture costs one step of the budget. */
const CHARACTERS_IN_STEP = 16

const PERCENT = 0x25

/** Whether an SVG file would stop the window that shows it, by itself or by a drawing that is embedded in it. */
export const isEndlessFile = (bytes: Uint8Array): boolean => isRefused((budget) => judgeFile(bytes, budget))

/** The outcomes of the running task: a document can show one long address again and again. */
const judged = new Map<string, boolean>()

/** Whether a "data:" address holds a drawing that would stop the window. False for any other address. */
export function isEndlessPicture(address: string): boolean {
  if (!holdsPicture(address)) return false
  if (judged.size === 0) queueMicrotask(() => judged.clear())
  const isEndless = judged.get(address) ?? isRefused((budget) => judgePicture(address, budget))
  judged.set(address, isEndless)
  return isEndless
}

/** Whether a drawing fails the judgement. One that takes too long to read, or cannot be read, does so too. */
function isRefused(judge: (budget: ReadingBudget) => void): boolean {
  try {
    judge(new ReadingBudget())
    return false
  } catch {
    return true
  }
}

function judgeFile(bytes: Uint8Array, budget: ReadingBudget): void {
  const markup = new TextDecoder(encodingOf(bytes)).decode(bytes)
  for (const address of judgeDrawing(markup, budget)) judgePicture(address, budget)
}

function judgePicture(address: string, budget: ReadingBudget): void {
  const bytes = drawingAt(address)
  if (!bytes) return
  budget.spend(bytes.length / CHARACTERS_IN_STEP)
  judgeFile(bytes, budget)
}

/** The SVG file in a "data:" address. Null for other kinds of pictures, and for an address that no browser can read. */
function drawingAt(address: string): Uint8Array | null {
  try {
    const { pathname, search } = new URL(address)
    const type = pathname.split(',', 1)[0] ?? ''
    if (!/svg/i.test(type)) return null
    const data = bytesOf((pathname + search).slice(type.length + 1))
    if (!/;\s*base64\s*$/i.test(type)) return data
    // Base64 ends with up to two "=". The browser reads it also with one too few, and `atob` only with all or none.
    return bytesOf(atob(new TextDecoder('latin1').decode(data).replace(/=+\s*$/, '')), false)
  } catch {
    return null
  }
}

/** The bytes of a text whose characters are bytes. With escapes, as in an address, "%41" is one byte, too. */
function bytesOf(text: string, hasEscapes = true): Uint8Array {
  const bytes = new Uint8Array(text.length)
  let length = 0
  for (let at = 0; at < text.length; at += 1) {
    const code = text.charCodeAt(at)
    const escaped = hasEscapes && code === PERCENT ? /^[\da-f]{2}$/i.exec(text.slice(at + 1, at + 3)) : null
    bytes[length++] = escaped ? Number.parseInt(escaped[0], 16) : code
    if (escaped) at += 2
  }
  return bytes.subarray(0, length)
}

function encodingOf([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xfe) return 'utf-16le'
  return first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
}
