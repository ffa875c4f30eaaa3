import { countBefore } from '@quirelle/primitives'
import { offsetIn, type ParagraphText, paragraphsNear, rangeOf, readParagraph } from './paragraphs'
import { isTextField, type OpenField, textElementIn } from './textFields'
import { wordsIn } from './textWords'

/** Pages can style it, for example to hide it: `::highlight(misspelling)`. */
const HIGHLIGHT = 'misspelling'
const PAUSE = 250
const MARGIN = 150
/** More changes than this at once are a new document, not typing. */
const MANY_CHANGES = 40
const LETTER = /^\p{L}$/u
const MOVING_KEYS = /^(Arrow|Home|End|Page)/

/**
 * Underlines misspelt words in the editable elements and text fields of the page that have `spellcheck` on. Nothing in the
 * document changes for it. What has just been typed is looked up among the words that are known already; unknown words,
 * and text that has come near the window, wait until the page has nothing else to do.
 */
export class Misspellings {
  readonly #highlight = new Highlight()
  readonly #styles = new CSSStyleSheet()
  readonly #marks = new Map<Element, readonly StaticRange[]>()
  /** True for a misspelt word. */
  #verdicts = new Map<string, boolean>()
  readonly #unknown = new Set<string>()
  readonly #hosts = new Set<HTMLElement>()
  readonly #observer = new MutationObserver((changes) => this.#follow(changes))
  readonly #abort = new AbortController()
  #timer = 0
  #isTyping = false
  /** The last input was a letter: it has ended no word. */
  #isInWord = false
  #found: Range | null = null

  /** `findMisspelled` returns those of the words that are misspelt. */
  constructor(
    private readonly findMisspelled: (words: readonly string[]) => Promise<readonly string[]>,
    private readonly openField: OpenField,
  ) {
    this.#styles.replaceSync(`::highlight(${HIGHLIGHT}) { text-decoration-line: spelling-error; }`)
    CSS.highlights.set(HIGHLIGHT, this.#highlight)
    this.#listen()
    this.#watch(document.activeElement)
  }

  stop(): void {
    this.#abort.abort()
    this.#observer.disconnect()
    clearTimeout(this.#timer)
    CSS.highlights.delete(HIGHLIGHT)
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => sheet !== this.#styles)
  }

  /** The dictionary or the user's words have changed. */
  forget(): void {
    this.#verdicts = new Map()
    this.#checkSoon()
  }

  /** The misspelt word at a point; it is the one that `replace` replaces. */
  wordAt(x: number, y: number): string | null {
    this.#check()
    const point = this.#textAt(x, y)
    const ranges = [...this.#marks.values()].flat().map(liveRange)
    this.#found =
      (point && ranges.find((range) => range.isPointInRange(point.startContainer, point.startOffset))) ?? null
    return this.#found?.toString() ?? null
  }

  replace(replacement: string): void {
    const range = this.#found
    if (!range || range.toString() === replacement) return
    getSelection()?.setBaseAndExtent(
      range.startContainer,
      range.startOffset,
      range.endContainer,
      range.endOffset,
    )
    const isOurs = document.activeElement?.dispatchEvent(
      new InputEvent('beforeinput', {
        inputType: 'insertReplacementText',
        data: replacement,
        bubbles: true,
        cancelable: true,
        composed: true,
      }),
    )
    // The one way to change text that the browser's own undo knows and that raises real input events.
    if (isOurs) document.execCommand('insertText', false, replacement)
  }

  #textAt(x: number, y: number): StaticRange | null {
    const caret = document.caretPositionFromPoint(x, y)
    if (!caret) return null
    const { offsetNode: node, offset } = caret
    // In a form field the browser counts the characters of its value.
    const text = [...this.#hosts].find((host) => treeOf(host)?.host === node)
    if (text) return rangeOf(readParagraph(text), offset, offset + 1)
    return new StaticRange({
      startContainer: node,
      startOffset: offset,
      endContainer: node,
      endOffset: offset,
    })
  }

  #listen(): void {
    const options = { capture: true, passive: true, signal: this.#abort.signal }
    window.addEventListener('focusin', ({ target }) => this.#watch(target), options)
    window.addEventListener('beforeinput', (event) => this.#type(event), options)
    window.addEventListener('pointerdown', () => this.#endTyping(), options)
    window.addEventListener('keydown', ({ key }) => MOVING_KEYS.test(key) && this.#endTyping(), options)
    window.addEventListener('scroll', () => this.#checkSoon(), options)
    window.addEventListener('resize', () => this.#checkSoon(), options)
  }

  async #watch(target: EventTarget | null): Promise<void> {
    const host = isTextField(target)
      ? textElementIn(await this.openField(target).catch(() => null))
      : editableAround(target)
    if (!host || this.#hosts.has(host) || this.#abort.signal.aborted) return
    this.#hosts.add(host)
    this.#observer.observe(host, {
      childList: true,
      characterData: true,
      subtree: true,
      attributes: true,
      attributeFilter: ['spellcheck', 'contenteditable'],
    })
    this.#checkSoon()
  }

  /** Runs before the next frame is painted, so that underlines stay while their paragraph is drawn anew. */
  #follow(changes: readonly MutationRecord[]): void {
    this.#checkSoon()
    if (changes.length > MANY_CHANGES) return
    const changed = new Set<Element>()
    for (const change of changes) {
      const paragraph = this.#markedAround(change.target)
      if (!paragraph || changed.has(paragraph)) continue
      // A letter that is typed beside them leaves all underlines where they are.
      const marks = this.#marks.get(paragraph) ?? []
      if (!this.#isInWord || marks.some((mark) => concerns(change, mark))) changed.add(paragraph)
    }
    for (const paragraph of changed) this.#mark(paragraph)
  }

  /** The paragraph that holds a node, if it has been checked. */
  #markedAround(node: Node): Element | null {
    let element = node instanceof Element ? node : node.parentElement
    while (element && !this.#marks.has(element)) element = element.parentElement
    return element?.isConnected ? element : null
  }

  #type({ data }: InputEvent): void {
    this.#isTyping = true
    this.#isInWord = LETTER.test(data ?? '')
  }

  /** The word at the caret has been left. */
  #endTyping(): void {
    if (!this.#isTyping) return
    this.#isTyping = false
    this.#isInWord = false
    this.#checkSoon()
  }

  #checkSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = window.setTimeout(() => requestIdleCallback(() => this.#check(), { timeout: 1000 }), PAUSE)
  }

  #check(): void {
    if (this.#abort.signal.aborted) return
    const near = new Set<Element>()
    for (const host of this.#hosts) {
      if (!host.isConnected) this.#hosts.delete(host)
      else if (isChecked(host)) for (const paragraph of paragraphsNear(host, MARGIN)) near.add(paragraph)
    }
    for (const paragraph of this.#marks.keys()) if (!near.has(paragraph)) this.#unmark(paragraph)
    for (const paragraph of near) this.#mark(paragraph)
    if (near.size > 0 && !document.adoptedStyleSheets.includes(this.#styles)) {
      document.adoptedStyleSheets = [...document.adoptedStyleSheets, this.#styles]
    }
  }

  /** Underlines what is known to be misspelt in a paragraph; the other words are looked up. */
  #mark(paragraph: Element): void {
    const read = readParagraph(paragraph, MARGIN)
    const caret = this.#isTyping ? caretIn(paragraph, read) : -1
    const ranges: StaticRange[] = []
    for (const { text, compound, start, end } of wordsIn(read.text)) {
      const isBeingTyped = start <= caret && caret <= end
      if (isBeingTyped) continue
      const isMisspelled = this.#isMisspelled(text) && this.#isMisspelled(compound)
      const range = isMisspelled ? rangeOf(read, start, end) : null
      if (range) ranges.push(range)
    }
    // Each range that is drawn anew costs a key press some time, and each live one more than a static one.
    const shown = this.#marks.get(paragraph) ?? []
    const old = new Set(shown)
    const inText = byText(shown)
    const kept = new Set(ranges.map((range) => sameOf(range, inText.get(range.startContainer)) ?? range))
    for (const range of old) if (!kept.has(range)) this.#highlight.delete(range)
    for (const range of kept) if (!old.has(range)) this.#highlight.add(range)
    this.#marks.set(paragraph, [...kept])
  }

  #unmark(paragraph: Element): void {
    for (const range of this.#marks.get(paragraph) ?? []) this.#highlight.delete(range)
    this.#marks.delete(paragraph)
  }

  /** False also for a word that is not known yet: it is looked up. */
  #isMisspelled(word: string): boolean {
    const isMisspelled = this.#verdicts.get(word)
    if (isMisspelled === undefined) this.#lookUp(word)
    return isMisspelled ?? false
  }

  #lookUp(word: string): void {
    this.#unknown.add(word)
    if (this.#unknown.size === 1) requestIdleCallback(() => this.#lookUpUnknown(), { timeout: 500 })
  }

  async #lookUpUnknown(): Promise<void> {
    const words = [...this.#unknown]
    this.#unknown.clear()
    const verdicts = this.#verdicts
    const reply = await this.findMisspelled(words).catch(() => null)
    if (!reply) return
    const misspelled = new Set(reply)
    for (const word of words) verdicts.set(word, misspelled.has(word))
    if (misspelled.size > 0) for (const paragraph of [...this.#marks.keys()]) this.#mark(paragraph)
  }
}

function concerns(
  { target, removedNodes }: MutationRecord,
  { startContainer, endContainer }: StaticRange,
): boolean {
  const holdsEnd = (node: Node): boolean => node.contains(startContainer) || node.contains(endContainer)
  return target instanceof Element ? [...removedNodes].some(holdsEnd) : holdsEnd(target)
}

function byText(ranges: readonly StaticRange[]): ReadonlyMap<Node, readonly StaticRange[]> {
  const found = new Map<Node, StaticRange[]>()
  for (const range of ranges) {
    const others = found.get(range.startContainer)
    if (others) others.push(range)
    else found.set(range.startContainer, [range])
  }
  return found
}

/** The one that covers the same, of ranges that begin in the same text and in their order: there can be thousands. */
function sameOf(
  { startOffset, endContainer, endOffset }: StaticRange,
  others: readonly StaticRange[] = [],
): StaticRange | undefined {
  const other = others[countBefore(others, (range) => range.startOffset < startOffset)]
  const isSame =
    other?.startOffset === startOffset && other.endContainer === endContainer && other.endOffset === endOffset
  return isSame ? other : undefined
}

function liveRange({ startContainer, startOffset, endContainer, endOffset }: StaticRange): Range {
  const range = new Range()
  range.setStart(startContainer, startOffset)
  range.setEnd(endContainer, endOffset)
  return range
}

function caretIn(element: Element, text: ParagraphText): number {
  const tree = treeOf(element)
  const [selected] = getSelection()?.getComposedRanges({ shadowRoots: tree ? [tree] : [] }) ?? []
  return selected ? offsetIn(text, selected.endContainer, selected.endOffset) : -1
}

/** The tree of a form field that an element is in. */
function treeOf(element: Element): ShadowRoot | null {
  const root = element.getRootNode()
  return root instanceof ShadowRoot ? root : null
}

/** Text that has been locked since cannot be corrected, and is not underlined. */
function isChecked(host: HTMLElement): boolean {
  return isSpellingWanted(host) && host.contentEditable !== 'false'
}

/** What the attribute says. The property `spellcheck` tells about the browser's own spelling, which is off by default. */
function isSpellingWanted(element: Element): boolean {
  const field = treeOf(element)?.host
  const deciding = element.closest('[spellcheck]')
  return !deciding && field ? isSpellingWanted(field) : deciding?.getAttribute('spellcheck') !== 'false'
}

function editableAround(target: EventTarget | null): HTMLElement | null {
  if (!(target instanceof HTMLElement) || !target.isContentEditable) return null
  let host = target
  while (host.parentElement?.isContentEditable) host = host.parentElement
  return host
}
