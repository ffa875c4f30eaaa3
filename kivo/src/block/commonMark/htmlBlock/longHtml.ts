import { PREVIEW_SANITIZE_CONFIG } from '../../../config/sanitizeConfig'
import { inWindow, NEAR } from '../../../page/groupBundles'
import { keepLaidOut } from '../../../page/keepLaidOut'
import { type BeforeChildren, type SetAside, sanitizedElements, setAside } from '../../../utils/sanitize'
import { divide, estimatedHeight } from './divideHtml'

/**
 * The HTML of a block as elements. Tens of thousands of them take the sanitiser seconds, and the browser too, each time that
 * it lays them out. So the children of a long element stand in parts, and all parts but the first stay empty until the
 * window comes near.
 */
export class LongHtml {
  private readonly waiting = new Map<HTMLElement, SetAside>()
  private canWait = true

  /** `prepare` gets safe elements before they are shown. */
  constructor(private readonly prepare: (elements: DocumentFragment) => void) {}

  read(html: string, disableHtml: boolean): DocumentFragment {
    this.waiting.clear()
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
    part.append(this.readInParts((beforeChildren) => content.sanitize(beforeChildren)))
    part.style.height = ''
    markPart(part)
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
    for (const part of inWindow(laidOut, NEAR)) {
      keepLaidOut(part)
      this.fill(part)
    }
  }

  private readInParts(read: (beforeChildren: BeforeChildren) => DocumentFragment): DocumentFragment {
    const parts: HTMLElement[] = []
    const elements = read((element, holder) => {
      const [first, ...others] = divide(element, holder)
      if (first) parts.push(first, ...others)
      if (this.canWait) for (const part of others) this.setAside(part, holder)
    })
    // The sanitiser takes our own names away.
    parts.forEach(markPart)
    this.prepare(elements)
    return elements
  }

  private setAside(part: HTMLElement, holder: Element): void {
    const height = `${estimatedHeight(part)}px`
    this.waiting.set(part, setAside(part, holder, PREVIEW_SANITIZE_CONFIG))
    // Near the window it would have no height until it is filled, and all that follow would come near as well.
    part.style.height = height
    part.style.containIntrinsicHeight = `auto ${height}`
  }
}

/** Where two parts meet, the lower margin counts, unless there is text in between. */
function markPart(part: HTMLElement): void {
  const last = [...part.childNodes].findLast((node) => node.textContent?.trim())
  part.className = last instanceof Text ? 'pk-html-part pk-ends-in-text' : 'pk-html-part'
}
