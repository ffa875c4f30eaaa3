import { CLASS_NAMES } from '../../../config/classNames'
import { VOID_HTML_TAGS } from '../../../config/htmlTags'
import { PREVIEW_SANITIZE_CONFIG } from '../../../config/sanitizeConfig'
import type { Engine } from '../../../engine'
import { element } from '../../../inline/renderer/element'
import { getImageSrc } from '../../../utils/image'
import { sanitizedElements } from '../../../utils/sanitize'
import { Preview } from '../code/preview'
import { divideLongParts } from './longHtml'

/** What does something by itself when it is clicked. */
const CONTROLS = 'summary, audio, video'

export class HtmlPreview extends Preview {
  static readonly blockName = 'html-preview'

  protected override readonly isBehindSource = true

  constructor(kivo: Engine, source: string) {
    super(kivo, 'pk-html-preview', source)
  }

  protected override render(): void {
    const html = sanitizedElements(this.source, PREVIEW_SANITIZE_CONFIG, this.kivo.options.disableHtml)
    for (const image of html.querySelectorAll('img, source')) resolveSources(image)
    if (isEmptyElement(html)) {
      this.domNode.replaceChildren(element('div', CLASS_NAMES.PK_EMPTY, ['<Empty HTML Block>']))
      return
    }
    divideLongParts(html)
    this.domNode.replaceChildren(html)
  }

  protected override click(event: MouseEvent): void {
    const isControl = event.target instanceof Element && event.target.closest(CONTROLS)
    const isSelection = document.getSelection()?.isCollapsed === false
    const followsLink = event.ctrlKey || event.metaKey
    if (!isControl && !isSelection && !followsLink) super.click(event)
  }
}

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
