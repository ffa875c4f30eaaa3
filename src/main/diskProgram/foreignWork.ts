import { isEndlessFile } from '@quirelle/drawings'
import { runApart } from '../apart/workApart'
import { decodeMarkdown, type MarkdownReading } from '../filesystem/markdown'

/** In bytes. Whatever is smaller costs a moment. */
const SMALL_DRAWING = 200_000
const SMALL_TEXT = 2_000_000
/** In milliseconds. */
const JUDGING_LIMIT = 10_000
const DECODING_LIMIT = 60_000

/*
 * What others made can ask for work that takes seconds. Here saves would wait for it, so a thread does it that may end.
 */

export async function isEndlessDrawing(drawing: Uint8Array): Promise<boolean> {
  if (drawing.length < SMALL_DRAWING) return isEndlessFile(drawing)
  return runApart(JUDGING_LIMIT, 'isEndlessFile', drawing).catch(() => true)
}

export async function decodeApart(
  bytes: Buffer,
  reading: MarkdownReading,
): Promise<ReturnType<typeof decodeMarkdown>> {
  if (bytes.length < SMALL_TEXT) return decodeMarkdown(bytes, reading)
  return runApart(DECODING_LIMIT, 'decodeMarkdown', bytes, reading)
}
