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
  // Boxes of a text.
  [/(?<!\\)\\\/\\\/(?=\{)/g, '\\fbox'],
  [/(?<!\\)\\\/(?=\{)/g, '\\text'],
  [/\\(?:mbox|textsc)(?![a-z])|\\multicolumn(?:\s*\{[^{}]*\}){2}(?=\s*\{)/gi, '\\text'],
  [/\\intertext\s*(\{(?:[^{}]|\{[^{}]*\})*\})/g, '\\text$1\\\\'],
  // Letters of formulas, which programs write as words.
  [/\\text\s*\{\s*([\u2100-\u214f])\s*\}/g, '$1'],
  [/\\math(?:ds|bbm)(?![a-z])/gi, '\\mathbb'],
  [/\\mspace(?![a-z])/g, '\\mskip'],
  [/\\qed(?![a-z])/gi, '\\square'],
  // What stands between the columns of an array.
  [/@\{[^{}]*\}/g, ''],
  [/\\(?:nice|s)frac(?![a-z])/gi, '\\tfrac'],
  // Within a formula, a dollar would end it.
  [/(\\.)|\$([^$]*)\$/g, (all, escaped) => escaped ?? `\\(${all.slice(1, -1)}\\)`],
  [/\n\s*(?=\n)/g, ''],
  // A backslash whose blank is gone would be read with what follows the formula.
  [/(\\\S)|(?<!\s)(?:\\?\s)+$/g, '$1'],
]

const shown = (formula: string): string =>
  REWRITES.reduce<string>(
    (text, [mark, rewrite]) =>
      typeof rewrite === 'string' ? text.replace(mark, rewrite) : text.replace(mark, rewrite),
    formula,
  ).trim()

/** Pages draw a formula beside its source, or name the drawing by that, as the exports of this editor do. */
export const withDrawnFormulas = (document: DocumentTree): DocumentTree =>
  mapLists(document, (list) => list.map(drawnFormula))

function drawnFormula(element: Element): Element {
  if (element.t !== 'Span') return element
  const [[, classes, attributes], content] = element.c
  const [formula] = content[0]?.t === 'Span' ? content[0].c[1] : content
  const source = formula?.t === 'Math' ? formula.c[1] : new Map(attributes).get('aria-label')
  if (!source) return element
  if (classes.includes('katex-display')) return { t: 'Math', c: [{ t: 'DisplayMath' }, source] }
  return classes.includes('katex') ? { t: 'Math', c: [{ t: 'InlineMath' }, source] } : element
}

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

type Part = readonly Element[] | MathElement

const isText = (part: Part): part is readonly Element[] => Array.isArray(part)
const isBlank = (part: Part): boolean =>
  isText(part) && part.every(({ t }) => t === 'Space' || t === 'SoftBreak')

function withBlocks(block: Element, hasOnlyDisplays: boolean): Element | readonly Element[] {
  if (block.t !== 'Para' && block.t !== 'Plain') return block
  const parts = partsOf(block.c).filter((part) => !isBlank(part))
  if (parts.every(isText) || (hasOnlyDisplays && parts.some(isText))) return block
  return parts.map((part) =>
    isText(part)
      ? { t: 'Para', c: part }
      : { t: 'RawBlock', c: ['markdown', `$$\n${shown(part.c[1])}\n$$\n`] },
  )
}

/** The large formulas of a text, and what stands between them: the words of a theorem go on behind its formulas. */
function partsOf(text: readonly Element[]): readonly Part[] {
  const parts: Part[] = []
  let line: Element[] = []
  const endLine = () => {
    if (line.length > 0) parts.push(line)
    line = []
  }
  for (const element of text) {
    const inner = isFormat(element) ? partsOf(element.c) : [isDisplay(element) ? element : [element]]
    for (const part of inner) {
      if (isText(part)) line.push(isFormat(element) ? { t: element.t, c: part } : element)
      else {
        endLine()
        parts.push(part)
      }
    }
  }
  endLine()
  return parts
}

const isFormat = (element: Element): element is Extract<Element, { t: 'Emph' | 'Strong' }> =>
  element.t === 'Emph' || element.t === 'Strong'
