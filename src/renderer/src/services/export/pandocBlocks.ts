/*
 * Walks through the DOM of an article and builds pandoc's tree from it. `#blocks` cuts a run of
 * nodes into lines of text and blocks; `#block` and `#container` turn a block into its element and
 * come back to `#blocks` for what is inside, while `#line` and `#text` read the text.
 * `Surroundings` go down as changed copies, but the blank state, the count of repeated notes and
 * `leftOut` belong to the whole reader. Nodes must therefore be read once and in the order of the
 * document.
 */
import type { MarkdownToHtml } from 'kivo'
import { apartFromBlanks, type Element as Item, type ListNumbers, NO_ATTRIBUTES } from '#common/pandocTree'
import { pandocTable } from './pandocTable'
import { attributesOf, image, itemsOfText, withFormat } from './pandocText'

/** What the elements around a text say of it. */
interface Surroundings {
  /** Elements around blocks that in pandoc's tree can stand around text only, the outermost first. */
  readonly formats: readonly Element[]
  /** A text beside blocks is a line and no paragraph, as in a tight list. */
  readonly isTight: boolean
  /** Line breaks and blanks are shown. */
  readonly keepsSpaces: boolean
  /**
   * Words become `Code` items instead of `Str`.
   */
  readonly isCode: boolean
  /**
   * Inside a footnote no mark becomes a note, so that one referring to itself comes to an end.
   */
  readonly isNote: boolean
  /**
   * Grows with blocks and with elements in a line alike, and goes on counting inside a footnote.
   */
  readonly depth: number
}

const BLOCKS =
  'address, article, aside, blockquote, center, dd, details, dialog, div, dl, dt, fieldset, figcaption, figure, ' +
  'footer, h1, h2, h3, h4, h5, h6, header, hr, li, main, menu, nav, ol, p, pre, section, summary, table, ul'
const CODE = 'code, kbd, samp, tt'
const UNREAD = '[hidden], .footnote-backref, .markdown-alert-title > svg'
/**
 * Checkboxes and rendered formulas are turned into items before this list is asked, although
 * `input` and `math` stand in it.
 */
const FOREIGN =
  'audio, canvas, embed, iframe, input, math, object, script, select, style, svg, template, textarea, video'
/**
 * A map and no plain object: a `type` of "constructor" finds nothing here and falls back to
 * decimal numbers.
 */
const NUMBERS = new Map<string, ListNumbers[1]['t']>([
  ['a', 'LowerAlpha'],
  ['A', 'UpperAlpha'],
  ['i', 'LowerRoman'],
  ['I', 'UpperRoman'],
])
/** Pandoc and its formats go through what is inside again and again. */
const DEEPEST = 100
/** So many characters of footnotes may stand in the tree once more: pandoc has no second mark for a note. */
const MOST_REPEATED = 1_000_000

/** What an article means, in pandoc's elements. The tags of what has no counterpart among these are in `leftOut`. */
export function pandocBlocks(
  { article, removed }: Awaited<ReturnType<MarkdownToHtml['readArticle']>>,
  softNewlineAsSpace: boolean,
): { blocks: readonly Item[]; leftOut: readonly string[] } {
  const reader = new ArticleReader(article, softNewlineAsSpace)
  const blocks = reader.read()
  // `leftOut` is filled while reading, so this has to come after `read()`.
  const foreign = [...removed.filter((element) => element.matches(FOREIGN)), ...reader.leftOut]
  return { blocks, leftOut: [...new Set(foreign.map(({ localName }) => `<${localName}>`))] }
}

class ArticleReader {
  readonly #article: Element
  readonly #foldsSpaces: boolean
  readonly leftOut: Element[] = []
  readonly #footnotes: Element | null
  readonly #notes: ReadonlyMap<string, Element>
  /** With their lengths. */
  readonly #usedNotes = new Map<Element, number>()
  /**
   * Characters of the notes that were used more than once, added up over the whole article.
   */
  #repeated = 0
  /** Blanks of HTML are not shown where a line begins, nor after another one. */
  #isAfterBlank = true

  constructor(article: Element, foldsSpaces: boolean) {
    this.#article = article
    this.#foldsSpaces = foldsSpaces
    this.#footnotes = article.querySelector(':scope > .footnotes:last-child')
    const notes = this.#footnotes?.querySelectorAll(':scope > ol > li') ?? []
    // The keys begin with "#" so that the `href` of a mark can be looked up as it stands.
    this.#notes = new Map(Array.from(notes, (note) => [`#${note.id}`, note]))
  }

  read(): readonly Item[] {
    // The list of footnotes is skipped, since each note is put where its mark stands. A note
    // without a mark does not get into the tree.
    const text = [...this.#article.childNodes].filter((node) => node !== this.#footnotes)
    const flags = { isTight: false, keepsSpaces: false, isCode: false, isNote: false }
    return this.#blocks(text, { ...flags, formats: [], depth: 0 })
  }

  #blocks(nodes: Iterable<Node>, surroundings: Surroundings): readonly Item[] {
    const blocks: Item[] = []
    let line: Node[] = []
    const endLine = () => {
      const c = this.#line(line, surroundings)
      if (c.length > 0) blocks.push({ t: surroundings.isTight ? 'Plain' : 'Para', c })
      line = []
    }
    for (const node of nodes) {
      // An inline element with a block somewhere in it counts as a block too, as a link around a
      // heading. A hidden block does not even end the line: the texts on both sides of it stay
      // together.
      if (!(node instanceof Element && (node.matches(BLOCKS) || node.querySelector(BLOCKS)))) line.push(node)
      else if (!node.matches(UNREAD)) {
        endLine()
        blocks.push(...this.#block(node, { ...surroundings, depth: surroundings.depth + 1 }))
      }
    }
    endLine()
    return blocks
  }

  #block(element: Element, outside: Surroundings): readonly Item[] {
    const { childNodes, localName } = element
    // Pandoc's inline elements cannot hold blocks, so the wrapper is put around each line inside
    // instead: a link around an `h2` becomes a header with a link in it.
    if (!element.matches(BLOCKS))
      return this.#blocks(childNodes, { ...outside, formats: [...outside.formats, element] })
    // A block starts anew here: a `p` in a tight list is a paragraph again, and kept spaces are
    // not inherited from outside.
    const surroundings = { ...outside, isTight: false, keepsSpaces: this.#showsSpaces(element) }
    const heading = /^h([1-6])$/.exec(localName)
    if (heading)
      return [
        {
          t: 'Header',
          c: [Number(heading[1]), attributesOf(element), this.#line(childNodes, surroundings)],
        },
      ]
    if (localName === 'hr') return [{ t: 'HorizontalRule' }]
    const blocks = this.#container(element, surroundings)
    const attributes = attributesOf(element)
    // `attributesOf` returns the shared constant when there is nothing to keep, so comparing
    // identity is enough. Other blocks get a `Div` to carry their id or direction.
    return attributes === NO_ATTRIBUTES ? blocks : [{ t: 'Div', c: [attributes, blocks] }]
  }

  #container(element: Element, surroundings: Surroundings): readonly Item[] {
    const { childNodes, localName } = element
    // Below the limit a list, table or quote gives only the blocks in it, so that its text is kept
    // without further nesting.
    if (surroundings.depth > DEEPEST) return this.#blocks(childNodes, surroundings)
    if (element instanceof HTMLTableElement) return this.#table(element, surroundings)
    if (element instanceof HTMLOListElement)
      return [{ t: 'OrderedList', c: [numbersOf(element), this.#items(element, surroundings)] }]
    if (localName === 'ul' || localName === 'menu')
      return [{ t: 'BulletList', c: this.#items(element, surroundings) }]
    // A `CodeBlock` holds bare text. Code with links or pictures is read as lines of `Code` items,
    // or these would be lost.
    if (localName === 'pre')
      return element.querySelector('a, img')
        ? this.#blocks(childNodes, { ...surroundings, keepsSpaces: true, isCode: true })
        : [codeBlock(element)]
    if (element.matches('.markdown-alert-title'))
      return [{ t: 'Para', c: [{ t: 'Strong', c: this.#line(childNodes, surroundings) }] }]
    const blocks = this.#blocks(childNodes, surroundings)
    return element.matches('blockquote, .markdown-alert') ? [{ t: 'BlockQuote', c: blocks }] : blocks
  }

  /** What stands beside the items of a list looks like one. */
  #items(list: Element, surroundings: Surroundings): readonly (readonly Item[])[] {
    const items: (readonly Item[])[] = []
    for (const node of list.childNodes) {
      const isItem = node instanceof HTMLLIElement
      const inside = { ...surroundings, isTight: true }
      const blocks = isItem
        ? withPlace(node, this.#blocks(node.childNodes, inside))
        : this.#blocks([node], inside)
      // An empty `li` still counts, which keeps the numbers of the items after it. Blanks between
      // the items give no blocks and are dropped.
      if (isItem || blocks.length > 0) items.push(blocks)
    }
    return items
  }

  #table(table: HTMLTableElement, surroundings: Surroundings): readonly Item[] {
    const caption = table.caption ? this.#blocks(table.caption.childNodes, surroundings) : []
    const read = (cell: Element) =>
      withPlace(cell, this.#blocks(cell.childNodes, { ...surroundings, isTight: true }))
    // `pandocTable` reads cells only once it has accepted the table. After a null they are thus
    // read for the first time below, and no footnote in them counts twice.
    const content = pandocTable(table, caption, read)
    if (content) return [{ t: 'Table', c: content }]
    return [...caption, ...Array.from(table.rows).flatMap(({ cells }) => Array.from(cells).flatMap(read))]
  }

  #line(nodes: Iterable<Node>, surroundings: Surroundings): readonly Item[] {
    this.#isAfterBlank = true
    const text = Array.from(nodes).flatMap((node) => this.#text(node, surroundings))
    // The innermost format is applied first: with `[a, b]` the text is wrapped by `b`, and the
    // result by `a`.
    const formatted = surroundings.formats.reduceRight<readonly Item[]>(
      (inner, element) => withFormat(element, inner),
      text,
    )
    return apartFromBlanks(formatted).inner
  }

  #text(node: Node, surroundings: Surroundings): readonly Item[] {
    if (node instanceof Text) return this.#words(node.data, surroundings)
    if (!(node instanceof Element) || node.matches(UNREAD)) return []
    const item = this.#single(node, surroundings)
    if (item) {
      // Reading a note runs through lines of its own and changes this flag, so it is set
      // afterwards. A blank is dropped after a line break but kept after a picture, a formula or a
      // note.
      this.#isAfterBlank = item.t === 'LineBreak'
      return [item]
    }
    if (node.matches(FOREIGN)) {
      this.leftOut.push(node)
      return []
    }
    const inside = {
      ...surroundings,
      keepsSpaces: surroundings.keepsSpaces || this.#showsSpaces(node),
      isCode: surroundings.isCode || node.matches(CODE),
      depth: surroundings.depth + 1,
    }
    const text = Array.from(node.childNodes).flatMap((child) => this.#text(child, inside))
    // Too deep inside, the format is given up and the text kept.
    return inside.depth > DEEPEST ? text : withFormat(node, text)
  }

  /** An element that is more than its text. */
  #single(element: Element, surroundings: Surroundings): Item | undefined {
    if (element instanceof HTMLBRElement) return { t: 'LineBreak' }
    if (element instanceof HTMLImageElement)
      return element.id ? { t: 'Span', c: [[element.id, [], []], [image(element)]] } : image(element)
    if (element.matches('input[type=checkbox]'))
      return { t: 'Str', c: element.hasAttribute('checked') ? '☒' : '☐' }
    if (element.matches('.katex')) {
      const kind = element.closest('.katex-display') ? 'DisplayMath' : 'InlineMath'
      return { t: 'Math', c: [{ t: kind }, element.ariaLabel ?? element.textContent] }
    }
    return element.matches('.footnote-ref') ? this.#note(element, surroundings) : undefined
  }

  #note(mark: Element, surroundings: Surroundings): Item | undefined {
    const note = this.#notes.get(mark.querySelector('a')?.getAttribute('href') ?? '')
    if (!note || surroundings.isNote) return undefined
    // The first use adds nothing, later ones the length of the note's HTML. With a note of 400,000
    // characters the second and third mark bring the sum to 800,000; the fourth would make it
    // 1,200,000 and is read as ordinary text.
    this.#repeated += this.#usedNotes.get(note) ?? 0
    if (this.#repeated > MOST_REPEATED) return undefined
    if (!this.#usedNotes.has(note)) this.#usedNotes.set(note, note.innerHTML.length)
    // A note does not take over the formats, code or kept spaces around its mark.
    const flags = { isTight: false, keepsSpaces: false, isCode: false, isNote: true }
    return {
      t: 'Note',
      c: this.#blocks(note.childNodes, { ...flags, formats: [], depth: surroundings.depth }),
    }
  }

  #words(data: string, { keepsSpaces, isCode }: Surroundings): readonly Item[] {
    const folded = keepsSpaces ? data : data.replace(/[ \t\n\f\r]+/g, ' ')
    // The flag reaches across elements: in ` a <b> b </b> c` the words become "a ", "b " and "c",
    // with one blank between each two.
    const text = this.#isAfterBlank && !keepsSpaces ? folded.replace(/^ /, '') : folded
    if (text) this.#isAfterBlank = /\s$/.test(text)
    return itemsOfText(text, isCode)
  }

  #showsSpaces(element: Element): boolean {
    return !this.#foldsSpaces && element.classList.contains('keeps-spaces')
  }
}

/** An item or a cell that links lead to: pandoc's have no names, so that it gets a place at its beginning. */
function withPlace({ id }: Element, blocks: readonly Item[]): readonly Item[] {
  if (!id) return blocks
  const place: Item = { t: 'Span', c: [[id, [], []], []] }
  const [first, ...more] = blocks
  // A list, a table or an empty cell has no line to put the place in, so it gets a `Plain` of its
  // own in front.
  if (first?.t !== 'Plain' && first?.t !== 'Para') return [{ t: 'Plain', c: [place] }, ...blocks]
  return [{ t: first.t, c: [place, ...first.c] }, ...more]
}

function codeBlock(element: Element): Item {
  const code = element.querySelector(':scope > code')
  const language = /(?:^| )language-(\S+)/.exec(code?.className ?? '')?.[1]
  // Only the one line feed that ends the last line goes; empty lines before it belong to the code.
  const text = (code ?? element).textContent.replace(/\n$/, '')
  return { t: 'CodeBlock', c: [['', language ? [language] : [], []], text] }
}

function numbersOf({ start, type, className }: HTMLOListElement): ListNumbers {
  // A class ending in `-parens` gives (1), one ending in `-paren` gives 1), and others give "1.".
  // A negative start becomes 0.
  const brackets = /-(parens?)$/.exec(className)?.[1]
  const delimiter = brackets === 'parens' ? 'TwoParens' : brackets ? 'OneParen' : 'Period'
  return [Math.max(start, 0), { t: NUMBERS.get(type) ?? 'Decimal' }, { t: delimiter }]
}
