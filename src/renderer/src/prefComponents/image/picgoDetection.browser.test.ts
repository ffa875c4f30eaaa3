/*
 * Runs the detection on a fake clock with scripted outcomes and notes the second of each check, so
 * that the whole schedule can be compared at once.
 */
import '../../testing/fakeMain'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { usePicgoDetection } from './picgoDetection'

afterEach(() => vi.useRealTimers())

test('failed checks lengthen the wait, only a find shortens it, and no check runs unwanted', async () => {
  vi.useFakeTimers({ now: 0 })
  const outcomes = ['fails', 'fails', 'fails', 'missing', 'fails', 'found', 'found']
  const seconds: number[] = []
  vi.stubGlobal('commandExists', {
    async exists() {
      // `push` returns the new length, so the first check takes outcome 0. Past the end of the
      // list, a check counts as missing.
      const outcome = outcomes[seconds.push(Date.now() / 1000) - 1]
      if (outcome === 'fails') throw new Error('No shell')
      return outcome === 'found'
    },
  })
  const isWanted = ref(true)
  const scope = effectScope()
  const picgo = scope.run(() => usePicgoDetection(() => isWanted.value))
  await vi.advanceTimersByTimeAsync(0)
  expect(picgo?.state.value).toBe('failed')
  expect(picgo?.detection.report).toContain('No shell')
  await vi.advanceTimersByTimeAsync(1000_000)
  // Three failures wait 60, 120 and 240 s. The missing command at 420 keeps 240, the fourth
  // failure reaches the limit of 300, and the find at 960 brings back 30.
  expect(seconds).toEqual([0, 60, 180, 420, 660, 960, 990])
  expect(picgo?.state.value).toBe('found')

  isWanted.value = false
  await vi.advanceTimersByTimeAsync(1000_000)
  isWanted.value = true
  await vi.advanceTimersByTimeAsync(0)
  scope.stop()
  await vi.advanceTimersByTimeAsync(1000_000)
  expect(seconds.slice(7)).toEqual([2000])
})
