import { Lexer, Marked } from 'marked'
import type { BlockState } from '../../kivo/src/state/blockState'
import { ExportMarkdown } from '../../kivo/src/state/exportMarkdown'
import { MarkdownToState } from '../../kivo/src/state/markdownToState'
import { deepClone } from '../../kivo/src/utils/clone'
import { makeDocuments } from './editor/documents'

const RUNS = 9

/** Reading Markdown into records and writing it again, as a whole and after a key press. */
export default function measure() {
  return Object.entries(makeDocuments('node_modules')).flatMap(([size, text]) => measureDocument(size, text))
}

function measureDocument(size: string, markdown: string) {
  const records = new MarkdownToState().generate(markdown)
  const [read, readByLibrary, write] = medians(
    () => timeOf(() => new MarkdownToState().generate(markdown)),
    () => timeOf(() => new Lexer({ ...new Marked().defaults }).blockTokens(markdown, [])),
    () => {
      const fresh = deepClone(records)
      return timeOf(() => new ExportMarkdown().generate(fresh))
    },
  )
  const [afterKey] = medians(() => timeAfterKey(records))
  return [
    {
      what: `${size}: Markdown to records`,
      value: read,
      unit: 'ms',
      reference: 'the lexer library alone, blocks only',
      referenceValue: readByLibrary,
    },
    {
      what: `${size}: records to Markdown`,
      value: write,
      unit: 'ms',
      reference: 'reading it',
      referenceValue: read,
    },
    {
      what: `${size}: records to Markdown after a key press`,
      value: afterKey,
      unit: 'ms',
      reference: 'writing all of it',
      referenceValue: write,
    },
  ]
}

function timeAfterKey(records: readonly BlockState[]): number {
  const place = records.findIndex(({ name }, index) => name === 'paragraph' && index > records.length / 2)
  const changed = records.with(place, { name: 'paragraph', text: `Typed at ${performance.now()}` })
  new ExportMarkdown().generate(records)
  return timeOf(() => new ExportMarkdown().generate(changed))
}

/** Without the garbage of what was measured before, and with the result kept until the time is taken. */
function timeOf(work: () => unknown): number {
  globalThis.gc?.()
  const start = performance.now()
  const result = work()
  const time = performance.now() - start
  if (result === undefined) throw new Error('The work has no result')
  return time
}

/** The median of each measurement; they take turns, so that whatever else the machine does slows all of them. */
function medians(...measurements: (() => number)[]): number[] {
  const times = Array.from({ length: RUNS }, () => measurements.map((measureOnce) => measureOnce()))
  return measurements.map((_, index) => {
    const sorted = times.map((run) => run[index] ?? 0).sort((a, b) => a - b)
    return sorted[RUNS >> 1] ?? 0
  })
}
