/*
 * Checks on Linux that whatever has no end, is a folder or exceeds the limit is rejected with its
 * own code. Each case is made under an ordinary document name, so only the file's nature can give
 * it away.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readWholeFile, requireOrdinaryFile } from './ordinaryFile'

test.skipIf(process.platform !== 'linux').each<[string, string, (path: string) => void]>([
  ['a device without end', 'ENXIO', (path) => symlinkSync('/dev/zero', path)],
  ['a pipe', 'ENXIO', (path) => execFileSync('mkfifo', [path])],
  ['a folder', 'EISDIR', (path) => mkdirSync(path)],
  ['a large file', 'EFBIG', (path) => writeFileSync(path, 'a'.repeat(1001))],
  ['a file of the system', 'ENXIO', (path) => symlinkSync('/proc/self/pagemap', path)],
])('%s is not read', async (_, code, make) => {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'report.docx')
  make(path)
  // Only the file of 1001 bytes passes the first check and fails at the limit of 1000.
  const read = requireOrdinaryFile(path).then(() => readWholeFile(path, 1000))
  await expect(read).rejects.toMatchObject({ code })
})

// Its size is given as 0, so the limit must act on the bytes that arrive.
test.skipIf(process.platform !== 'linux')('of a file that claims to be empty not all is read', async () => {
  await expect(readWholeFile('/proc/self/smaps', 1000)).rejects.toMatchObject({ code: 'EFBIG' })
})
