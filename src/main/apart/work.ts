/*
 * Runs inside a worker thread and answers each message with one reply. A request names an entry of
 * the `work` table and the values for it; the result, or a failure made of what was thrown, goes
 * back. Replies do not say which request they belong to, so the asker must wait for one before it
 * sends the next, as `WorkApart` does with its queue.
 */
import { parentPort } from 'node:worker_threads'
import { isEndlessFile } from '@quirelle/drawings'
import { type Failure, failureOf } from '../filesystem/errors'
import { decodeMarkdown, type MarkdownReading } from '../filesystem/markdown'
import { asBuffer } from '../ipc/pandoc/archive'
import { exportedTree, finishedFile, withPictures } from '../ipc/pandoc/exportWork'
import { picturesIn, unpackedPictures } from '../ipc/pandoc/importedPictures'
import { countComments, importedTree, readableText } from '../ipc/pandoc/importWork'
import { skippedTex } from '../ipc/pandoc/skippedTex'
import { similarNames } from './similarNames'

/** What `WorkApart` can be asked for. Values and results are copied from thread to thread. */
const work = {
  readableText,
  countComments,
  picturesIn,
  unpackedPictures,
  importedTree,
  skippedTex,
  exportedTree,
  withPictures,
  finishedFile,
  similarNames,
  isEndlessFile,
  // The thread gets the bytes as a plain array.
  decodeMarkdown: (bytes: Uint8Array, reading: MarkdownReading) => decodeMarkdown(asBuffer(bytes), reading),
}

export type Work = typeof work

export type WorkReply = { readonly result: unknown } | { readonly failure: Failure }

interface WorkRequest {
  readonly name: keyof Work
  readonly values: readonly unknown[]
}

parentPort?.on('message', async ({ name, values }: WorkRequest) => {
  let reply: WorkReply
  try {
    const run: (...values: never[]) => unknown = work[name]
    reply = { result: await run(...(values as never[])) }
  } catch (error) {
    // A throw and a rejected promise both end here, because the call is awaited above; either way
    // the asker gets its reply.
    reply = { failure: failureOf(error) }
  }
  parentPort?.postMessage(reply)
})
