import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build } from 'rolldown'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { Random } from './testing/random'

/** How often the application is killed; a long run sets more. */
const ROUNDS = Number(process.env.QUIRELLE_KILLS ?? 40)
/** Runs that go on in parallel, each with folders and a seed of its own. */
const LIVES = 4
const SEED = Number(process.env.QUIRELLE_SEED ?? Date.now() % 1_000_000)

const root = join(import.meta.dirname, '..', '..', '..')
let program: string
beforeAll(async () => {
  // As deep as the application, which finds its other program from there.
  program = mkdtempSync(join(root, 'build', 'kill-'))
  await build({
    input: { killed: join(import.meta.dirname, 'testing', 'killed.ts') },
    platform: 'node',
    external: [/^@vscode\//, 'font-list', 'trash', 'open', /^dictionary-/],
    logLevel: 'silent',
    output: { dir: program, format: 'esm' },
  })
})
afterAll(() => rmSync(program, { recursive: true }))

describe.concurrent(`the application, killed ${ROUNDS} times`, () => {
  test.each(Array.from({ length: LIVES }, (_, life) => SEED + life))(
    'keeps everything that it had stored (seed %i)',
    async (seed) => {
      const random = new Random(seed)
      const folder = mkdtempSync(join(tmpdir(), 'quirelle-kill-'))
      for (let round = 1; round <= ROUNDS / LIVES; round += 1) {
        expect(await live(folder, round, random), `Round ${round} of seed ${seed}, in ${folder}`).toBe(
          'ready',
        )
      }
      // What the last kill has left behind may still finish a file, which `rmSync` would not see any more.
      await rm(folder, { recursive: true, maxRetries: 10, retryDelay: 100 })
    },
    ROUNDS * 5000,
  )
})

/** One start and one end of the application. Resolves to its output. */
async function live(folder: string, round: number, random: Random): Promise<string> {
  const isDoneSoon = random.chance(0.15)
  const seed = random.below(1_000_000)
  const values = [folder, join(root, 'static', 'locales'), round, seed, isDoneSoon ? 40 : Infinity]
  const child = spawn(process.execPath, [join(program, 'killed.js'), ...values.map(String)])
  const ended = once(child, 'close')
  let said = ''
  child.stdout.on('data', (text) => {
    said += text
  })
  let complained = ''
  child.stderr.on('data', (text) => {
    complained += text
  })
  // Some runs are killed before their windows open.
  const isEarly = random.chance(0.1)
  if (isEarly) {
    await Promise.race([ended, wait(random.below(500))])
  } else {
    await Promise.race([ended, once(child.stdout, 'data')])
    await (isDoneSoon ? ended : Promise.race([ended, wait(random.below(250))]))
  }
  child.kill('SIGKILL')
  await ended
  return said.trim() || (isEarly ? 'ready' : complained)
}
