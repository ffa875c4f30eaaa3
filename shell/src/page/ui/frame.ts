import { keepClicksTogether } from '../withholding'
import { canFocus } from './dom'
import { followFrame, giveKeyboardBack, type KeyboardHolder, takeKeyboard } from './keyboard'
import { baseStyles } from './theme'

const HOST_STYLES = `
  :host { all: initial !important; display: contents !important; }
  @media print { :host { display: none !important; } }
  dialog {
    position: fixed; inset: 0 0 auto 0; margin: 0; padding: 0; border: 0;
    width: 100%; max-width: none; height: 100%; max-height: none; overflow: hidden; background: none;
  }
  dialog::backdrop { background: none; }
  iframe { display: block; width: 100%; height: 100%; border: 0; }
`

const darkMode = window.matchMedia('(prefers-color-scheme: dark)')

/** The colour scheme that the page declares, else the preferred one. */
function pageMode(): string {
  const declared = document.documentElement.dataset.colorScheme
  if (declared === 'dark' || declared === 'light') return declared
  return darkMode.matches ? 'dark' : 'light'
}

/**
 * A small document of the shell's own, laid over everything that the page shows. It lives in a closed shadow tree, with
 * its own focus, selection, events and styles, so the page can neither look into it nor act on it, and notices nothing.
 */
export class Frame implements KeyboardHolder {
  readonly host = document.createElement('div')
  readonly document: Document
  readonly window: Window
  readonly #root = this.host.attachShadow({ mode: 'closed' })
  readonly #layer = document.createElement('dialog')
  readonly #frame = document.createElement('iframe')
  readonly #abort = new AbortController()
  #focused: HTMLElement | null = null
  #isHolding = false

  /** `onLost` is called when the page removes the frame, with all that it shows. */
  constructor(name: string, styles: string, onLost: () => void) {
    const sheet = new CSSStyleSheet()
    sheet.replaceSync(HOST_STYLES)
    this.#root.adoptedStyleSheets = [sheet]
    this.#layer.popover = 'manual'
    // The frame's own document sets the role: a menu bar is no dialog.
    this.#layer.role = 'group'
    this.#frame.title = name
    this.#layer.append(this.#frame)
    this.#root.append(this.#layer)
    document.documentElement.append(this.host)
    this.#showLayer()

    const { contentWindow, contentDocument } = this.#frame
    if (!contentWindow || !contentDocument) throw new Error('The page is closing')
    this.window = contentWindow
    this.document = contentDocument
    this.#applyStyles(styles)
    this.#refuseBrowserActions()
    followFrame(contentWindow)
    keepClicksTogether(contentWindow)
    this.document.addEventListener('focusin', () => {
      const { activeElement } = this.document
      this.#focused = canFocus(activeElement) ? activeElement : null
    })
    this.#watchPage(onLost)
  }

  /** The height that the frame takes from the top of the window; all of it for null. */
  set height(height: number | null) {
    this.#layer.style.height = height === null ? '100%' : `${height}px`
  }

  /** Takes the keyboard from the page until `release` or `close`. */
  hold(): void {
    this.#isHolding = true
    if (this.#isBlocked()) this.#raise()
    takeKeyboard(this)
  }

  release(): void {
    this.#isHolding = false
    giveKeyboardBack(this)
    if (this.#layer.matches(':modal')) this.#raise()
  }

  /** A document forgets its focused element when another one gets the keyboard. */
  focus(): void {
    if (this.#focused?.isConnected) this.#focused.focus({ preventScroll: true })
    else this.window.focus()
  }

  /** Runs when the user has switched to another window. */
  onWindowLeft(run: () => void): void {
    this.window.addEventListener('blur', () => {
      if (!document.hasFocus()) run()
    })
  }

  close(): void {
    if (this.#abort.signal.aborted) return
    this.#abort.abort()
    this.host.remove()
    this.release()
  }

  #applyStyles(styles: string): void {
    const view = this.document.defaultView
    if (!view) return
    const sheet = new view.CSSStyleSheet()
    sheet.replaceSync(baseStyles + styles)
    this.document.adoptedStyleSheets = [sheet]
    const followMode = () => {
      // A frame whose mode differs from that of its element would be opaque.
      const mode = pageMode()
      this.#frame.style.colorScheme = mode
      const { style } = this.document.documentElement
      style.colorScheme = mode
      const { accentColor } = getComputedStyle(document.documentElement)
      if (accentColor !== 'auto') style.setProperty('--accent', accentColor)
    }
    followMode()
    darkMode.addEventListener('change', followMode, { signal: this.#abort.signal })
    const observer = new MutationObserver(followMode)
    observer.observe(document.documentElement, { attributeFilter: ['data-color-scheme'] })
    this.#abort.signal.addEventListener('abort', () => observer.disconnect())
  }

  /** The browser's own shortcuts, context menu, zooming and opening of dropped files have no place here. */
  #refuseBrowserActions(): void {
    this.window.addEventListener('keydown', (event) => {
      if (isBrowserShortcut(event)) event.preventDefault()
    })
    this.window.addEventListener('contextmenu', (event) => event.preventDefault())
    // What is accepted here would reach nobody once the frame has closed under the pointer.
    for (const type of ['dragenter', 'dragover', 'drop'] as const) {
      this.window.addEventListener(type, (event) => {
        event.preventDefault()
        if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
      })
    }
    const refuseZoom = (event: WheelEvent) => {
      if (event.ctrlKey) event.preventDefault()
    }
    this.window.addEventListener('wheel', refuseZoom, { passive: false })
  }

  #watchPage(onLost: () => void): void {
    const { signal } = this.#abort
    const lost = () => {
      if (signal.aborted) return
      this.close()
      onLost()
    }
    // This comes in the middle of the page's own removal, which must not be disturbed.
    this.window.addEventListener('pagehide', () => queueMicrotask(lost), { signal })
    // What the page lays over its content later would otherwise lie over the frame too.
    const follow = ({ target }: Event) => {
      if (target instanceof Element && target.matches(':popover-open, :modal')) this.#raise()
    }
    window.addEventListener('toggle', follow, { capture: true, signal })
    window.addEventListener('fullscreenchange', () => this.#raise(), { capture: true, signal })
  }

  /** True while a modal dialog of the page keeps everything outside it from being used. */
  #isBlocked(): boolean {
    return this.#root.elementFromPoint(1, 1) !== this.#frame
  }

  #showLayer(): void {
    // A dialog that opens takes the focus, unless nothing in it can have it.
    this.#layer.inert = true
    this.#layer.showPopover()
    this.#layer.inert = false
  }

  /** Puts the frame above everything once more. */
  #raise(): void {
    if (this.#layer.matches(':modal')) this.#layer.close()
    else this.#layer.hidePopover()
    this.#showLayer()
    if (!this.#isHolding) return
    if (this.#isBlocked()) {
      this.#layer.hidePopover()
      this.#layer.showModal()
    }
    this.focus()
  }
}

const EDITING_KEYS = /^(a|c|v|x|z|y|arrow.*|home|end|backspace|delete)$/i

function isBrowserShortcut(event: KeyboardEvent): boolean {
  if (/^F\d+$/.test(event.key)) return true
  if (!event.ctrlKey && !event.metaKey && !event.altKey) return false
  const isTyping = (event.target as Element).matches('input')
  return !(
    event.getModifierState('AltGraph') || (isTyping ? EDITING_KEYS.test(event.key) : event.key === 'v')
  )
}
