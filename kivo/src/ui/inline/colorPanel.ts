/*
 * Makes a toolbar's colour button and the panel of swatches that opens from it. The toolbar calls
 * `render` with the formats in force, which updates the button and, if the panel is open, its
 * swatches. A press on a swatch or on reset only calls `apply`; the new colours show at the next
 * render. Whether the panel is open is kept as a class on the button's item, which is the same
 * element at every render.
 */
import type { InterfaceText } from '../../config/locale'
import { drawnBackground } from '../../inline/colorStyle'
import { type ColorFormat, colorOfSpan } from '../../inline/formats/colorFormat'
import { element } from '../../inline/renderer/element'
import type { InlineToken } from '../../inline/token'
import type { Kivo } from '../../kivo'
import { keepInWindow } from '../base/baseFloat'
import { ClicksThrough } from '../base/clicksThrough'
import { control, group, markPressed, textButton } from '../base/controls'
import { renderIcon } from '../base/icons'
import { onHover } from '../base/pointer'

/**
 * A null value takes the colour of that kind away.
 */
type Swatch = readonly [label: InterfaceText, value: string | null]

interface ColorSection {
  readonly kind: ColorFormat
  readonly title: InterfaceText
  readonly swatches: readonly Swatch[]
}

const HUES = ['Gray', 'Red', 'Orange', 'Yellow', 'Green', 'Blue', 'Purple'] as const
/**
 * Pairs values with hues by position, the first with Gray and the seventh with Purple. A hue
 * without a value would get null and so act as a default swatch.
 */
const hues = (...values: string[]): Swatch[] => HUES.map((hue, index) => [hue, values[index] ?? null])

/**
 * Labels repeat among the backgrounds, where Gray occurs three times, so a swatch is told apart by
 * its value.
 */
const COLOR_SECTIONS: readonly ColorSection[] = [
  {
    kind: 'color',
    title: 'Text color',
    swatches: [
      ['Default', null],
      ...hues('#8f959e', '#e64340', '#ed7b2f', '#d9a800', '#2ea121', '#3370ff', '#7b61ff'),
    ],
  },
  {
    kind: 'bg_color',
    title: 'Background color',
    swatches: [
      ['No background', null],
      ...hues('#f2f3f5', '#fde2e2', '#feead2', '#fff3c4', '#def5d9', '#e1eaff', '#ede7ff'),
      ['Gray', '#dee0e3'],
      ...hues('#c9cdd4', '#fbbfbc', '#ffd4a8', '#ffe58f', '#b7eb8f', '#a8c0ff', '#c9b8ff'),
    ],
  },
]

/** Milliseconds for which the pointer may slip off the toolbar. */
const CLOSE_DELAY = 140
/** Pixels between the toolbar and the panel. */
const GAP = 6

type Colors = Readonly<Record<ColorFormat, string | null>>

/** The innermost colour of each kind counts. */
function colorsOf(formats: readonly InlineToken[]): Colors {
  // Each kind is sought by itself from the end of the list. An outer span with red text on yellow
  // and an inner one with blue text give blue on yellow.
  const styles = formats.map(colorOfSpan)
  return {
    color: styles.findLast((style) => style?.color)?.color ?? null,
    bg_color: styles.findLast((style) => style?.backgroundColor)?.backgroundColor ?? null,
  }
}

/** The colour button of the format toolbar, and the panel that opens from it. */
export class ColorPanel {
  private readonly item = element('li', 'item color')
  private colors: Colors = { color: null, bg_color: null }
  private closeTimer: number | undefined
  private readonly panel = element('div', 'pk-color-panel')
  private readonly clicksThrough = new ClicksThrough(this.panel)

  /** `apply` colours the selection; it is given the kinds that change. */
  constructor(
    private readonly kivo: Kivo,
    private readonly bar: HTMLElement,
    private readonly apply: (changes: readonly (readonly [ColorFormat, string | null])[]) => void,
  ) {
    // Not the tooltip of the button around it.
    this.panel.title = ''
    // Every report from the pointer drops the timer that is running. Coming back to the bar or the
    // panel within the delay therefore keeps the panel open, and moving about outside starts the
    // delay again.
    onHover(kivo, (place) => {
      if (!this.isOpen) return
      clearTimeout(this.closeTimer)
      if (!place.isOver(bar) && !place.isWithin(this.panel))
        this.closeTimer = window.setTimeout(() => this.close(), CLOSE_DELAY)
    })
  }

  /** Returns the button, showing the colours of `formats`. An open panel stays open. */
  render(formats: readonly InlineToken[]): HTMLElement {
    const { item, kivo } = this
    // Set before anything is drawn, because the swatches compare themselves with these colours.
    this.colors = colorsOf(formats)
    const reset = kivo.i18n.t('Reset')
    item.title = kivo.i18n.t('Text color')
    const name = `${item.title}: ${reset}`
    const tile = control(renderIcon('text_color', 'pk-color-tile'), 'button', name, () => this.reset())
    // The icon serves as a button here, so it must not stay hidden from screen readers.
    tile.ariaHidden = null
    tile.title = reset
    // An empty string removes the inline colour that a missing value would otherwise leave
    // undefined.
    tile.style.color = this.colors.color ?? ''
    tile.style.backgroundColor = this.colors.bg_color ? drawnBackground(this.colors.bg_color) : ''
    const caret = control(
      element('span', 'pk-color-caret', [renderIcon('caret')]),
      'button',
      item.title,
      () => this.open(),
    )
    // Hovering opens the panel as a press does; `open` ignores the second of the two.
    caret.addEventListener('mouseenter', () => this.open())
    item.replaceChildren(element('span', 'icon-wrapper', [tile, caret]))
    if (this.isOpen) this.showPanel()
    return item
  }

  /**
   * May be called on a closed panel too. Clearing the timer keeps an old delay from closing a
   * panel that has been opened again since.
   */
  close(): void {
    clearTimeout(this.closeTimer)
    this.item.classList.remove('pk-color-open')
    this.panel.remove()
  }

  private get isOpen(): boolean {
    return this.item.classList.contains('pk-color-open')
  }

  private open(): void {
    if (this.isOpen) return
    this.clicksThrough.begin()
    this.showPanel()
    this.item.classList.add('pk-color-open')
    // Measured after showPanel, as a panel outside the document has no height. One 200 high needs
    // the bar's top at 206 or lower down the window; with the bar at 150 it opens below.
    const hasRoomAbove = this.bar.getBoundingClientRect().top >= this.panel.offsetHeight + GAP
    this.item.classList.toggle('pk-color-panel-below', !hasRoomAbove)
    // Needed once more, because the class just set may have moved the panel.
    keepInWindow(this.panel)
  }

  private showPanel(): void {
    this.panel.replaceChildren(...this.renderSections())
    this.item.append(this.panel)
    keepInWindow(this.panel)
  }

  private reset(): void {
    // Both kinds go in one call, so `apply` gets the whole reset at once.
    this.apply(COLOR_SECTIONS.map(({ kind }) => [kind, null]))
  }

  private renderSections(): HTMLElement[] {
    const { i18n } = this.kivo
    const sections = COLOR_SECTIONS.map(({ kind, title, swatches }) => {
      const row = swatches.map((swatch) => this.renderSwatch(kind, swatch))
      const children = [
        element('div', 'pk-color-title', [i18n.t(title)]),
        element('div', 'pk-color-swatches', row),
      ]
      return group('group', i18n.t(title), element('div', 'pk-color-section', children))
    })
    return [...sections, textButton('pk-color-reset', i18n.t('Reset'), () => this.reset())]
  }

  private renderSwatch(kind: ColorFormat, [label, value]: Swatch): HTMLElement {
    const isText = kind === 'color'
    const swatch = element('span', `pk-color-swatch ${isText ? 'text' : 'bg'}`, isText ? ['A'] : [])
    swatch.classList.toggle('default', value === null)
    if (value && isText) swatch.style.color = value
    else if (value) swatch.style.backgroundColor = drawnBackground(value)
    // Holds the value itself, while the background drawn above comes from drawnBackground.
    swatch.dataset.color = value ?? ''
    swatch.title = this.kivo.i18n.t(label)
    // The strings must be equal, so a colour that is not among the swatches marks none of them.
    // Without a colour, null equals null and the default is marked.
    markPressed(swatch, value === this.colors[kind])
    return control(swatch, 'button', swatch.title, () => this.apply([[kind, value]]))
  }
}
