/** Painting more than this takes the browser many seconds. */
const MOST_SHAPES = 1_000_000
/** The browser compares each rule of the style sheets with each shape. */
const MOST_COMPARISONS = 100_000_000
const LONGEST_SELECTOR = 1000
/** Nobody draws with so many parts within one another. Further down the stack would end. */
const MOST_LEVELS = 1000

const TAG = /<(\/?)([^\s<>"'/=!?]+)((?:\s+[^\s=<>"'/]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/y
const REFERENCE = /#([^"')\s;]+)/g
const ID = /\sid\s*=\s*(?:"([^"]*)"|'([^']*)')/
const CLASS = /\sclass\s*=\s*(?:"([^"]*)"|'([^']*)')/
/** Takes whatever follows, so that a text full of them is read once. */
const ENTITY = /<!ENTITY\s[^"'>]*(?:"([^"]*)|'([^']*))?/gi
/** What may stand between the tags, with its end. */
const OTHER_PARTS = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
] as const

interface Part {
  /** The parts in it, and the ids of those that are drawn for it. */
  readonly content: (Part | string)[]
  size: number | null
}

/**
 * Whether an SVG picture of a few lines draws more than a window can bear: a shape that others use, or a mask, is painted
 * anew for each of them, and so is whatever that one uses itself.
 */
export function isEndlessDrawing(markup: string): boolean {
  // Such texts can hold parts of the drawing themselves.
  for (const [, doubleQuoted, quoted = ''] of markup.matchAll(ENTITY))
    if (/[<&]|^(?:#|url)/i.test(doubleQuoted ?? quoted)) return true
  const comparisons = /<style[\s>]/i.test(markup) ? markup.split('{').length * markup.split('<').length : 0
  if (comparisons > MOST_COMPARISONS) return true
  const parts = new Map<string, Part>()
  const styles = referencesInStyles(markup)
  const root: Part = { content: [], size: null }
  const open = [root]
  for (let at = markup.indexOf('<'); at >= 0; at = markup.indexOf('<', at)) {
    const other =
      /[!?]/.test(markup.charAt(at + 1)) && OTHER_PARTS.find(([start]) => markup.startsWith(start, at))
    TAG.lastIndex = at
    const tag = other ? null : TAG.exec(markup)
    if (!tag) {
      at = other ? markup.indexOf(other[1], at) : at + 1
      if (at < 0) break
      continue
    }
    at = TAG.lastIndex
    const [, end, name = '', attributes = '', isEmpty] = tag
    if (end) {
      if (open.length > 1) open.pop()
      continue
    }
    const written = plain(attributes)
    const id = attributeIn(ID, written)
    const words = styles.size > 0 ? [name, id, ...attributeIn(CLASS, written).split(/\s+/), '*'] : []
    const content: Part['content'] = words.flatMap((word) => styles.get(word) ?? [])
    for (const [, reference = ''] of written.matchAll(REFERENCE)) content.push(reference)
    const part: Part = { content, size: /gradient$/i.test(name) ? 0 : null }
    open.at(-1)?.content.push(part)
    if (id && !parts.has(id)) parts.set(id, part)
    if (!isEmpty) open.push(part)
  }
  return sizeOf(root, parts) > MOST_SHAPES
}

/** A part that is drawn within itself is drawn no second time there. */
function sizeOf(part: Part, parts: ReadonlyMap<string, Part>, level = 0): number {
  if (part.size !== null) return part.size
  if (level > MOST_LEVELS) return Number.POSITIVE_INFINITY
  part.size = 0
  let size = 1
  for (const inner of part.content) {
    const drawn = typeof inner === 'string' ? parts.get(inner) : inner
    if (drawn) size += sizeOf(drawn, parts, level + 1)
  }
  part.size = size
  return size
}

/** What the rules of its style sheets draw, by the names, classes and ids in their selectors. */
function referencesInStyles(markup: string): ReadonlyMap<string, Part> {
  const styles = new Map<string, Part>()
  const start = markup.search(/<style[\s>]/i)
  const end = markup.lastIndexOf('</style')
  if (start < 0) return styles
  for (const rule of plain(markup.slice(start, end < 0 ? undefined : end)).split('}')) {
    if (!rule.includes('url(')) continue
    const opening = rule.lastIndexOf('{')
    const selector = rule.slice(Math.max(0, opening - LONGEST_SELECTOR), opening)
    const references = Array.from(rule.slice(opening).matchAll(REFERENCE), ([, id = '']) => id)
    const words = /[*[:]/.test(selector) ? ['*'] : (selector.match(/[\w-]+/g) ?? [])
    for (const word of words) {
      const drawn = styles.get(word) ?? { content: [], size: null }
      for (const reference of references) drawn.content.push(reference)
      styles.set(word, drawn)
    }
  }
  return styles
}

function attributeIn(attribute: RegExp, attributes: string): string {
  const [, doubleQuoted, quoted = ''] = attribute.exec(attributes) ?? []
  return doubleQuoted ?? quoted
}

/** Without the escapes of XML and of styles. */
const plain = (text: string): string =>
  !/[&\\]/.test(text)
    ? text
    : text
        .replace(/&#x([\da-f]{1,6});/gi, (_, code: string) => characterOf(code, 16))
        .replace(/&#(\d{1,7});/g, (_, code: string) => characterOf(code, 10))
        .replace(/\\([\da-f]{1,6})\s?/gi, (_, code: string) => characterOf(code, 16))

function characterOf(code: string, base: number): string {
  const point = Number.parseInt(code, base)
  return point <= 0x10ffff ? String.fromCodePoint(point) : ''
}
