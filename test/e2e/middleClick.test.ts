/*
 * Checks that a middle click in an empty document pastes the whole Markdown source of a long
 * document selected in another tab. Real X11 input from xdotool does the clicking, and a second
 * client on the same display owns the selection first. The result is judged by the file on disk
 * after a save.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { connectToDisplay } from '../../shell/src/x11/display'
import { canShowWindows, TestDisplay } from '../../shell/test/testDisplay'
import { Application, removeFolder } from './startApplication'

/** Long enough that the page holds only a part of it as selected, and that it travels in several pieces. */
const TEXT = `${Array.from(
  { length: 1200 },
  (_, index) => `- item ${index} **é**, $x^2$ and many more words\n\n\`\`\`js\nlet a = ${index}\n\`\`\``,
).join('\n\n')}\n`

test.runIf(canShowWindows)('a middle click pastes what was selected as a copy would give it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-middle-click-'))
  const [long, empty] = ['a.md', 'b.md'].map((name) => join(folder, name)) as [string, string]
  writeFileSync(long, TEXT)
  writeFileSync(empty, '')
  const display = await TestDisplay.open()
  const { DISPLAY } = process.env
  const application = await Application.start(join(folder, 'user'), [long, empty], { DISPLAY })
  const otherProgram = (await connectToDisplay(DISPLAY ?? '')) ?? expect.fail('There is no display')
  // The application ends before its display closes, and the folder goes last because the user data
  // lies in it.
  onTestFinished(async () => {
    otherProgram.close()
    await application.end()
    display.close()
    await removeFolder(folder)
  })
  const page = (await application.pages())[0] ?? expect.fail('There is no window')
  // The box is measured from the page's viewport, so the window's position on the screen is added
  // to get the coordinates that xdotool needs.
  const clickText = async (button: string) => {
    const text = await page.locator('.pk-content').first().boundingBox()
    const { x, y, height } = text ?? expect.fail('There is no text')
    const [left = 0, top = 0] = await page.evaluate(() => [screenX, screenY])
    const place = [left + x + 30, top + y + height / 2].map((value) => String(Math.round(value)))
    display.run('xdotool', 'mousemove', ...place, 'sleep', '0.1', 'click', button)
  }

  await page.waitForSelector('.pk-content')
  // If the editor did not take the selection over from this client, the paste would bring these
  // words and the comparison would fail.
  otherProgram.selectedText.offer('selected earlier')
  await clickText('1')
  display.run('xdotool', 'key', '--delay', '60', 'ctrl+a', 'ctrl+a')
  await wait(1500)
  display.run('xdotool', 'key', 'ctrl+Tab')
  await expect.poll(() => page.title()).toContain('b.md')
  await clickText('2')
  // A save may come while pieces of the text are still arriving, so each attempt saves again until
  // the file is complete.
  await vi.waitFor(
    () => {
      display.run('xdotool', 'key', 'ctrl+s')
      expect(readFileSync(empty, 'utf8')).toBe(TEXT)
    },
    { timeout: 30_000, interval: 1000 },
  )
})
