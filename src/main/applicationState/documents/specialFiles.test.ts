/*
 * Checks that a path which holds something other than a file or folder is refused on the command
 * line, when it is opened and when it is chosen for a save. Each row makes one such path and names
 * the words that its user must read.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { symlinkSync } from 'node:fs'
import { createServer } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { disk } from '../../filesystem'
import { refusalOf } from '../../filesystem/refusal'
import { t } from '../../i18n'
import { firstTab, pathOf, start, type, user } from '../testing/user'

test.skipIf(process.platform === 'win32').each([
  ['a pipe', (path: string) => execFileSync('mkfifo', [path]), 'fileFailure.noFile'],
  ['a socket', listen, 'fileFailure.noFile'],
  ['a circle of links', (path: string) => symlinkSync(path, path), 'fileFailure.linkCircle'],
] as const)(
  '%s is no document, which its user reads when it is opened or saved to',
  async (_, make, words) => {
    const path = pathOf('a.md')
    const { app, page } = await start()
    await make(path)
    expect(await disk.normalizeCliMarkdownPath(path)).toBe('refused')
    expect(await refusalOf(path)).toMatchObject({ message: t(words) })
    const opened = app.accessor.sessionHost.openFile(app.editorOf(page), path, {}, true)
    await expect(opened).rejects.toThrow(t(words))

    await type(page, 'typed')
    // The path that the save dialog is answered with.
    user.answers = [path]
    expect(await page.save(firstTab(page).id, 'save-as')).toEqual({ status: 'failed' })
    expect(page.notices).toEqual([t(words)])
  },
)

async function listen(path: string): Promise<void> {
  const server = createServer().listen(path)
  onTestFinished(() => void server.close())
  // The socket is at its path only once the server listens, so the test must not go on earlier.
  await once(server, 'listening')
}
