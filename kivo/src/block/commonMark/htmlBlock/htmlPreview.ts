import { CLASS_NAMES } from '../../../config/classNames'
import { VOID_HTML_TAGS } from '../../../config/htmlTags'
import type { Engine } from '../../../engine'
import { element } from '../../../inline/renderer/element'
import { hasLongWord } from '../../../inline/renderer/longAddress'
import { getImageSrc } from '../../../utils/image'
import { keepStyledClasses } from '../../../utils/sanitize'
import { Preview } from '../code/preview'
import { placeAt, sourceOffsetOf } from './clickedSource'
import { LongHtml } from './longHtml'

/** What does something by itself when it is clicked. */
const CONTROLS = 'summary, audio, video'

export class HtmlPreview extends Preview {
  static readonly blockName = 'html-preview'

  protected override readonly isBehindSource = true

  private readonly html = new LongHtml((elements) => {
    for (const image of elements.querySelectorAll('img, source')) resolveSources(image)
    for (const styled of elements.querySelectorAll('[class]'))
      keepStyledClasses(styled, this.kivo.options.customCss)
  })

  constructor(kivo: Engine, source: string) {
    super(kivo, 'pk-html-preview', source)
    this.domNode.addEventListener('contentvisibilityautostatechange', (event) => {
      const { target } = event
      const isNear = event instanceof ContentVisibilityAutoStateChangeEvent && !event.skipped
      // The browser also reports all parts that are hidden with the preview.
      if (isNear && target instanceof HTMLElement && target.checkVisibility()) this.html.fillNear([target])
    })
  }

  protected override render(): void {
    const html = this.html.read(this.source, this.kivo.options.disableHtml)
    if (isEmptyElement(html)) {
      this.domNode.replaceChildren(element('div', CLASS_NAMES.PK_EMPTY, ['<Empty HTML Block>']))
      return
    }
    if (isUnseen(html)) {
      this.domNode.replaceChildren(element('div', 'pk-html-tag', [this.source]))
      return
    }
    this.domNode.style.fontKerning = hasLongWord(this.source) ? 'none' : ''
    this.domNode.replaceChildren(html)
    this.showWindowSoon()
  }

  /** Makes sure that an element is there, however far from the window. */
  showElement(selector: string): void {
    this.html.fillFor(selector)
  }

  override rest(): void {
    super.rest()
    this.showWindowSoon()
  }

  override showWindow(): void {
    this.html.showWindow()
  }

  protected override sourceOffsetAt({ target, clientX, clientY }: MouseEvent): number {
    const place = target instanceof Element ? placeAt(target, clientX, clientY) : null
    if (!place || !this.domNode.contains(place.node)) return 0
    const isSource = place.node instanceof Text && place.node.data === this.source
    return isSource ? place.offset : sourceOffsetOf(place, this.domNode, this.source)
  }

  private showWindowSoon(): void {
    requestAnimationFrame(() => this.showWindow())
  }

  protected override click(event: MouseEvent): void {
    const { target, detail, ctrlKey, metaKey } = event
    const isSelection = document.getSelection()?.isCollapsed === false
    const followsLink = ctrlKey || metaKey
    if (this.kivo.isReadOnly || isSelection || followsLink) return
    const control = target instanceof Element ? target.closest(CONTROLS) : null
    const isByMouse = detail > 0
    if (!control) super.click(event)
    // The press has taken the focus out of the text, where the next words belong.
    else if (control.matches('summary') && isByMouse) this.kivo.editor.focus()
  }
}

/** What can be seen without a text. */
const SEEN = [
  ...VOID_HTML_TAGS,
  'svg',
  'video',
  'audio',
  'button',
  'select',
  'textarea',
  'progress',
  'meter',
  '[style]',
]

/** Whether nothing is to be seen of a text, such as a comment or "<Your name>". */
const isUnseen = (html: DocumentFragment): boolean =>
  !html.textContent?.trim() && !html.querySelector(SEEN.join())

/** Whether a text is one element with nothing between its tags. */
function isEmptyElement({ children, textContent }: DocumentFragment): boolean {
  const [only, ...others] = children
  if (!only || others.length > 0 || textContent?.trim()) return false
  const { localName } = only
  const showsItself = VOID_HTML_TAGS.has(localName) || localName === 'video' || localName === 'audio'
  return only.childElementCount === 0 && !showsItself
}

/** Pictures lie beside the document, not beside the page that shows it. */
function resolveSources(picture: Element): void {
  const src = picture.getAttribute('src')
  if (src !== null || picture.matches('img')) picture.setAttribute('src', getImageSrc(src ?? '').src)
  const candidates = picture.getAttribute('srcset')?.split(/,\s+/)
  if (!candidates) return
  const resolved = candidates.map((candidate) => {
    const [address = '', ...size] = candidate.trim().split(/\s+/)
    return [getImageSrc(address).src, ...size].join(' ')
  })
  picture.setAttribute('srcset', resolved.join(', '))
}
