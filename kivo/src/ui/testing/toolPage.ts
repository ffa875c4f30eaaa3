import '../../assets/style.css'
import { expect, onTestFinished, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { KivoOptions } from '../../config/options'
import { Kivo } from '../../kivo'
import { click, mouse, type Point } from '../../testing/mouse'
import { TestPage } from '../../testing/press'
import * as tools from '../tools'

for (const Tool of Object.values(tools)) Kivo.use(Tool)

/** In milliseconds. The first use of a tool loads what it shows, which takes its time on a busy machine. */
const PATIENCE = 30_000

/** An editor with all floating tools, used with the real mouse and keys. It closes with the test. */
export class ToolPage extends TestPage {
  private pointer: Point = [0, 0]

  static async open(before: string, options: Partial<KivoOptions> = {}): Promise<ToolPage> {
    await page.viewport(900, 700)
    await mouse('mouseMoved', 1, 1, { buttons: 0 })
    const opened = new ToolPage(before, options)
    opened.kivo.domNode.style.cssText += 'height: 600px; min-height: 0; margin-top: 60px; overflow: auto'
    onTestFinished(() => opened.close())
    return opened
  }

  /** The names of the tools that are shown, without the handles. */
  get tools(): string[] {
    return [...this.kivo.ui.shownFloat].map(({ name }) => name)
  }

  /** The element of the text, or of a tool once that has come to its place. */
  find(selector: string, index = 0): Promise<HTMLElement> {
    return vi.waitFor(
      () => {
        const inSight = [...document.querySelectorAll<HTMLElement>(selector)].filter(
          (each) => each.getBoundingClientRect().left > -1000,
        )
        const found = inSight[index]
        if (!found) throw new Error(`${selector} is not shown`)
        return found
      },
      { timeout: PATIENCE, interval: 10 },
    )
  }

  /** A place in the element, in parts of its width and height, moved by some pixels. */
  async pointAt(selector: string, { index = 0, x = 0.5, y = 0.5, dx = 0, dy = 0 } = {}): Promise<Point> {
    const { left, top, width, height } = (await this.find(selector, index)).getBoundingClientRect()
    return [left + x * width + dx, top + y * height + dy]
  }

  async hover(...place: Parameters<ToolPage['pointAt']>): Promise<void> {
    this.pointer = await this.pointAt(...place)
    await mouse('mouseMoved', ...this.pointer, { buttons: 0 })
  }

  async click(...place: Parameters<ToolPage['pointAt']>): Promise<void> {
    await this.hover(...place)
    await this.untilSeen(...place)
    await click(this.pointer)
  }

  /** A tool that has opened by hovering takes no click at first. */
  async untilSeen(selector: string, { index = 0 } = {}): Promise<void> {
    const element = await this.find(selector, index)
    await vi.waitUntil(() => !element.closest('.pk-unseen'), { timeout: PATIENCE })
  }

  /** Holds a handle until `sign` shows that it drags, and lets go at `goal`. */
  async drag(handle: string, goal: Point, sign: string): Promise<void> {
    await this.hold(handle, goal, sign)
    await mouse('mouseReleased', ...goal)
  }

  async hold(handle: string, goal: Point, sign: string): Promise<void> {
    await this.hover(handle)
    await this.untilSeen(handle)
    await mouse('mousePressed', ...this.pointer)
    await vi.waitFor(
      async () => {
        await mouse('mouseMoved', ...goal)
        expect(document.querySelector(sign)).not.toBeNull()
      },
      { timeout: PATIENCE },
    )
  }

  /** The document has become `after`, and one undo makes it `before`, which is given without a caret. */
  async expectStep(after: string, before: string): Promise<void> {
    await expect.poll(() => this.shown).toBe(after)
    this.expectTreeShowsDocument()
    this.kivo.undo()
    expect(this.kivo.getMarkdown().trimEnd()).toBe(before)
  }
}
