/*
 * Lets listeners write what they hear into one list, so that a single comparison shows both who
 * was called and in which order.
 */
import { expect, test } from 'vitest'
import { TypedEmitter } from './emitter'

type Events = { said: [word: string] }

test('each subscription ends by itself, and a change during an emit counts from the next', () => {
  const emitter = new TypedEmitter<Events>()
  const calls: string[] = []
  const note = (word: string) => calls.push(word)
  const endFirst = emitter.on('said', note)
  emitter.on('said', note)
  // Subscribed while "a" is being sent, the late listener misses it, since that emit still walks
  // the list it began with. Its first word is "b".
  emitter.once('said', () => emitter.on('said', (word) => note(`late ${word}`)))

  emitter.emit('said', 'a')
  endFirst()
  // Must change nothing: if it ended another subscription of the same listener, "b" would be
  // missing.
  endFirst()
  emitter.emit('said', 'b')
  emitter.off('said', note)
  emitter.emit('said', 'c')

  expect(calls).toEqual(['a', 'a', 'b', 'late b', 'late c'])
})

test.each([
  ['the sender', false],
  ['the error handler', true],
])("a listener's error reaches %s, and the next listener is called", (_, isHandled) => {
  const calls: unknown[] = []
  const emitter = new TypedEmitter<Events>(isHandled ? () => calls.push('handled') : undefined)
  emitter.on('said', () => {
    throw new Error('broken')
  })
  emitter.on('said', (word) => calls.push(word))

  try {
    emitter.emit('said', 'a')
  } catch {
    calls.push('thrown')
  }

  expect(calls).toEqual(isHandled ? ['handled', 'a'] : ['a', 'thrown'])
})
