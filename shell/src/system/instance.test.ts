import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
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
  expect(taken).toEqual([])
  goOn?.()
  expect(await handedOver).toBeNull()
  expect(taken).toEqual([{ arguments: ['b.md'], workingFolder: folder }])

  first?.hold()
  const successor = launch('c.md')
  await wait(100)
  first?.release()
  const second = await successor
  expect(second).not.toBeNull()
  second?.release()
})
