import type { Engine } from '../engine'
import type { PageEvents, PageListener } from '../event/engineEvents'
import { getLinkInfo } from '../inline/linkInfo'
import { READING_LINK_SELECTOR, readingHref } from '../inline/readingLinks'

/** Milliseconds in which a click can still become a double click, which selects a word. */
const DOUBLE_CLICK = 300

/** Nothing that a reader does may change the document. */
const CHANGES = ['beforeinput', 'paste', 'cut', 'drop', 'dragenter', 'dragover'] as const

/** What a document does that is read, not edited: links are followed, images shown, everything selected and copied. */
export class ReadingMode {
  private waiting = 0

  constructor(private readonly kivo: Engine) {
    for (const change of CHANGES) this.on(change, stop)
    this.on('click', (event: MouseEvent) => this.activate(event))
    this.on('dblclick', () => this.cancel())
    this.on('keydown', (event: KeyboardEvent) => this.press(event))
    this.on('contextmenu', (event: MouseEvent) => this.openMenu(event))
  }

  /** Forgets a link that was about to be followed. */
  cancel(): void {
    clearTimeout(this.waiting)
  }

  /** Before any other listener of the editor, which might act on what a reader may not do. */
  private on<Name extends keyof PageEvents>(name: Name, listener: PageListener<Name>): void {
    const whileReading = (event: PageEvents[Name]): void => {
      if (this.kivo.isReadOnly) listener(event)
    }
    this.kivo.eventCenter.attachDOMEvent(this.kivo.domNode, name, whileReading, true)
  }

  private press(event: KeyboardEvent): void {
    if (event.key === 'Enter') this.activate(event)
    if (event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey)) return
    stop(event)
    this.kivo.editor.selection.selectAll()
  }

  private activate(event: MouseEvent | KeyboardEvent): void {
    const { target } = event
    if (!(target instanceof Element) || target.closest('.pk-diagram-preview')) return
    const link = target.closest<HTMLElement>(READING_LINK_SELECTOR)
    if (!link) {
      const image = event instanceof MouseEvent ? getReadingImage(target) : null
      if (image) this.kivo.eventCenter.emit('preview-image', { data: image.src })
      return
    }
    stop(event)
    this.cancel()
    if (event instanceof KeyboardEvent) this.follow(link, event)
    else if (event.detail <= 1 && document.getSelection()?.isCollapsed !== false)
      this.waiting = window.setTimeout(() => this.follow(link, event), DOUBLE_CLICK)
  }

  private follow(link: HTMLElement, event: MouseEvent | KeyboardEvent): void {
    const { kivo } = this
    if (!kivo.isReadOnly || !kivo.domNode.isConnected || !kivo.domNode.contains(link)) return
    const data = getLinkInfo(link) ?? { href: link.getAttribute('href') }
    kivo.eventCenter.emit('format-click', { event, formatType: 'link', data })
  }

  private openMenu(event: MouseEvent): void {
    event.preventDefault()
    const target = event.target instanceof Element ? event.target : null
    const link = target?.closest<HTMLElement>(READING_LINK_SELECTOR)
    const image = target && getReadingImage(target)
    this.kivo.eventCenter.emit('reading-context-menu', {
      event,
      href: (link && readingHref(link)) || null,
      ...(image && { image: image.src }),
    })
  }
}

function stop(event: Event): void {
  event.preventDefault()
  if (event instanceof DragEvent && event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  event.stopImmediatePropagation()
}

/** The picture under the pointer, unless it is one of the editor's own buttons. */
function getReadingImage(target: Element): HTMLImageElement | null {
  const image = target.closest('img')
  return image?.closest('button, [role="button"], .pk-icon') ? null : image
}
