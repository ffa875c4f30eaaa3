import type { Language } from '@codemirror/language'
import { type Extension, RangeSetBuilder, type Text } from '@codemirror/state'
import { Decoration, type DecorationSet, type EditorView, ViewPlugin } from '@codemirror/view'
import { type Highlighter, highlightTree } from '@lezer/highlight'

/** In characters: how far apart the known starts are at least, and how much is parsed at most. */
const SPACING = 2000
const LONGEST_PARSE = 100_000

const OPENING_FENCE = /^[\s>*+\d.)-]*(`{3,}(?=[^`]*$)|~{3,})/
const CLOSING_FENCE = /^[\s>]*(`{3,}|~{3,})\s*$/

/** Lines at which a Markdown parser can begin as if the text did: not indented, below a blank line and in no fence. */
export class BlockStarts {
  readonly #known = [0]

  /** The text has changed from `offset` on. */
  forget(offset: number): void {
    this.#known.length = Math.max(1, this.#known.findLastIndex((start) => start < offset) + 1)
  }

  /** One at or above `offset`. Only lines that were not looked at before are read. */
  above(text: Text, offset: number): number {
    const known = this.#known
    let last = known.at(-1) ?? 0
    let position = last
    let fence = ''
    let isBelowBlank = false
    for (const line of text.iterLines(text.lineAt(last).number)) {
      if (position > offset) break
      if (!fence && isBelowBlank && position - last >= SPACING && /^\S/.test(line)) {
        last = position
        known.push(last)
      }
      if (!fence) fence = OPENING_FENCE.exec(line)?.[1] ?? ''
      else if (CLOSING_FENCE.exec(line)?.[1]?.startsWith(fence)) fence = ''
      isBelowBlank = line === ''
      position += line.length + 1
    }
    return known.findLast((start) => start <= offset) ?? 0
  }
}

/**
 * Colours a long text by parsing only what is in view. CodeMirror's own way keeps one tree of the whole text and builds
 * its top level anew at every key, which takes several frames in a book.
 */
export function highlightInView({ parser }: Language, highlighter: Highlighter): Extension {
  function marksOf({ state: { doc }, viewport }: EditorView, starts: BlockStarts): DecorationSet {
    const start = starts.above(doc, viewport.from)
    if (viewport.to - start > LONGEST_PARSE) return Decoration.none
    // What closes a block or underlines a heading may stand below the view.
    const tree = parser.parse(doc.sliceString(start, viewport.to + SPACING))
    const marks = new RangeSetBuilder<Decoration>()
    const add = (from: number, to: number, names: string) =>
      marks.add(start + from, start + to, Decoration.mark({ class: names }))
    highlightTree(tree, highlighter, add, viewport.from - start, viewport.to - start)
    return marks.finish()
  }

  return ViewPlugin.define(
    (view) => {
      const starts = new BlockStarts()
      return {
        marks: marksOf(view, starts),
        update({ changes, docChanged, viewportChanged }) {
          changes.iterChangedRanges((from) => starts.forget(from))
          if (docChanged || viewportChanged) this.marks = marksOf(view, starts)
        },
      }
    },
    { decorations: ({ marks }) => marks },
  )
}
