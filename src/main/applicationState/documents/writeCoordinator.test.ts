/*
 * Checks which writes get through while a document is locked, moved or forgotten. `slowWrite`
 * leaves the end of a write to the test, so that a decision can fall while it runs. The epochs
 * expected here count decisions: a new document begins at 0.
 */
import { EventEmitter, once } from 'node:events'
import { expect, test } from 'vitest'
import { DocumentWriteCoordinator } from './writeCoordinator'

/** A write that ends when it is told to. */
function slowWrite() {
  const signal = new EventEmitter()
  const finished = once(signal, 'finish').then(() => 'written')
  return { write: () => finished, finish: () => signal.emit('finish') }
}

test('a document that became read-only is written no more, once that is acknowledged', async () => {
  const writes = new DocumentWriteCoordinator()
  const epoch = writes.capture(1, 'a') ?? -1
  const { write, finish } = slowWrite()
  const running = writes.write(1, 'a', epoch, write)
  const queued = writes.write(1, 'a', epoch, async () => 'too late')
  await Promise.resolve()
  let isAcknowledged = false
  const locked = writes.setReadOnly(1, 'a', true).then(() => {
    isAcknowledged = true
  })
  // Runs after all pending promise callbacks, so an acknowledgement that did not wait for the
  // running write would have arrived by now.
  await new Promise(setImmediate)
  expect(isAcknowledged).toBe(false)
  finish()
  await locked
  expect([await running, await queued, writes.capture(1, 'a')]).toEqual(['written', undefined, null])
  expect([writes.capture(2, 'a'), writes.capture(1, 'b')]).toEqual([0, 0])

  await writes.setReadOnly(1, 'a', false)
  // Writable again, but locking and unlocking have raised the epoch from 0 to 2, so a write
  // accepted at 0 is dropped.
  expect(await writes.write(1, 'a', epoch, async () => 'old')).toBeUndefined()
  expect(await writes.write(1, 'a', writes.capture(1, 'a') ?? -1, async () => 'new')).toBe('new')
})

test('moves hold back writes until the last one has ended', async () => {
  const writes = new DocumentWriteCoordinator()
  const [first, second] = [slowWrite(), slowWrite()]
  // The document is named twice but counts once for each move: two moves give epoch 2, not 4.
  const moves = [first, second].map(({ write }) => writes.withBlockedWrites(1, ['a', 'a'], write))
  first.finish()
  await moves[0]
  expect(writes.capture(1, 'a')).toBeNull()
  second.finish()
  await moves[1]
  expect(writes.capture(1, 'a')).toBe(2)
  await expect(writes.withBlockedWrites(1, ['a'], () => Promise.reject(new Error('gone')))).rejects.toThrow(
    'gone',
  )
  // A move that fails lifts its barrier as well.
  expect(writes.capture(1, 'a')).toBe(3)
})

test('a write that fails does not stop the next; a forgotten document is never written', async () => {
  const writes = new DocumentWriteCoordinator()
  const failing = writes.write(1, 'a', 0, () => Promise.reject(new Error('full')))
  const next = writes.write(1, 'a', 0, async () => 'written')
  await expect(failing).rejects.toThrow('full')
  expect(await next).toBe('written')
  writes.forget(1, 'a')
  expect(writes.capture(1, 'a')).toBeNull()
  writes.clearOwner(1)
  expect(writes.capture(1, 'a')).toBe(0)
})
