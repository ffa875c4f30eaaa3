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
