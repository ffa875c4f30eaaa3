/*
 * Checks in a real browser that a silent worker is replaced and gets the unanswered message again.
 */
import { expect, test, vi } from 'vitest'
import { SandboxedWorker } from './sandboxedWorker'

test('a worker that has ended with its process starts once more', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const worker = new SandboxedWorker(
    "onmessage = ({ ports: [line] }) => { line.onmessage = () => line.postMessage('here') }",
  )
  const ask = () =>
    new Promise((resolve) => {
      worker.onmessage = ({ data }) => resolve(data)
      worker.postMessage('there?')
    })
  expect(await ask()).toBe('here')

  // With its frame the worker goes without a word, so only the timer of `postMessage` can notice.
  document.querySelector('html > iframe')?.remove()
  const reply = ask()
  vi.advanceTimersByTime(10_000)
  expect(await reply).toBe('here')

  worker.terminate()
  vi.useRealTimers()
})
