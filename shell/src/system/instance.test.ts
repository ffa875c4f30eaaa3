/*
 * Starts several instances on one temporary folder within a single process, over real sockets. The
 * tests cover a start that is handed over, one that takes the place of the first, and one that
 * meets a process which never answers.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { LaunchRequest } from '../desktop'
import { claimInstance } from './instance'

test('later starts wait while the running process may be exiting', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'shell-instance-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const taken: LaunchRequest[] = []
  const launch = (file: string) =>
    claimInstance(folder, { arguments: [file], workingFolder: folder }, (request) => taken.push(request))

  const first = await launch('a.md')
  const goOn = first?.hold()
  const handedOver = launch('b.md')
  await wait(100)
  // The request has arrived by now, but is kept back by the hold.
  expect(taken).toEqual([])
  goOn?.()
  expect(await handedOver).toBeNull()
  expect(taken).toEqual([{ arguments: ['b.md'], workingFolder: folder }])

  // This hold is not ended, so `c.md` can only go on when `release` closes its connection. It then
  // becomes the instance itself.
  first?.hold()
  const successor = launch('c.md')
  await wait(100)
  first?.release()
  const second = await successor
  expect(second).not.toBeNull()
  second?.release()
})

test('a running process that hangs is not waited for', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'shell-instance-'))
  // Accepts connections, but has no handler that would reply.
  const hanging = createServer().listen(join(folder, 'instance'))
  // Kept from before the spy, which would otherwise call itself.
  const { setTimeout } = Socket.prototype
  const hurried = vi.spyOn(Socket.prototype, 'setTimeout')
  hurried.mockImplementation(function (this: Socket, limit, callback) {
    // Shortens the limit of 20,000 ms to 20 ms.
    return setTimeout.call(this, limit / 1000, callback)
  })
  onTestFinished(() => {
    hurried.mockRestore()
    hanging.close()
    rmSync(folder, { recursive: true })
  })
  await once(hanging, 'listening')
  const claim = claimInstance(folder, { arguments: [], workingFolder: folder }, () => {})
  await expect(claim).rejects.toThrow('does not respond')
})
