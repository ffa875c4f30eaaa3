import { holdsPicture } from './drawingText'
import { judgeDrawing } from './judgeDrawing'
import { ReadingBudget } from './readingBudget'

/** So many characters of a picture within a picture are read in the time of one step. */
const CHARACTERS_IN_STEP = 16

const PERCENT = 0x25

/** Whether the file of a drawing holds one that would stop the window, also in one of the drawings in it. */
export const isEndlessFile = (bytes: Uint8Array): boolean => isRefused((budget) => judgeFile(bytes, budget))

/** A text can show one long address again and again: until all of it is drawn, these are known. */
const judged = new Map<string, boolean>()

/** Whether an address that holds all of a picture holds one that would stop the window. */
export function isEndlessPicture(address: string): boolean {
  if (!holdsPicture(address)) return false
  if (judged.size === 0) queueMicrotask(() => judged.clear())
  const isEndless = judged.get(address) ?? isRefused((budget) => judgePicture(address, budget))
  judged.set(address, isEndless)
  return isEndless
}

/** So is whatever cannot be judged. */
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

/** Null for other pictures, and for what the browser cannot read either. */
function drawingAt(address: string): Uint8Array | null {
  try {
    const { pathname, search } = new URL(address)
    const type = pathname.split(',', 1)[0] ?? ''
    if (!/svg/i.test(type)) return null
    const data = bytesOf((pathname + search).slice(type.length + 1))
    if (!/;\s*base64\s*$/i.test(type)) return data
    // The browser is content with too few of the signs that end such a text.
    return bytesOf(atob(new TextDecoder('latin1').decode(data).replace(/=+\s*$/, '')), false)
  } catch {
    return null
  }
}

/** Of an address, or of a text in which a character is a byte. */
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
