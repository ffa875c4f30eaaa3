/*
 * Builds the icons as SVG data addresses and wraps them in elements that show them as a
 * background.
 */
import { element } from './element'

/**
 * Encoded, since a bare `#` of the colour would end the address and a double quote would end the
 * `url("...")` in `renderIcon`.
 */
const drawIcon = (shapes: string): string =>
  `data:image/svg+xml,${encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40" viewBox="0 0 20 20" fill="none" stroke="#888c93" ' +
      `stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round">${shapes}</svg>`,
  )}`

const FRAME = '<rect x="2.5" y="3.5" width="15" height="13" rx="1.6"/>'

export const IMAGE_ICON = drawIcon(
  `${FRAME}<circle cx="6.8" cy="7.7" r="1.3"/><path d="M3 14.5l4.2-3.8 2.7 2.4 3.4-3.9 4.2 4.3"/>`,
)
export const BROKEN_IMAGE_ICON = drawIcon(`${FRAME}<path d="M10.6 3.8l-2 4 3.2 2.6-2.6 2.7 1.2 3.1"/>`)
export const DELETE_ICON = drawIcon('<path d="M5.5 5.5l9 9M14.5 5.5l-9 9"/>')

export function renderIcon(className: string, icon: string): HTMLElement {
  const picture = element('i', 'icon-inner')
  picture.style.background = `url("${icon}") no-repeat`
  // Set after `background`, because that shorthand resets the size.
  picture.style.backgroundSize = '100%'
  return element('span', className, [element('i', 'icon', [picture])])
}
