/*
 * Times the document model without any window, for each size of document that `makeDocuments`
 * gives: parsing inline Markdown, applying and inverting a key press, and updating the reference
 * definitions. Each figure stands beside a simpler job on the same data. The key press and the
 * state after it are prepared once, outside the timed parts, and all figures share them, so
 * `records` has to stay as it was whatever is applied to it.
 */
import { Lexer } from 'marked'
import { editOp } from 'ot-json1'
import { KIVO_DEFAULT_OPTIONS } from '../../kivo/src/config/options'
import { parseInline } from '../../kivo/src/inline/parseInline'
import { ReferenceDefinitionIndex } from '../../kivo/src/inline/references'
import { applyOperation } from '../../kivo/src/state/applyOperation'
import { type BlockState, childrenOf } from '../../kivo/src/state/blockState'
import { JSONState } from '../../kivo/src/state/jsonState'
import { invertOn } from '../../kivo/src/state/operations'
import { makeDocuments } from './editor/documents'

/** What the document model does for a key press, and reading the inline Markdown of whole documents. */
export default function measure() {
  return Object.entries(makeDocuments('node_modules')).flatMap(([size, text]) => measureDocument(size, text))
}

function measureDocument(size: string, markdown: string) {
  const document = new JSONState({ options: KIVO_DEFAULT_OPTIONS }, markdown)
  const records = document.rawState
  const texts = inlineTexts(records)
  // Collected beforehand, so that parsing can look up reference links without the search for
  // definitions being timed with it.
  const labels = new ReferenceDefinitionIndex().collect(records)

  // The first top-level paragraph past the middle: with 101 blocks, the search begins at index 51.
  const place = records.findIndex(({ name }, index) => name === 'paragraph' && index > records.length / 2)
  // The text operation has no count to skip before its string, so the `x` goes in at the start of
  // the paragraph.
  const keyPress = editOp([place, 'text'], 'text-unicode', ['x'])
  const changed = applyOperation(records, keyPress)
  const index = new ReferenceDefinitionIndex()
  index.collect(records)
  let isChanged = false

  return [
    {
      what: `${size}: inline tokens of all blocks`,
      value: best(() => {
        for (const text of texts) parseInline(text, { labels })
      }),
      unit: 'ms',
      reference: 'inline lexer of the library',
      referenceValue: best(() => {
        for (const text of texts) Lexer.lexInline(text)
      }),
    },
    {
      what: `${size}: a key press applied`,
      value: best(() => applyOperation(records, keyPress)),
      unit: 'ms',
      reference: 'copying the list of blocks',
      referenceValue: best(() => records.slice()),
    },
    {
      what: `${size}: a key press inverted and taken back`,
      value: best(() => applyOperation(changed, invertOn(keyPress, records))),
      unit: 'ms',
      reference: 'copying the list of blocks',
      referenceValue: best(() => records.slice()),
    },
    {
      what: `${size}: reference definitions after a key press`,
      value: best(() => {
        // Flipping hands the index the other state each time, so every run meets a change of one
        // paragraph. With the same list again there would be nothing to update.
        isChanged = !isChanged
        index.collect(isChanged ? changed : records)
      }),
      unit: 'ms',
      reference: 'reading all of them',
      referenceValue: best(() => new ReferenceDefinitionIndex().collect(records)),
    },
  ]
}

/**
 * Goes down through the containers, so the paragraphs of a quote or the cells of a table are found
 * at any depth. Blocks of other names add no text of their own.
 */
function inlineTexts(records: readonly BlockState[]): string[] {
  return records.flatMap((record) => {
    const isInline = /^(?:paragraph|atx-heading|setext-heading|table\.cell)$/.test(record.name)
    return isInline && 'text' in record ? [record.text] : inlineTexts(childrenOf(record))
  })
}

/** The shortest of many runs, in milliseconds. */
function best(work: () => unknown): number {
  let shortest = Infinity
  const end = performance.now() + 500
  // The check comes after the work, so even work longer than the half second runs once and the
  // result is never Infinity.
  do {
    const start = performance.now()
    work()
    shortest = Math.min(shortest, performance.now() - start)
  } while (performance.now() < end)
  return shortest
}
