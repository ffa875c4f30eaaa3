import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LONGEST_HOLD } from '../transport/heldInput'
import { HeldKeys } from './heldKeys'

let held: HeldKeys
let typed: string
let mainReplies: Promise<unknown>

beforeEach(() => {
  vi.useFakeTimers()
  typed = ''
  mainReplies = Promise.resolve()
  held = new HeldKeys()
  // `catchUp` reads the variable at each call, so a test can still replace `mainReplies` after
  // connecting.
  held.connect({
    catchUp: () => mainReplies,
    repeat: async (input) => (typed += input.type === 'text' ? input.text : '?'),
  })
  held.begin('command')
  held.add({ type: 'text', text: 'a' })
})
afterEach(() => {
  vi.useRealTimers()
})

test('a command that never ends lets the keys go', async () => {
  await vi.advanceTimersByTimeAsync(LONGEST_HOLD - 1)
  expect(typed).toBe('')
  await vi.advanceTimersByTimeAsync(1)
  expect([typed, held.isHolding]).toEqual(['a', false])
})

test('however long the main process hangs, what waits comes before what is typed next', async () => {
  mainReplies = new Promise((reply) => setTimeout(reply, 3 * LONGEST_HOLD))
  await vi.advanceTimersByTimeAsync(2 * LONGEST_HOLD)
  expect([typed, held.isHolding]).toEqual(['', true])
  held.add({ type: 'text', text: 'b' })
  // The hold is given up after one LONGEST_HOLD, but `catchUp` answers only at three; then "a" and
  // "b" follow in turn.
  await vi.advanceTimersByTimeAsync(LONGEST_HOLD)
  expect([typed, held.isHolding]).toEqual(['ab', false])
})

test('a main process that hangs frees the keyboard while nothing is waiting', async () => {
  held.takeTyped()
  mainReplies = new Promise(() => {})
  await vi.advanceTimersByTimeAsync(2 * LONGEST_HOLD)
  expect(held.isHolding).toBe(false)
})

test("a command's dialog gets the keys, however long it is open; those after it wait again", async () => {
  // The hold began with 0 open frames, so 1 suspends it.
  held.framesChanged(1)
  await vi.advanceTimersByTimeAsync(2 * LONGEST_HOLD)
  expect([typed, held.isHolding]).toEqual(['a', false])
  held.framesChanged(0)
  await vi.advanceTimersByTimeAsync(0)
  expect(held.isHolding).toBe(true)
})
