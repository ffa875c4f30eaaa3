import { cdp } from 'vitest/browser'
import type { Content } from '../block/base/content'
import { getNodeAndOffset } from '../inline/pagePosition'
import type { Kivo } from '../kivo'

export type Point = [x: number, y: number]

type MouseEventType = 'mousePressed' | 'mouseMoved' | 'mouseReleased'

/** Sends a real mouse event to a point of the page. */
export async function mouse(
  type: MouseEventType,
  x: number,
  y: number,
  { ctrlKey = false, shiftKey = false, buttons = 1, clickCount = 1 } = {},
) {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect()
  const scale = frame.width / window.innerWidth
  await cdp().send('Input.dispatchMouseEvent', {
    type,
    x: frame.left + x * scale,
    y: frame.top + y * scale,
    button: (['none', 'left', 'right'] as const)[buttons],
    buttons,
    clickCount,
    modifiers: (ctrlKey ? 2 : 0) + (shiftKey ? 8 : 0),
  })
}

/** The first event of all opens the connection, and a second one could overtake it. */
let isConnected: Promise<unknown> | undefined

/** The release does not wait for the answer to the press: on a busy machine that would make a long press of it. */
export async function click(
  point: Point,
  options: { ctrlKey?: boolean; shiftKey?: boolean; clickCount?: number } = {},
): Promise<void> {
  isConnected ??= cdp().send('Input.setIgnoreInputEvents', { ignore: false })
  await isConnected
  await Promise.all([mouse('mousePressed', ...point, options), mouse('mouseReleased', ...point, options)])
}

export async function dragSelection(from: Point, to: Point): Promise<void> {
  await mouse('mousePressed', ...from)
  await mouse('mouseMoved', (from[0] + to[0]) / 2, (from[1] + to[1]) / 2)
  await mouse('mouseMoved', ...to)
  await mouse('mouseReleased', ...to)
}

export const textsOf = (kivo: Kivo): Content[] =>
  [...(kivo.editor.scrollPage?.descendants() ?? [])].filter((node) => node.isContent())

export function textWith(kivo: Kivo, word: string): Content {
  const content = textsOf(kivo).find(({ text }) => text.includes(word))
  if (!content) throw new Error(`Nowhere stands ${word}`)
  return content
}

/** Where the caret is seen at an offset into `word`. */
export function pointAt(kivo: Kivo, word: string, offset: number): Point {
  const content = textWith(kivo, word)
  const { node, offset: position } = getNodeAndOffset(content.domNode, content.text.indexOf(word) + offset)
  const range = document.createRange()
  range.setStart(node, position)
  const { left, top, height } = range.getBoundingClientRect()
  return [left, top + height / 2]
}

/** Left of a text's first line, or at its right edge. */
export function edgeOf({ domNode }: Content, side: 'left' | 'right'): Point {
  const { left, right, top } = domNode.getBoundingClientRect()
  return [
    side === 'left' ? left - 2 : right - 1,
    top + Number.parseFloat(getComputedStyle(domNode).lineHeight) / 2,
  ]
}

export async function frames(count = 2): Promise<void> {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame)
}
