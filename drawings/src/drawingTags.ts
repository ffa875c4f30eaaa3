import type { ReadingBudget } from './readingBudget'

/** A tag, with its name and attributes as groups. Of "svg:path", the name is "path". */
const TAG =
  /<(\/?)(?:[^\s<>"'/=!?:]+:)?([^\s<>"'/=!?:]+)((?:\s+[^\s=<>"'/]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/y
/** How comments and the like begin and end. What looks like a tag in them is none. */
const OTHER_PARTS = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
] as const

interface Tag {
  readonly kind: 'start' | 'end' | 'empty'
  readonly name: string
  readonly attributes: string
  /** Where its "<" stands in the drawing. */
  readonly start: number
  readonly end: number
}

/** The tags of a drawing in their order. One that breaks off in the middle of a tag has those before it. */
export function* tagsIn(markup: string, budget: ReadingBudget): Generator<Tag> {
  for (let at = markup.indexOf('<'); at >= 0; at = markup.indexOf('<', at)) {
    budget.spend(1)
    const other =
      /[!?]/.test(markup.charAt(at + 1)) && OTHER_PARTS.find(([start]) => markup.startsWith(start, at))
    if (other) {
      at = markup.indexOf(other[1], at)
      if (at < 0) return
      continue
    }
    TAG.lastIndex = at
    const [tag, closing, name = '', attributes = '', isEmpty] = TAG.exec(markup) ?? []
    if (tag === undefined) {
      at += 1
      continue
    }
    const start = at
    at += tag.length
    yield { kind: closing ? 'end' : isEmpty ? 'empty' : 'start', name, attributes, start, end: at }
  }
}
