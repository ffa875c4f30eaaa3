import { inject, test } from 'vitest'

declare module 'vitest' {
  interface ProvidedContext {
    /** How long each random test goes on with seeds of its own; 0 in an ordinary run. */
    soakSeconds: number
  }
}

/** This many failures are told at the end of a soak. */
const TOLD = 10

/**
 * A test that makes its own cases. It runs with each of the seeds, and in a soak with others for as long as that lasts; a
 * failure names its seed, which can be added to the list to see it again.
 */
export function testRandomly(
  name: string,
  seeds: readonly number[],
  run: (seed: number) => Promise<void> | void,
): void {
  test.each(seeds)(`${name} (seed %i)`, { timeout: 60_000 }, run)
  const seconds = inject('soakSeconds')
  if (seconds === 0) return
  test(`${name} (for ${seconds} seconds)`, { timeout: (seconds + 120) * 1000 }, async () => {
    const end = Date.now() + seconds * 1000
    const failures: string[] = []
    while (Date.now() < end && failures.length < TOLD) {
      const seed = Math.ceil(Math.random() * 2 ** 30)
      try {
        await run(seed)
      } catch (error) {
        failures.push(`Seed ${seed}: ${error}`)
      }
    }
    if (failures.length > 0) throw new Error(failures.join('\n\n'))
  })
}
