/*
 * Drags files over a window of the application on a display of its own and judges by the window
 * title which document was taken. The drag source plays the other program: it enters with a file
 * address, moves and drops, while the page is asked only where its elements lie. Each step waits
 * for a visible result before the next, and what was opened is closed in reverse order.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { DragSource } from '../../shell/test/dragSource'
import { canShowWindows, TestDisplay } from '../../shell/test/testDisplay'
import { Application, removeFolder } from './startApplication'

const INVITATION = '.drop-zone'

test.runIf(canShowWindows)(
  'what is dropped on a window is taken there, and never opened by the browser',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'quirelle-drops-'))
    const [opened, rested, flung] = ['opened.md', 'rested.md', 'flung.md'].map((name) => join(folder, name))
    for (const path of [opened, rested, flung]) writeFileSync(path ?? '', '# Text\n')
    const display = await TestDisplay.open()
    const { DISPLAY = '' } = process.env
    const application = await Application.start(join(folder, 'user'), [opened ?? ''], { DISPLAY })
    const source = await DragSource.open(DISPLAY)
    onTestFinished(async () => {
      source.close()
      await application.end()
      display.close()
      await removeFolder(folder)
    })
    const page = (await application.pages())[0] ?? expect.fail('There is no window')
    await page.waitForSelector('.pk-content')
    // Until the window has its name, the browser may show more than that one.
    await expect.poll(() => display.titles()).toEqual(['opened.md - Quirelle'])
    // Several matches would print several lines, which `Number` turns into NaN, so one visible
    // window must match.
    const window = Number(display.run('xdotool', 'search', '--onlyvisible', '--name', 'Quirelle'))
    const enter = (path = '') => source.enter(window, { 'text/uri-list': `${pathToFileURL(path)}\r\n` })
    const moveTo = async (selector: string) => source.move(window, ...(await middleOf(page, selector)))

    // The invitation closes under a pointer that rests.
    await enter(rested)
    // On a busy machine it may have closed before the pointer is there.
    const isOverInvitation = async () => {
      await moveTo('.pk-editor')
      // If the invitation closes before it is measured, `middleOf` fails; false lets the poll
      // start again from the editor.
      return moveTo(INVITATION).catch(() => false)
    }
    await expect.poll(isOverInvitation).toBe(true)
    await page.waitForSelector(INVITATION, { state: 'detached' })
    source.drop(window)
    await expect.poll(() => display.titles()).toEqual(['rested.md - Quirelle'])

    // The last thing that the page hears is that the pointer has come over something else.
    await enter(flung)
    await expect.poll(() => moveTo('.title-bar')).toBe(true)
    await moveTo('.pk-content')
    source.drop(window)
    await expect.poll(() => display.titles()).toEqual(['flung.md - Quirelle'])
  },
)

async function middleOf(page: Page, selector: string): Promise<[x: number, y: number]> {
  const box =
    (await page.locator(selector).boundingBox({ timeout: 2000 })) ??
    expect.fail(`Nothing is there: ${selector}`)
  const [left = 0, top = 0] = await page.evaluate(() => [screenX, screenY])
  // The box counts from the page and the pointer from the screen. With the page at 100, 50 and a
  // box at 20, 10 of 300 by 41, the result is 270, 81.
  return [Math.round(left + box.x + box.width / 2), Math.round(top + box.y + box.height / 2)]
}
