/*
 * Sends two heavy requests and one small write to a real disk process in one go, and notes the
 * order in which they end.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { DiskProcess } from '../filesystem/diskProcess'

const folder = mkdtempSync(join(tmpdir(), 'quirelle-foreign-'))
const disk = new DiskProcess([])
afterAll(() => {
  disk.kill()
  rmSync(folder, { recursive: true })
})

test('what takes long to judge or to read keeps no save waiting', async () => {
  const book = join(folder, 'book.md')
  // Five bytes times 5,000,000 make 25 MB, far over the 2,000,000 from which `decodeApart` hands
  // the work to a thread.
  writeFileSync(book, 'a\r\nb\n'.repeat(5_000_000))
  const drawing = Buffer.from(`<svg>${'<g mask="url(#a)"/>'.repeat(400_000)}</svg>`)
  await disk.started

  const ended: string[] = []
  const run = (name: string, ...values: unknown[]) => disk.call(name, values).then(() => ended.push(name))
  await Promise.all([
    run('isEndless', drawing),
    run('readDocument', book, { lineEnding: 'lf' }),
    run('writeFile', join(folder, 'a.md'), 'a'),
  ])
  expect(ended[0]).toBe('writeFile')
})
