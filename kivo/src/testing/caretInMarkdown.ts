import type { KivoOptions } from '../config/options'
import type { Path } from '../engine'
import type { TextPoint } from '../selection/types'
import type { BlockState } from '../state/blockState'
import { ExportMarkdown } from '../state/exportMarkdown'
import { MarkdownToState } from '../state/markdownToState'

/** A character that no test text uses, which Markdown takes for a letter. */
const MARK = '\ue000'

type Records = readonly BlockState[]

/** A document with the ends of its selection. */
interface MarkedDocument {
  readonly records: Records
  readonly points: readonly TextPoint[]
}

/** Reads Markdown in which `sign` stands for the caret, or twice for the ends of a selection. */
export function readWithCaret(markdown: string, sign: string, options: Partial<KivoOptions>): MarkedDocument {
  const reader = new MarkdownToState(options)
  const points: TextPoint[] = []
  const records = withTexts(reader.generate(markdown.replaceAll(sign, MARK)), (marked, path) => {
    let text = marked
    for (let offset = text.indexOf(MARK); offset >= 0; offset = text.indexOf(MARK)) {
      points.push({ path, offset })
      text = text.slice(0, offset) + text.slice(offset + 1)
    }
    return text
  })
  // A mark before a heading, or in a rule, would make text of it.
  const plain = reader.generate(markdown.replaceAll(sign, ''))
  return { records: textsOf(plain).join('\n') === textsOf(records).join('\n') ? plain : records, points }
}

/** All texts with their paths. */
function textsOf(records: Records): string[] {
  const texts: string[] = []
  withTexts(records, (text, path) => {
    texts.push(`${path.join()} ${text}`)
    return text
  })
  return texts
}

/** The Markdown of a document with `sign` at the ends of its selection. */
export function writeWithCaret(
  { records, points }: MarkedDocument,
  sign: string,
  options: Partial<KivoOptions>,
): string {
  const marked = withTexts(records, (text, path) => {
    const offsets = points.filter((point) => point.path.join() === path.join()).map(({ offset }) => offset)
    return offsets
      .sort((a, b) => b - a)
      .reduce((result, offset) => result.slice(0, offset) + MARK + result.slice(offset), text)
  })
  return new ExportMarkdown(options).generate(marked).replaceAll(MARK, sign).replace(/\n+$/, '')
}

/** The records with other texts, in code blocks also with other languages. */
function withTexts(
  records: Records,
  change: (text: string, path: Path) => string,
  path: Path = [],
): BlockState[] {
  return records.map((state, index) => {
    const place = [...path, index]
    if ('children' in state)
      return Object.assign({}, state, { children: withTexts(state.children, change, [...place, 'children']) })
    const text = change(state.text, [...place, 'text'])
    if (state.name !== 'code-block' || state.meta.type !== 'fenced') return { ...state, text }
    return {
      ...state,
      text,
      meta: { ...state.meta, lang: change(state.meta.lang, [...place, 'meta', 'lang']) },
    }
  })
}
