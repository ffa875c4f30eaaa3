import type { Element } from '#common/pandocTree'
import { type DocumentTree, mapInside, mapLists } from './tree'

type MathElement = Extract<Element, { t: 'Math' }>

const named = (name: string): string => `\\text{(${name.replace(/[_%#&$]/g, '\\$&')})}`

/** What papers have in their formulas, and the editor would refuse. */
const REWRITES: readonly (readonly [RegExp, string | ((all: string, name: string) => string)])[] = [
  // Behind a remark pandoc leaves out the end of the line.
  [/(\\.)|%.*?(?=\\end\{[a-z]+\}$|\n|$)/g, '$1'],
  [/\\(?:label|index|vspace\*?)\s*\{[^{}]*\}/g, ''],
  [/\\(?:hfill|noindent|protect|qedhere|xspace|lefteqn|ensuremath)(?![a-z])/gi, ''],
  [/\\(?:eq)?ref\s*\{([^{}]*)\}/g, (_, name) => named(name)],
  [/\\(?:mbox|textsc)(?![a-z])/gi, '\\text'],
  [/\\intertext\s*(\{(?:[^{}]|\{[^{}]*\})*\})/g, '\\text$1\\\\'],
  [/\\math(?:ds|bbm)(?![a-z])/gi, '\\mathbb'],
  [/\\(?:nice|s)frac(?![a-z])/gi, '\\tfrac'],
  // Within a formula, a dollar would end it.
  [/(\\.)|\$([^$]*)\$/g, (all, escaped) => escaped ?? `\\(${all.slice(1, -1)}\\)`],
  [/\n\s*(?=\n)/g, ''],
]

const shown = (formula: string): string =>
  REWRITES.reduce<string>(
    (text, [mark, rewrite]) =>
      typeof rewrite === 'string' ? text.replace(mark, rewrite) : text.replace(mark, rewrite),
    formula,
  ).trim()

const isDisplay = (element: Element): element is MathElement =>
  element.t === 'Math' && element.c[0].t === 'DisplayMath'

/** A formula in one line: at the start of another, a sign could begin a list. */
const inLine = (element: Element): Element =>
  element.t === 'Math'
    ? { t: 'Math', c: [{ t: 'InlineMath' }, shown(element.c[1]).replaceAll('\n', ' ')] }
    : element

/**
 * A document whose formulas the editor can show, the large ones in blocks of their own. Cells and titles have no blocks. Where
 * pandoc knows only large formulas, those beside a text are none.
 */
export function withShownFormulas(document: DocumentTree, hasOnlyDisplays: boolean): DocumentTree {
  const withTables = mapLists(document, (list) =>
    list.map((element) =>
      element.t === 'Table' ? mapInside(element, (inner) => inner.map(inLine)) : element,
    ),
  )
  const apart = mapLists(withTables, (list) => list.flatMap((block) => withBlocks(block, hasOnlyDisplays)))
  return mapLists(apart, (list) => list.map(inLine))
}

const isBlank = ({ t }: Element): boolean => t === 'Space' || t === 'SoftBreak'

function withBlocks(block: Element, hasOnlyDisplays: boolean): Element | readonly Element[] {
  if ((block.t !== 'Para' && block.t !== 'Plain') || !block.c.some(isDisplay)) return block
  if (hasOnlyDisplays && !block.c.every((item) => isDisplay(item) || isBlank(item))) return block
  const blocks: Element[] = []
  let start = 0
  const endText = (end: number) => {
    const text = block.c.slice(start, end)
    if (!text.every(isBlank)) blocks.push({ t: 'Para', c: text })
  }
  for (const [index, element] of block.c.entries()) {
    if (!isDisplay(element)) continue
    endText(index)
    blocks.push({ t: 'RawBlock', c: ['markdown', `$$\n${shown(element.c[1])}\n$$\n`] })
    start = index + 1
  }
  endText(block.c.length)
  return blocks
}
