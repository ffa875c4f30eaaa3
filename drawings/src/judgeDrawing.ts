import { addressesIn, rulesWithAddresses } from './drawingStyles'
import { tagsIn } from './drawingTags'
import { countOf, holdsPicture, withoutBackslashes, withoutEntities } from './drawingText'
import type { ReadingBudget } from './readingBudget'

/** Painting more than this takes the browser many seconds. */
const MOST_SHAPES = 1_000_000
/** The browser compares each rule of the style sheets with each shape, and may look at others around it for a function. */
const MOST_COMPARISONS = 100_000_000
const COMPARISONS_OF_FUNCTION = 30
/** Nobody draws with so many parts within one another. Further down the stack would end. */
const MOST_LEVELS = 1000

const ATTRIBUTE = /([^\s=:]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g
/** What is declared for a whole drawing may be the address of a vocabulary, and nothing that is drawn. */
const DECLARATION = /<!(?:ENTITY|ATTLIST)((?:[^"'>]+|"[^"]*"|'[^']*')*)/gi
const VOCABULARY = /^["'](?:https?:\/\/[\w./:~-]*|http:\/\/www\.w3\.org\/[\w./-]*#|[\d.]*)["']$/
/** Before the drawing itself. */
const STYLE_SHEET_WITHIN = /<\?xml-stylesheet[^<>]*["']\s*(?:data:|#|&)/i
/** Elements inherit these only where the drawing says so. */
const OWN_PAINTS = ['mask', 'clip-path', 'filter']
/** Parts of gradients and filters. */
const NOT_PAINTED = /^(?:fe[A-Z]|stop$)/

interface Part {
  /** What is in it, and the ids of what is drawn for it. */
  readonly content: (Part | string)[]
  /** By which it is painted or clipped as a whole. */
  readonly ownPaints: string[]
  /** By which each shape in it may be. */
  readonly paints: (Part | string)[]
  /** How many shapes it is itself, with those in it that are nothing else. */
  own: number
  /** Of its source and theirs, in which lines have no more than half as many corners. */
  length: number
  size: Size | null
}

interface Size {
  /** That are painted for it in all. */
  readonly shapes: number
  /** That stand in it. */
  readonly elements: number
  readonly corners: number
}

const NOTHING: Size = { shapes: 0, elements: 0, corners: 0 }
const BEING_MEASURED: Size = { ...NOTHING }

/**
 * Throws for an SVG picture of a few lines that draws more than a window can bear: a shape that others use, or a mask, is
 * painted anew for each of them, and so is whatever that one uses itself. Returns the addresses of the pictures in it.
 */
export function judgeDrawing(markup: string, budget: ReadingBudget): readonly string[] {
  requirePlainDeclarations(markup)
  const sheet = styleSheetIn(markup, budget)
  const functions = sheet.match(/:[\w-]+\(/g)?.length ?? 0
  const comparisons = countOf('{', sheet) + functions * COMPARISONS_OF_FUNCTION
  if (comparisons * countOf('<', markup) > MOST_COMPARISONS) throw new Error('The drawing has too many rules')
  const drawing = new Drawing(markup, budget)
  drawing.readStyles(sheet)
  drawing.measure(drawing.readTags(markup))
  return drawing.pictures
}

class Drawing {
  readonly pictures: string[] = []
  readonly #budget: ReadingBudget
  readonly #isInherited: boolean
  /** On each corner of a line. */
  readonly #hasMarkers: boolean
  readonly #parts = new Map<string, Part>()
  /** What the style sheets draw, by the words of their selectors. */
  readonly #styles = new Map<string, Part>()

  constructor(markup: string, budget: ReadingBudget) {
    this.#budget = budget
    const written = withoutBackslashes(withoutEntities(markup, budget), budget)
    this.#isInherited = /inherit/i.test(written)
    this.#hasMarkers = /marker(?:-mid)?\s*[:=]/i.test(written)
  }

  readStyles(sheet: string): void {
    for (const { words, addresses } of rulesWithAddresses(sheet, this.#budget)) {
      const drawn = newPart(0)
      this.#follow(addresses, drawn.content)
      if (drawn.content.length === 0) continue
      for (const word of words) {
        const all = this.#styles.get(word) ?? newPart(0)
        all.content.push(drawn)
        this.#styles.set(word, all)
      }
    }
  }

  /** The whole drawing as a part. */
  readTags(markup: string): Part {
    const root = newPart(1)
    const open = [root]
    for (const { kind, name, attributes } of tagsIn(markup, this.#budget)) {
      if (kind === 'end') {
        if (open.length > 1) open.pop()
        continue
      }
      const part = this.#readTag(name, attributes)
      const around = open.at(-1) ?? root
      if (kind === 'start') open.push(part)
      if (kind === 'start' || !isPlain(part)) around.content.push(part)
      else {
        around.own += 1
        around.length += part.length
      }
    }
    return root
  }

  /**
   * A part that is drawn within itself is drawn no second time there. Where only a rule seems to say so, it may be for other
   * parts, and their levels cannot be told.
   */
  measure(part: Part, level = 0): Size {
    if (part.size) return part.size
    if (level > MOST_LEVELS) throw new Error('The drawing has too many levels')
    part.size = BEING_MEASURED
    const sizeOf = (inner: Part | string): Size => {
      const drawn = typeof inner === 'string' ? this.#parts.get(inner) : inner
      if (drawn === inner && drawn.size === BEING_MEASURED)
        throw new Error('A rule paints parts with one another')
      return drawn ? this.measure(drawn, level + 1) : NOTHING
    }
    let shapes = part.own
    let elements = part.own
    let corners = 1 + part.length / 2
    for (const inner of part.content) {
      const size = sizeOf(inner)
      shapes += size.shapes
      elements += size.elements
      corners += size.corners
    }
    for (const paint of part.ownPaints) shapes += sizeOf(paint).shapes * (this.#isInherited ? elements : 1)
    for (const paint of part.paints) shapes += sizeOf(paint).shapes * (this.#hasMarkers ? corners : elements)
    if (shapes > MOST_SHAPES) throw new Error('The drawing has too many shapes')
    part.size = { shapes, elements, corners }
    return part.size
  }

  #readTag(name: string, attributes: string): Part {
    const part = newPart(1, attributes.length)
    // A gradient is computed, whatever it consists of.
    if (/gradient$/i.test(name)) part.size = NOTHING
    const words = ['*', name]
    for (const [, attribute = '', doubleQuoted, quoted = ''] of attributes.matchAll(ATTRIBUTE)) {
      this.#budget.spend(1)
      const value = withoutEntities(doubleQuoted ?? quoted, this.#budget).trim()
      if (attribute === 'id') {
        words.push(value)
        if (!this.#parts.has(value)) this.#parts.set(value, part)
      } else if (attribute === 'class') {
        for (const [word] of value.matchAll(/\S+/g)) {
          this.#budget.spend(1)
          words.push(word)
        }
      } else if (attribute === 'href' || holdsPicture(value)) this.#follow([value], part.content)
      else if (attribute === 'attributeName' && /href$/.test(value))
        throw new Error('What the drawing uses changes')
      else {
        const paints = OWN_PAINTS.includes(attribute) ? part.ownPaints : part.paints
        this.#follow(addressesIn(value, this.#budget), paints)
      }
    }
    if (NOT_PAINTED.test(name)) return part
    for (const word of words) {
      const drawn = this.#styles.get(word)
      if (drawn) part.paints.push(drawn)
    }
    if (part.paints.length > 0 && /^(?:set|animate)/.test(name))
      throw new Error('What paints the drawing changes')
    return part
  }

  /** Adds the ids that addresses lead to, and notes the pictures among them. */
  #follow(addresses: readonly string[], drawn: (Part | string)[]): void {
    for (const address of addresses) {
      if (/^data:[^,]*css/i.test(address)) throw new Error('The drawing has another style sheet')
      const at = address.indexOf('#')
      if (holdsPicture(address)) this.pictures.push(address)
      else if (at >= 0) drawn.push(decodedId(address.slice(at + 1)))
    }
  }
}

const newPart = (own: number, length = 0): Part => ({
  content: [],
  ownPaints: [],
  paints: [],
  own,
  length,
  size: null,
})

const isPlain = ({ content, ownPaints, paints }: Part): boolean =>
  content.length + ownPaints.length + paints.length === 0

function requirePlainDeclarations(markup: string): void {
  if (STYLE_SHEET_WITHIN.test(markup)) throw new Error('The drawing has another style sheet')
  for (const [, declared = ''] of markup.matchAll(DECLARATION))
    for (const [value] of declared.matchAll(/"[^"]*"|'[^']*'/g))
      if (!VOCABULARY.test(value)) throw new Error('The drawing declares parts of itself')
}

/** The text of all its style sheets. */
function styleSheetIn(markup: string, budget: ReadingBudget): string {
  if (!/<(?:[^\s<>"'/=!?:]+:)?style[\s>]/i.test(markup)) return ''
  let sheet = ''
  let start: number | null = null
  for (const tag of tagsIn(markup, budget)) {
    if (start !== null) sheet += `${markup.slice(start, tag.start)}}`
    start = tag.kind === 'start' && /^style$/i.test(tag.name) ? tag.end : null
  }
  if (start !== null) sheet += markup.slice(start)
  const isVerbatim = sheet.includes('<![CDATA[')
  if (sheet.includes('<?') || (isVerbatim && /<!--|&#?\w+;/.test(sheet)))
    throw new Error('A style sheet is put together')
  return isVerbatim
    ? sheet.replace(/<!\[CDATA\[|\]\]>/g, '')
    : withoutEntities(sheet.replace(/<!--[\s\S]*?(?:-->|$)/g, ''), budget)
}

function decodedId(written: string): string {
  if (!written.includes('%')) return written
  try {
    return decodeURIComponent(written)
  } catch {
    return written
  }
}
