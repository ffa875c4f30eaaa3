/*
 * Sends keys and clicks to the window through xdotool and reads the saved note to learn where the
 * letters landed. The setup measures the places to click through the page, then lets go of it. The
 * tests share one window and one note, and the second goes on from the caret and the letters that
 * the first has left, so their order matters.
 */
import { copyFileSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { canShowWindows, TestDisplay } from '../../shell/test/testDisplay'
import { Application, removeFolder } from './startApplication'

const TEXT = `# Title

Words here.

| Plant | Sown |
| ----- | ---- |
| Beans | May  |

![](logo.png)

The end.
`
const PATIENCE = { timeout: 60_000 }

/** What comes and goes while somebody writes, as keys. */
const GESTURES: Readonly<Record<string, readonly string[]>> = {
  'the palette': ['ctrl+shift+p', 'Escape'],
  'quick open': ['ctrl+p', 'Escape'],
  'a search': ['ctrl+f', 'Escape'],
  'reading mode': ['ctrl+alt+r', 'ctrl+alt+r'],
  'the source': ['ctrl+e', 'ctrl+e'],
  'another tab': ['ctrl+Tab', 'ctrl+Tab'],
  'the side bar': ['ctrl+j', 'ctrl+j'],
}

// An attached debugger gives the page a focus of its own: once the places are known, nothing looks into it.
describe.runIf(canShowWindows)('in a window, a letter lands where the caret was', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-caret-'))
  const [note, other] = ['a.md', 'b.md'].map((name) => join(folder, name)) as [string, string]
  const places = new Map<string, readonly [x: number, y: number]>()
  let display: TestDisplay
  let application: Application

  beforeAll(async () => {
    copyFileSync(join(import.meta.dirname, '..', '..', 'static', 'logo-96px.png'), join(folder, 'logo.png'))
    for (const file of [note, other]) writeFileSync(file, TEXT)
    display = await TestDisplay.open()
    application = await Application.start(join(folder, 'user'), [note, other], {
      DISPLAY: process.env.DISPLAY,
    })
    const [page] = await application.pages()
    for (const [name, selector] of [
      ['text', 'p:has-text("Words") .pk-content'],
      ['cell', 'td:has-text("Beans") .pk-content'],
      ['picture', '.pk-inline-image img'],
    ] as const) {
      const box = await page?.locator(selector).boundingBox()
      // Boxes are measured from the page's corner, xdotool clicks on the screen, so the window's
      // position is added. With the window at 100, 50 and a box of 40 by 10 at 20, 30, the click
      // goes to 140, 85.
      const [left = 0, top = 0] = (await page?.evaluate(() => [screenX, screenY])) ?? []
      if (box) places.set(name, [left + box.x + box.width / 2, top + box.y + box.height / 2])
    }
    await application.letGo()
  })
  afterAll(async () => {
    // The application goes first: it needs the display, and its user folder lies in the folder
    // removed last.
    await application.end()
    display.close()
    await removeFolder(folder)
  })

  const press = (...keys: readonly string[]) => display.run('xdotool', 'key', '--delay', '60', ...keys)
  const click = (place: string) =>
    display.run(
      'xdotool',
      'mousemove',
      ...(places.get(place) ?? []).map(String),
      'sleep',
      '0.1',
      'click',
      '1',
    )
  const saved = (text: string) => {
    press('ctrl+s')
    // The file is read again until the text is there, as the key press does not tell when the save
    // is done.
    return vi.waitFor(() => expect(readFileSync(note, 'utf8')).toContain(text), PATIENCE)
  }

  test('whatever came and went', async () => {
    click('text')
    press('End')
    // Seven gestures leave seven letters in a row. One that is lost or lands elsewhere breaks the
    // run expected before the line's end.
    for (const keys of Object.values(GESTURES)) press(...keys, 'x')
    await saved(`Words here.${'x'.repeat(Object.keys(GESTURES).length)}\n`)
  })

  test('when another program has written the file', async () => {
    writeFileSync(note, readFileSync(note, 'utf8').replace('Title', 'New title'))
    await wait(3000)
    press('y')
    await saved('xy\n')
    // The file holds "xy" by now, so "x" before a line feed is found once undoing has taken back
    // the y.
    press('ctrl+z')
    await saved('x\n')
  })

  test('when a picture was selected', async () => {
    const gestures = [
      ['Escape'],
      ['ctrl+shift+p', 'Escape'],
      ['ctrl+p', 'Escape'],
      ['ctrl+alt+r', 'ctrl+alt+r'],
    ]
    for (const keys of gestures) {
      // Typing moves on from the picture, so it is clicked anew for every gesture.
      click('picture')
      press(...keys, 'x')
    }
    await saved('![](logo.png)xxxx\n')
  })

  test('when cells were selected', async () => {
    click('cell')
    // In the emptied cell, x comes first, Left puts y before it, and Escape leaves the caret
    // behind both for z: "yxz".
    press('ctrl+a', 'Delete', 'Delete', 'x', 'ctrl+a', 'Left', 'y', 'ctrl+a', 'Escape', 'z')
    await saved('| yxz ')
  })
})
