import { BLOCK_DOM_PROPERTY } from '../config/classNames'
import type { BlockNode } from '../engine'

declare global {
  interface Element {
    /** The block that an element of the engine belongs to. */
    [BLOCK_DOM_PROPERTY]?: BlockNode
  }
}

export const getBlock = (element: Element | null | undefined): BlockNode | undefined =>
  element?.[BLOCK_DOM_PROPERTY]

/** The nearest element, from `node` upwards, that scrolls its content; `node` when only the page does. */
export function findScrollContainer(node: Element): Element {
  for (
    let element: Element | null = node;
    element && element !== document.body && element !== document.documentElement;
    element = element.parentElement
  ) {
    const { overflowY } = getComputedStyle(element)
    if (overflowY === 'auto' || overflowY === 'scroll') return element
  }
  return node
}
