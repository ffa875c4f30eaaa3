import { PREVIEW_SANITIZE_CONFIG } from '../../../config/sanitizeConfig'
import { inWindow, NEAR } from '../../../page/groupBundles'
import { keepLaidOut } from '../../../page/keepLaidOut'
import { type BeforeChildren, sanitizedElements, setAside } from '../../../utils/sanitize'
import { divide, estimatedHeight } from './divideHtml'
import { farRows, widestTexts } from './farRows'

/** What a part is to hold. */
interface Content {
  holds(selector: string): boolean
  take(): DocumentFragment
}

/**
 * The HTML of a block as elements. Tens of thousands of them take the sanitiser seconds, and the browser too, each time that
 * it lays them out. So the children of a long element stand in parts, and all parts but the first stay empty until the
 * window comes near.
 */
export class LongHtml {
  private readonly waiting = new Map<HTMLElement, Content>()
  /** Those that hold rows of a table and have been filled. */
  private readonly rows = new Set<HTMLElement>()
  private canWait = true

  /** `prepare` gets safe elements before they are shown. */
  constructor(private readonly prepare: (elements: DocumentFragment) => void) {}

  read(html: string, disableHtml: boolean): DocumentFragment {
    this.waiting.clear()
    this.rows.clear()
    // A pattern may be painted with gradients from anywhere in the text.
    this.canWait = !/<pattern/i.test(html)
    return this.readInParts((beforeChildren) =>
      sanitizedElements(html, PREVIEW_SANITIZE_CONFIG, disableHtml, beforeChildren),
    )
  }

  fill(part: HTMLElement): void {
    const content = this.waiting.get(part)
    if (!content) return
    this.waiting.delete(part)
    part.append(content.take())
    part.style.height = ''
    markPart(part)
    if (part.parentElement?.localName === 'tbody') this.rows.add(part)
  }

  /** Fills the part that is to hold an element. */
  fillFor(selector: string): void {
    for (const [part, content] of this.waiting) if (content.holds(selector)) this.fill(part)
  }

  /** Of what has just been shown, or after a jump, the browser reports late which parts are near, or never. */
  showWindow(): void {
    const laidOut = [...this.waiting.keys()].filter((part) =>
      part.parentElement?.checkVisibility({ contentVisibilityAuto: true }),
    )
    const near = inWindow(laidOut, NEAR)
    near.forEach(keepLaidOut)
    this.fillNear(near)
  }

  /** Fills parts that the window has come near to. */
  fillNear(parts: readonly HTMLElement[]): void {
    const [first] = parts
    if (first && this.rows.size > 0) this.emptyFarRows(first)
    for (const part of parts) this.fill(part)
  }

  /** The browser skips no rows, and each change to a table costs more with every one that it lays out. */
  private emptyFarRows(near: HTMLElement): void {
    for (const { part, height } of farRows(this.rows, near)) {
      const content = document.createDocumentFragment()
      content.append(...part.childNodes)
      this.rows.delete(part)
      // Of an element that it knows, the browser would not report that it is still near.
      const empty = document.createElement('div')
      empty.className = part.className
      part.replaceWith(empty)
      this.wait(empty, height, {
        holds: (selector) => content.querySelector(selector) !== null,
        take: () => content,
      })
    }
  }

  private readInParts(read: (beforeChildren: BeforeChildren) => DocumentFragment): DocumentFragment {
    const parts: HTMLElement[] = []
    const widest = new Map<HTMLElement, HTMLElement>()
    const elements = read((element, holder) => {
      const [first, ...others] = divide(element, holder)
      if (!first) return
      parts.push(first, ...others)
      if (!this.canWait) return
      if (element.localName === 'tbody')
        widest.set(first, widestTexts(others.flatMap(({ children }) => [...children])))
      for (const part of others) this.setAside(part, holder)
    })
    // The sanitiser takes our own names away.
    parts.forEach(markPart)
    for (const [first, row] of widest) first.parentElement?.append(row)
    this.prepare(elements)
    return elements
  }

  private setAside(part: HTMLElement, holder: Element): void {
    const height = estimatedHeight(part)
    const { holds, sanitize } = setAside(part, holder, PREVIEW_SANITIZE_CONFIG)
    this.wait(part, height, { holds, take: () => this.readInParts(sanitize) })
  }

  private wait(part: HTMLElement, height: number, content: Content): void {
    this.waiting.set(part, content)
    // Near the window it would have no height until it is filled, and all that follows would come near as well.
    part.style.height = `${height}px`
    part.style.containIntrinsicHeight = `auto ${height}px`
  }
}

/** Where two parts meet, the lower margin counts, unless there is text in between. */
function markPart(part: HTMLElement): void {
  const last = [...part.childNodes].findLast((node) => node.textContent?.trim())
  part.className = last instanceof Text ? 'pk-html-part pk-ends-in-text' : 'pk-html-part'
}
