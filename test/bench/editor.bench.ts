/*
 * Times three editors with the same documents of growing size. Their pages are built once into a
 * temporary folder; then each document is opened and typed in by each editor, three rounds long.
 * The medians of this project's engine become the values, and those of one other editor the
 * references.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { makeDocuments } from './editor/documents'
import { buildPage, median, type Timing, timeEditor } from './editor/timing'

const EDITORS = ['kivo', 'codemirror', 'prosemirror'] as const
const ROUNDS = 3

/** Opening documents and typing in their middle, beside other editors that hold the same text. */
export default async function measureEditors() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    for (const editor of EDITORS) await buildPage(editor, folder)
    const figures = []
    for (const [size, text] of Object.entries(makeDocuments(join(process.cwd(), 'node_modules')))) {
      const times = await timeInTurns(folder, text)
      // Takes one field of the timings for both sides, so value and reference cannot get mixed up.
      const figure = (what: string, key: keyof Timing, reference: 'codemirror' | 'prosemirror') => ({
        what: `${size}: ${what}`,
        value: times.kivo[key],
        unit: 'ms',
        reference,
        referenceValue: times[reference][key],
      })
      figures.push(
        figure('first screen of text', 'firstScreen', 'codemirror'),
        figure('all of it editable', 'whole', 'prosemirror'),
        figure('main thread from key to key', 'key', 'codemirror'),
      )
    }
    return figures
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** The editors take turns, so that whatever else the machine does slows all of them. */
async function timeInTurns(folder: string, text: string): Promise<Record<(typeof EDITORS)[number], Timing>> {
  // The order of work is kivo, codemirror, prosemirror, and then the same again, never three times
  // the same editor in a row.
  const rounds: Record<(typeof EDITORS)[number], Timing[]> = { kivo: [], codemirror: [], prosemirror: [] }
  for (let round = 0; round < ROUNDS; round += 1)
    for (const editor of EDITORS) rounds[editor].push(await timeEditor(editor, folder, text))
  return {
    kivo: medians(rounds.kivo),
    codemirror: medians(rounds.codemirror),
    prosemirror: medians(rounds.prosemirror),
  }
}

/**
 * Each field has a median of its own, so the three may stem from different rounds: keys of 4, 9
 * and 5 ms give 5, whichever round opened fastest.
 */
const medians = (timings: readonly Timing[]): Timing => ({
  firstScreen: median(timings.map((timing) => timing.firstScreen)),
  whole: median(timings.map((timing) => timing.whole)),
  key: median(timings.map((timing) => timing.key)),
})
