import { expect } from 'vitest'
import { alertWrittenIn } from '../block/gfm/githubAlertConversion'
import type { SelectionEndpoint } from '../engine'
import { getReferenceDefinition, ReferenceDefinitionIndex } from '../inline/references'
import type { Kivo } from '../kivo'
import { isUnwritten } from '../state/blockBoundaries'
import { type BlockState, childrenOf, isAnyListState, markdownListMarker } from '../state/blockState'
import { ExportMarkdown } from '../state/exportMarkdown'
import { MarkdownToState } from '../state/markdownToState'
import { definitionsIn, isReferenceDefinition } from '../utils/markdown/referenceDefinition'

/** A document as the editor holds it. */
interface ShownDocument {
  readonly options: Kivo['options']
  readonly editor: { readonly storedState: readonly BlockState[] }
}

/** Reading what is stored gives the blocks, numbers, formats and links that the window shows. */
export function expectReadAsShown({ options, editor: { storedState } }: ShownDocument): void {
  const markdown = new ExportMarkdown(options).generate(storedState)
  const read = new MarkdownToState({ ...options, countsDates: true }).generate(markdown)
  const { fancyLists } = options
  expect(seenIn(read, fancyLists), JSON.stringify(markdown)).toEqual(seenIn(storedState, fancyLists))
  expect(definitionsOf(read), JSON.stringify(markdown)).toEqual(definitionsOf(storedState))
}

/** Empty lines at the ends of texts are not saved: where nobody writes, they are gone. */
export function expectNoEmptyEnds(kivo: Kivo): void {
  const selection = kivo.editor.selection.getTextSelection()
  const written = [selection?.anchor.block, selection?.focus.block]
  const left = [...(kivo.editor.scrollPage?.descendants() ?? [])].flatMap((node) =>
    node.isContent() && /^(?:paragraph|setextheading)/.test(node.blockName) && !written.includes(node)
      ? node.text
      : [],
  )
  expect(left.filter((text) => text.trim() && /^[ \t]*\n|\n[ \t]*$/.test(text))).toEqual([])
}

/** The addresses and titles that references stand for. */
const definitionsOf = (records: readonly BlockState[]) => new ReferenceDefinitionIndex().collect(records)

/**
 * An empty line in the middle of a text waits for what is written there, and HTML, footnotes, front matter, several link
 * definitions and the marker of an alert until their author has left them, also with the other end of a selection.
 */
export function isUndecided(kivo: Kivo): boolean {
  const ends = kivo.editor.selection.getTextSelection()
  const isOpen = ({ block, path, offset }: SelectionEndpoint): boolean => {
    // Without marks that would go with the caret, a tag can come to begin the line.
    const stored = String(path.reduce<unknown>((node, key) => Object(node)[key], kivo.editor.storedState))
    const source = stored.trimStart()
    const isSource = block.closestBlock('html-block') ?? block.closestBlock('frontmatter')
    if (isSource || /(?:^|\n)(?: {0,3}(?:<|\[\^|\$\$)|>>>[ \t]*\n)/.test(source)) return true
    if (definitionsIn(source).length > 0 && !isReferenceDefinition(stored)) return true
    const [top, , child] = path
    const alert = kivo.options.githubAlerts && alertWrittenIn(kivo.editor.storedState[Number(top)])
    if (alert && alert.position === child) return true
    // An empty line above a definition is not saved.
    if (getReferenceDefinition({ text: source }).label !== getReferenceDefinition({ text: stored }).label)
      return true
    // Marks of a format that has just been chosen may stand around the caret.
    const { start, end } = kivo.editor.closers.begunAt(block, offset) ?? { start: offset, end: offset }
    return /\n[ \t]*$/.test(block.text.slice(0, start)) && /^[ \t]*\n/.test(block.text.slice(end))
  }
  return ends !== null && (isOpen(ends.anchor) || isOpen(ends.focus))
}

/** What a reader sees of blocks. Markdown holds no empty paragraphs. */
const seenIn = (records: readonly BlockState[], isFancy: boolean): unknown[] =>
  withoutBlanks(records, isFancy).map((record) => seen(record, isFancy))

/**
 * Two lists with nothing but an empty paragraph between them are one in Markdown, and so are their numbers. Fancy ones are kept
 * apart by a comment, which the window doesn't show before the document is opened again.
 */
function withoutBlanks(records: readonly BlockState[], isFancy: boolean): readonly BlockState[] {
  const kept: BlockState[] = []
  for (const [index, record] of records.entries()) {
    if (isUnwritten(record) || (isFancy && isDivider(record))) continue
    const above = kept.at(-1)
    const isBelowBlank = isUnwritten(records[index - 1])
    if (!isBelowBlank || !above || !isAnyListState(above) || !isAnyListState(record)) kept.push(record)
    else if (isFancy && above.name === record.name && 'delimiter' in record.meta) kept.push(record)
    else if (kindOf(above) === kindOf(record))
      kept.splice(-1, 1, Object.assign({}, above, { children: [...above.children, ...childrenOf(record)] }))
    else if ('start' in above.meta && markdownListMarker(above) === markdownListMarker(record)) {
      const start = above.meta.start + above.children.length
      kept.push(Object.assign({}, record, { meta: { ...record.meta, start } }))
    } else kept.push(record)
  }
  return kept
}

const isDivider = (record: BlockState): boolean =>
  record.name === 'html-block' && record.text.trim() === '<!-- -->'

const kindOf = (record: BlockState): string | null =>
  isAnyListState(record) ? record.name + markdownListMarker(record) : null

function seen(record: BlockState, isFancy: boolean): unknown {
  const { name } = record
  if (isAnyListState(record)) {
    const { meta } = record
    const kind = 'start' in meta ? [meta.start, meta.delimiter, meta.style] : [meta.marker]
    return [name, ...kind, ...record.children.map((item) => seen(item, isFancy))]
  }
  if ('children' in record) return [name, ...seenIn(record.children, isFancy)]
  // Without a text, a heading can only be written with its signs.
  if (name === 'setext-heading' && !record.text.trim())
    return ['atx-heading', record.meta.level, '#'.repeat(record.meta.level)]
  // An empty line would part a heading from its underline, so it is not stored.
  if (name === 'atx-heading' || name === 'setext-heading')
    return [name, record.meta.level, plain(record.text.replace(/\n\s*\n/g, '\n'))]
  // A bar in a cell is the same with a backslash and without.
  return [name, plain(name === 'table.cell' ? record.text.replace(/\\+(?=\|)/g, '') : record.text)]
}

/** A mark that breaks the last line is not saved while nothing follows. */
const BREAK_AT_END = /(?<=[^\s\\](?:\\\\)*)\\\n\s*$/

/**
 * The text without blanks around its lines, and without the backslashes that keep these from beginning blocks. The mark of a
 * formula may stand before its first line.
 */
const plain = (text: string): string =>
  text
    .replace(BREAK_AT_END, '')
    .split('\n')
    .map((line) => line.trim().replace(/^(\(?[\da-z]*#?)\\(?=[!-/:-@[-`{-~])/i, '$1'))
    .join('\n')
    .replace(/(?<=(?:^|\n)\$\$)\s+(?:\\(?=[!-/:-@[-`{-~]))?/g, ' ')
    .trim()
