/*
 * Tests the retrying in `writeFile` with `replaceFile` mocked: which failures lead to another
 * attempt, and which code reaches the caller.
 */
import { expect, test, vi } from 'vitest'
import { codedError } from '../filesystem/errors'
import { replaceFile } from './replaceFile'
import { writeFile } from './writeFile'

vi.mock('./replaceFile')

test.each([
  ['a file that is in use for a moment', ['EPERM', 'EBUSY'], 3, undefined],
  ['a file that stays in use', ['EPERM', 'EPERM', 'EPERM', 'EPERM'], 4, 'EPERM'],
  ['a full disk', ['ENOSPC'], 1, 'ENOSPC'],
])('%s', async (_, failures, attempts, outcome) => {
  const replace = vi.mocked(replaceFile).mockReset().mockResolvedValue()
  // Queued rejections are used up before the default success applies, so two failures make three
  // calls.
  for (const code of failures) replace.mockRejectedValueOnce(codedError(code, code))
  const failure = await writeFile('/note.md', 'text').catch((error) => error)
  expect(failure?.code).toBe(outcome)
  expect(replace).toHaveBeenCalledTimes(attempts)
})
