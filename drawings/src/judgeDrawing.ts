import { addressesIn, requireCheapStyle, rulesWithAddresses } from './drawingStyles'
import { tagsIn } from './drawingTags'
import { countOf, holdsPicture, withoutBackslashes, withoutEntities } from './drawingText'
import type { ReadingBudget } from './readingBudget'

/** Painting more shapes than this takes the browser many seconds. */
const MOST_SHAPES = 1_000_000
/**
 * The browser compares each rule of the style sheets with each element. For a function in a selector, such as ":has(…)", it may
 * look at many other elements each time.
 */
const MOST_COMPARISONS = 100_000_000
const COMPARISONS_OF_FUNCTION = 30
/** Nobody draws with so many groups in one another. Each level takes a call within a call, and the stack bears only so many. */
const MOST_LEVELS = 1000
/** Each step of a filter goes over the whole picture. People's filters have up to some forty. */
const MOST_STEPS = 60
/** What a step takes from others is made anew for it, so the work can double with each that takes more than one. */
const JOINING_STEP = /^fe(?:Blend|Composite|DisplacementMap|MergeNode)$/
const MOST_JOINING_STEPS = 20

const ATTRIBUTE = /([^\s=:]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g
/**
 * Something like `<!ENTITY name "value">`, which puts the value wherever the drawing says "&name;". It could stand for any number
 * of shapes, so only addresses of vocabularies and numbers are allowed.
 */
const DECLARATION = /<!(?:ENTITY|ATTLIST)((?:[^"'>]+|"[^"]*"|'[^']*')*)/gi
const VOCABULARY = /^["'](?:https?:\/\/[\w./:~-]*|http:\/\/www\.w3\.org\/[\w./-]*#|[\d.]*)["']$/
/** Something like `<?xml-stylesheet href="data:…"?>`. Only the style sheets in `<style>` elements are read here. */
const STYLE_SHEET_WITHIN = /<\?xml-stylesheet[^<>]*["']\s*(?:data:|#|&)/i
/** What these attributes name is applied to a group as a whole. Its elements get it for themselves only if they say "inherit". */
const OWN_PAINTS = ['mask', 'clip-path', 'filter']
/** What can hold declarations of a style, or a value that one gets later. */
const STYLES = /^(?:style|filter|from|to|values)$/
/** The elements that make up gradients and filters. They are no shapes, so no style paints them. */
const NOT_PAINTED = /^(?:fe[A-Z]|stop$)/

/** An element with all that is in it. */
interface Part {
  /** The parts in it, and the ids of those that it shows from elsewhere, as `<use href="#id">` does. */
  readonly content: (Part | string)[]
  /** The ids of the masks and filters that are applied to it as a whole. */
  readonly ownPaints: string[]
  /** What may be drawn anew for each shape in it, such as a pattern that fills it: ids, and what style sheets name. */
  readonly paints: (Part | string)[]
  /** How many shapes it stands for: itself, and each simple one in it, such as a `<path>`, which gets no part of its own. */
  own: number
  /**
   * How long the attributes of these shapes are. This limits the number of corners that their lines have: each takes two
   * characters at least.
   */
  length: number
  size: Size | null
}

/** What the browser has to do for a part. */
interface Size {
  /** How many shapes it paints, with each one counted as often as it is painted. */
  readonly shapes: number
  /** How many of these are there without masks, patterns and the like. */
  readonly elements: number
  /** How many corners their lines have at most. */
  readonly corners: number
}

const NOTHING: Size = { shapes: 0, elements: 0, corners: 0 }
const BEING_MEASURED: Size = { ...NOTHING }

/** Whether a filter whose steps have these names would stop the window. */
export const isEndlessFilter = (steps: readonly string[]): boolean =>
  steps.length > MOST_STEPS || steps.filter((name) => JOINING_STEP.test(name)).length > MOST_JOINING_STEPS

/**
 * Throws for an SVG picture that would stop the window. A few lines can do that: a shape is painted anew wherever it is used, so
 * ten groups, each of which uses the next one ten times, are ten thousand million shapes. Returns the addresses of the
 * pictures that are embedded in the drawing, which are still to be judged.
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
  /** Whether elements may inherit the masks and filters of their groups. */
  readonly #isInherited: boolean
  /** Whether something may be drawn at each corner of a line, such as a dot. */
  readonly #hasMarkers: boolean
  readonly #parts = new Map<string, Part>()
  /** What the rules of the style sheets name, such as patterns, by the ids, classes and names that the rules are for. */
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

  /** Returns the whole drawing as one part. */
  readTags(markup: string): Part {
    const root = newPart(1)
    const open = [root]
    let steps: string[] = []
    for (const { kind, name, attributes } of tagsIn(markup, this.#budget)) {
      if (name === 'filter') {
        if (kind !== 'end' && steps.length > 0) throw new Error('A filter has another one among its steps')
        steps = []
      } else if (kind !== 'end' && name.startsWith('fe')) {
        steps.push(name)
        if (isEndlessFilter(steps)) throw new Error('A filter has too many steps')
      }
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
   * The browser does not paint a part within itself, so it counts as nothing there. But where a style sheet seems to ask for
   * that, the drawing is refused: such a rule may be for other elements than it seems, and these do get painted.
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
    // The browser computes a gradient, and paints none of the elements in it.
    if (/gradient$/i.test(name)) part.size = NOTHING
    const words = ['*', name]
    for (const [, attribute = '', doubleQuoted, quoted = ''] of attributes.matchAll(ATTRIBUTE)) {
      this.#budget.spend(1)
      const value = withoutEntities(doubleQuoted ?? quoted, this.#budget).trim()
      if (STYLES.test(attribute)) requireCheapStyle(value, this.#budget)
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

/** The text of all `<style>` elements of a drawing. */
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
