import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'

const root = join(import.meta.dirname, '..', '..')

test('starts from nothing but its own entry', async () => {
  const { stderr } = await promisify(execFile)(process.execPath, ['scripts/start.js', '--version'], {
    cwd: root,
  })
  expect(stderr).toBe('')
})
