import { chai, inject, test, vi } from 'vitest'

declare module 'vitest' {
  interface ProvidedContext {
    /** How long each random test goes on with seeds of its own; 0 in an ordinary run. */
    soakSeconds: number
  }
}

/** A soak ends after this many failures: more of them would tell the same. */
const ENOUGH = 10

/** Milliseconds from one change to the next: what comes within a second is undone together. */
const PACES = [5, 80, 200, 400]

/**
 * A test that makes its own cases. It runs with each of the seeds, and in a soak with others for as long as that lasts; a
 * failure is told at once with its seed, which can be added to the list to see it again.
 */
export function testRandomly(
  name: string,
  seeds: readonly number[],
  runCase: (seed: number) => Promise<void> | void,
): void {
  const run = (seed: number): Promise<void> => runAtItsPace(seed, runCase)
  test.each(seeds)(`${name} (seed %i)`, run)
  const seconds = inject('soakSeconds')
  if (seconds === 0) return
  test(`${name} (for ${seconds} seconds)`, { timeout: (seconds + 120) * 1000 }, async () => {
    // Such a failure may not come again: it tells all that differs.
    chai.config.truncateThreshold = 0
    const end = performance.now() + seconds * 1000
    const failed: number[] = []
    let cases = 0
    for (; performance.now() < end && failed.length < ENOUGH; cases++) {
      const seed = Math.ceil(Math.random() * 2 ** 30)
      try {
        await run(seed)
      } catch (error) {
        failed.push(seed)
        console.error(`Seed ${seed}: ${error}`)
      }
    }
    console.info(`${name}: ${cases} seeds`)
    if (failed.length > 0) throw new Error(`Failed with the seeds ${failed.join(', ')}`)
  })
}

/** A seed also says how fast its changes come, so that it does the same on a busy machine as on an idle one. */
async function runAtItsPace(seed: number, run: (seed: number) => Promise<void> | void): Promise<void> {
  const pace = PACES[seed % PACES.length] ?? 0
  let now = Date.now()
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => {
    now += pace
    return now
  })
  try {
    await run(seed)
  } finally {
    clock.mockRestore()
  }
}
