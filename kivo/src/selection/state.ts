import type { Content } from '../block/base/content'
import type { Engine, Path, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { SelectionDirection, type SelectionState, type TextPoint, type TextSelectionState } from './types'

interface Place {
  readonly block: Content
  readonly offset: number
}

export function createTextSelectionState(anchor: Place, focus: Place): TextSelectionState {
  return {
    kind: 'text',
    anchor: { path: contentPath(anchor.block), offset: anchor.offset },
    focus: { path: contentPath(focus.block), offset: focus.offset },
  }
}

/** Where a block's text stands in the document. The language of a code block is kept among its properties. */
export function contentPath({ blockName, parent, path }: Content): Path {
  return blockName === 'language-input' && parent ? [...parent.path, 'meta', 'lang'] : path
}

/** Below zero when `a` comes first in the document. */
export function comparePaths(a: Path, b: Path): number {
  for (const [level, key] of a.entries()) {
    const other = b[level]
    if (other === undefined || key === other) continue
    return typeof key === 'number' && typeof other === 'number'
      ? key - other
      : String(key).localeCompare(String(other))
  }
  return a.length - b.length
}

/** The ends of a selection as they stand in the document. */
export const inOrder = ({
  anchor,
  focus,
  direction,
}: ResolvedTextSelection): [SelectionEndpoint, SelectionEndpoint] =>
  direction === SelectionDirection.BACKWARD ? [focus, anchor] : [anchor, focus]

export function resolveContent(kivo: Engine, path: Path): Content | null {
  const block = kivo.editor.scrollPage?.queryBlock(path)
  if (path.at(-2) !== 'meta' || path.at(-1) !== 'lang') return block?.isContent() ? block : null
  const owner = block?.isContent() ? block.parent : block
  const input = owner?.isParent() ? owner.firstContentInDescendant() : null
  return input?.blockName === 'language-input' ? input : null
}

function resolveEndpoint(kivo: Engine, { path, offset }: TextPoint): SelectionEndpoint | null {
  const block = resolveContent(kivo, path)
  return block && { block, path: [...path], offset }
}

/** The blocks that a text selection lies in; null when the document no longer fits it. */
export function resolveTextSelectionEndpoints(
  kivo: Engine,
  state: unknown,
  { validateOffsets = true } = {},
): { anchor: SelectionEndpoint; focus: SelectionEndpoint } | null {
  if (!isSelectionState(state) || state.kind !== 'text') return null
  const anchor = resolveEndpoint(kivo, state.anchor)
  const focus = resolveEndpoint(kivo, state.focus)
  if (!anchor || !focus) return null
  const isValid = ({ block, offset }: SelectionEndpoint): boolean => isLegalOffset(block.text, offset)
  return !validateOffsets || (isValid(anchor) && isValid(focus)) ? { anchor, focus } : null
}

/** Offsets lie inside the text and never between the halves of a surrogate pair. */
export function isLegalOffset(text: string, offset: number): boolean {
  if (!Number.isInteger(offset) || offset < 0 || offset > text.length) return false
  return !/^[\ud800-\udbff][\udc00-\udfff]$/.test(text.slice(Math.max(0, offset - 1), offset + 1))
}

/** Whether a value from outside has the shape of a selection. Whether it fits the document is another question. */
export function isSelectionState(value: unknown): value is SelectionState {
  if (!isRecord(value)) return false
  switch (value.kind) {
    case 'text':
      return [value.anchor, value.focus].every(
        (point) => isRecord(point) && isPath(point.path) && Number.isInteger(point.offset),
      )
    case 'image':
      return isPath(value.path) && typeof value.raw === 'string' && hasIntegers(value.range, 'start', 'end')
    case 'table':
      return (
        isPath(value.tablePath) &&
        hasIntegers(value.anchor, 'row', 'column') &&
        hasIntegers(value.focus, 'row', 'column')
      )
    default:
      return false
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

const isPath = (value: unknown): value is Path =>
  Array.isArray(value) &&
  value.length > 0 &&
  value.every((key) => typeof key === 'string' || (Number.isInteger(key) && key >= 0))

const hasIntegers = (value: unknown, ...names: string[]): boolean =>
  isRecord(value) && names.every((name) => Number.isInteger(value[name]))

/** A copy with the fields of its kind and no others, always in the same order. */
export function copySelectionState(state: SelectionState): SelectionState
export function copySelectionState(state: SelectionState | null): SelectionState | null
export function copySelectionState(state: SelectionState | null): SelectionState | null {
  switch (state?.kind) {
    case 'text': {
      const { anchor, focus, closers } = state
      const copy: SelectionState = { kind: 'text', anchor: copyPoint(anchor), focus: copyPoint(focus) }
      return closers ? { ...copy, closers } : copy
    }
    case 'image': {
      const { path, range, raw } = state
      return { kind: 'image', path: [...path], range: { start: range.start, end: range.end }, raw }
    }
    case 'table': {
      const { tablePath, anchor, focus } = state
      return {
        kind: 'table',
        tablePath: [...tablePath],
        anchor: { row: anchor.row, column: anchor.column },
        focus: { row: focus.row, column: focus.column },
      }
    }
    default:
      return null
  }
}

const copyPoint = ({ path, offset }: TextPoint): TextPoint => ({ path: [...path], offset })

export const equalSelections = (a: SelectionState | null, b: SelectionState | null): boolean =>
  JSON.stringify(copySelectionState(a)) === JSON.stringify(copySelectionState(b))
