/*
 * Swaps the worker's program for one that tries to read a file, make a folder and start a process,
 * and runs it through the real `runApart`. So what is tested are the rights with which the thread
 * is started.
 */
import { expect, test, vi } from 'vitest'
import { runApart } from './workApart'

vi.mock('../places', async (importPlaces) => {
  const program = `
    import { execFileSync } from 'node:child_process'
    import { mkdtempSync, readFileSync } from 'node:fs'
    import { tmpdir } from 'node:os'
    import { parentPort } from 'node:worker_threads'
    const attempts = [
      () => readFileSync(process.execPath),
      () => mkdtempSync(tmpdir() + '/apart-'),
      () => execFileSync(process.execPath, ['--version']),
    ]
    const outcomeOf = (attempt) => {
      try {
        attempt()
        return 'has done it'
      } catch (error) {
        return error.code
      }
    }
    parentPort.on('message', () => parentPort.postMessage({ result: attempts.map(outcomeOf) }))`
  const workProgram = new URL(`data:text/javascript,${encodeURIComponent(program)}`)
  return { ...(await importPlaces<object>()), workProgram }
})

test('the thread that gets what others made has no rights to files and processes', async () => {
  // The substitute program ignores the name and the bytes; an attempt that succeeded would answer
  // 'has done it' instead of an error code.
  const outcomes = await runApart(20_000, 'isEndlessFile', new Uint8Array())
  expect(outcomes).toEqual(Array(3).fill('ERR_ACCESS_DENIED'))
})
