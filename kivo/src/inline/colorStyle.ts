import { escapeHTML } from '../utils/escape'

/** Text and background colour of a `<span style="…">` that does nothing else. */
export interface ColorStyle {
  readonly color: string | null
  readonly backgroundColor: string | null
}

export const COLOR_SPAN_CLOSE_TAG = '</span>'

/** Reads a style attribute; null when it sets anything but colours. */
export function parseColorStyle(styleText: string | null | undefined): ColorStyle | null {
  let color: string | null = null
  let backgroundColor: string | null = null
  for (const declaration of (styleText ?? '').split(';')) {
    if (declaration.trim() === '') continue
    const colon = declaration.indexOf(':')
    const property = declaration.slice(0, colon).trim().toLowerCase()
    const value = declaration
      .slice(colon + 1)
      .trim()
      .toLowerCase()
    if (colon < 0 || (property !== 'color' && property !== 'background-color')) return null
    if (value === '') continue
    if (property === 'color') color = value
    else backgroundColor = value
  }
  return color || backgroundColor ? { color, backgroundColor } : null
}

export const isColorStyleEmpty = ({ color, backgroundColor }: ColorStyle): boolean =>
  !color && !backgroundColor

function serializeColorStyle({ color, backgroundColor }: ColorStyle): string {
  return [color && `color:${color}`, backgroundColor && `background-color:${backgroundColor}`]
    .filter(Boolean)
    .join(';')
}

export const colorSpanOpenTag = (style: ColorStyle): string =>
  `<span style="${escapeHTML(serializeColorStyle(style))}">`

/** On a dark page a background is drawn as dark as its light text needs it; the document keeps the colour itself. */
export const drawnBackground = (color: string): string =>
  `light-dark(${color}, oklch(from ${color} calc(l * 0.48) c h / alpha))`
