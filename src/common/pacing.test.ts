/*
 * Runs both pacers on fake time that starts at 0, so the recorded times are exact, and checks
 * which calls reach the task and that no timer stays behind.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { debounce, throttle } from './pacing'

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  return () => vi.useRealTimers()
})

test.each([
  ['debounce', debounce, ['60 at 160', '400 at 500']],
  ['throttle', throttle, ['0 at 0', '60 at 100', '400 at 400']],
])('%s ends with the latest values and leaves no timer', (_, pace, expected) => {
  const runs: string[] = []
  const paced = pace((value: number) => runs.push(`${value} at ${Date.now()}`), 100)
  for (const time of [0, 30, 60, 400]) {
    // Moves the clock to the absolute time of the next call, so timers due before it run first:
    // throttle reports 60 at 100 before the call at 400.
    vi.advanceTimersByTime(time - Date.now())
    paced(time)
  }
  vi.advanceTimersByTime(1000)
  expect(runs).toEqual(expected)
  expect(vi.getTimerCount()).toBe(0)
})

test('a call that waits can be made at once, or dropped', () => {
  const runs: string[] = []
  const paced = debounce((value: string) => runs.push(value), 100)
  paced('flushed')
  paced.flush()
  paced.flush()
  paced('dropped')
  paced.cancel()
  vi.runAllTimers()
  expect(runs).toEqual(['flushed'])
})
