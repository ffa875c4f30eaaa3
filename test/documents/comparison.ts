import type { BlockState } from '../../kivo/src/state/blockState'
import { withLooseAround } from '../../kivo/src/state/jointLists'
import type { JSONState } from '../../kivo/src/state/jsonState'

/** The lines between those that two texts have in common at their start and end. */
export function changedLines(before: string, after: string) {
  const [old, now] = [before.split('\n'), after.split('\n')]
  const shorter = Math.min(old.length, now.length)
  let start = 0
  while (start < shorter && old[start] === now[start]) start++
  let tail = 0
  while (tail < shorter - start && old.at(-1 - tail) === now.at(-1 - tail)) tail++
  return { removed: old.slice(start, old.length - tail), added: now.slice(start, now.length - tail) }
}

/** Code that has come to stand below other code may be read as one with that. How either is marked says nothing. */
function withJointCode(records: readonly BlockState[]): readonly BlockState[] {
  const kept: BlockState[] = []
  for (const record of records) {
    const above = kept.at(-1)
    if (above?.name === 'code-block' && record.name === 'code-block')
      kept.splice(-1, 1, { ...above, text: `${above.text}\n\n${record.text}` })
    else kept.push(record)
  }
  return kept.map((record) =>
    record.name === 'code-block'
      ? { ...record, meta: { type: 'fenced', lang: record.meta.lang, fenceChar: '`' } }
      : record,
  )
}

/**
 * Texts that the engine writes alike are one document, wherever its definitions stand and its headings begin, and however lists
 * are set apart that hold loose ones.
 */
export const meaningOf = (state: JSONState, markdown: string): string =>
  state
    .getMarkdownFromState(withJointCode(withLooseAround(state.markdownToState(markdown))))
    .replace(/\n\n(?= {0,3}\[)/g, '\n')
    .replace(/^ +(?=#)/gm, '')
    // Only the first number of a list counts. Below those with two digits, texts stand further in.
    .replace(/^(?<margin>[ >]*)\d+(?=[.)])/gm, '$<margin>1')
    .replace(/^ {4}(?! )/gm, '   ')
