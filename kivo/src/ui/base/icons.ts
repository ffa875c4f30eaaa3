/*
 * Builds small line icons as inline SVG, so that no image has to be loaded. Small helpers turn
 * coordinates into SVG markup strings, and the table of drawings joins these strings when the
 * module loads. `renderIcon` later looks one up by its name, wraps it in an `svg` and returns a
 * new element on each call. The `svg` itself gets no stroke, fill or size here, so these have to
 * come from the styles around it.
 */
import { element } from '../../inline/renderer/element'

/**
 * Without a fill or stroke of its own, the path takes both from the styles that apply to the
 * `svg`.
 */
const path = (d: string): string => `<path d="${d}"/>`
/**
 * Filled and without an outline, unlike the other shapes, so its size is exactly `r` whatever the
 * stroke width is. `currentColor` keeps it in the colour of the text.
 */
const dot = (x: number, y: number, r = 1.1): string =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="currentColor" stroke="none"/>`
/**
 * `x` and `y` are the upper left corner. Only `rx` is given, as SVG uses it for the vertical
 * radius, too.
 */
const box = (x: number, y: number, width: number, height: number, r = 1.5): string =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${r}"/>`
/**
 * Draws the letter H in the left half and goes on with `digit` in the same path. `digit` therefore
 * has to be path data that starts with an absolute `M`, or it would continue from the end of the
 * crossbar at 9.5, 10.
 */
const heading = (digit: string): string => path(`M2.5 4.5v11M9.5 4.5v11M2.5 10h7${digit}`)

/**
 * Centred in the 20 by 20 box: it reaches from 2.5 to 17.5 across and from 3.5 to 16.5 down.
 */
const FRAME = box(2.5, 3.5, 15, 13, 2)
/**
 * The lines at 3.5 and 16.5 leave room for a box from 7 to 13 between them; the image icons differ
 * only in where that box stands.
 */
const TEXT_AROUND = path('M3 3.5h14M3 16.5h14')
/**
 * The two open halves of a chain. `format_link` adds the stroke that joins them, `unlink` short
 * strokes beside them instead.
 */
const LINK_ENDS = path(
  'M9.3 5.6l1.3-1.3a3.6 3.6 0 0 1 5.1 5.1l-1.3 1.3M10.7 14.4l-1.3 1.3a3.6 3.6 0 0 1-5.1-5.1l1.3-1.3',
)

/** Lines in a box of 20 by 20. */
const DRAWINGS = {
  paragraph: path('M16 3.5H8.5a3.5 3.5 0 0 0 0 7H10M10 3.5v13M13.5 3.5v13'),
  horizontal_line: `${path('M2.5 10h15')}<path opacity=".4" d="M5 5h10M5 15h10"/>`,
  front_matter: path('M3 4h3M8.5 4h3M14 4h3M3 16h3M8.5 16h3M14 16h3M3 8.2h10M3 11.8h7'),
  heading_1: heading('M13.5 9.7l2.2-1.4v7.2'),
  heading_2: heading('M13 10a2.1 2.1 0 0 1 4.2.3c0 1.8-4.2 3.2-4.2 5.2h4.5'),
  heading_3: heading('M13.2 8.5h4l-2.4 2.7a2.2 2.2 0 1 1-1.8 3.5'),
  heading_4: heading('M16.5 15.5v-7L12.7 13.6H18'),
  heading_5: heading('M17 8.5h-3.3l-.3 3a2.2 2.2 0 1 1-.3 3.3'),
  heading_6: heading('M16.3 8.5c-2 .7-3.2 2.6-3.2 4.8a2.2 2.2 0 1 0 0-.01'),
  new_table: FRAME + path('M2.5 8h15M2.5 12.2h15M8 3.5v13'),
  math: path('M15 6V3.5H5l5.5 6.5L5 16.5h10V14'),
  html: path('M5.5 6.5L2 10l3.5 3.5M14.5 6.5L18 10l-3.5 3.5M11.5 4.5l-3 11'),
  code: path('M7 5.5L2.5 10L7 14.5M13 5.5l4.5 4.5l-4.5 4.5'),
  quote_block: path('M8 10H3.5V5H8v6c0 2.2-1.2 3.6-3.5 4M16.5 10H12V5h4.5v6c0 2.2-1.2 3.6-3.5 4'),
  order_list:
    path('M9 5h8.5M9 10h8.5M9 15h8.5') +
    '<path stroke-width="1.2" d="M3 4l1.4-.9V8M2.7 12.7a1.4 1.4 0 0 1 2.8.200c0 1.2-2.8 2.2-2.8 3.6h3"/>',
  bullet_list: path('M7.5 5h10M7.5 10h10M7.5 15h10') + dot(3.5, 5) + dot(3.5, 10) + dot(3.5, 15),
  todolist: box(3, 3, 14, 14, 2.5) + path('M6.8 10.2l2.3 2.3l4.2-4.8'),
  chart: path('M3 3v14h14M7 13.5V10M11 13.5V5.5M15 13.5V8'),
  mermaid:
    box(7, 2.5, 6, 4.5, 1) + box(2, 13, 6, 4.5, 1) + box(12, 13, 6, 4.5, 1) + path('M10 7v3M5 13v-3h10v3'),
  plantuml: box(4, 2.5, 12, 15) + path('M4 7h12M7 10.5h6M7 14h4'),
  flowchart: path('M10 2l4.5 3.75L10 9.5L5.5 5.75zM10 9.5V13') + box(5.5, 13, 9, 4.5, 1),
  sequence: path('M3.5 3v14M16.5 3v14M6.5 7h7l-2-2M13.5 13h-7l2 2'),
  footnote: path('M3 7h8M3 11.5h14M3 16h10M14.5 3.5l1.5-1v5'),
  drag: [5, 10, 15].map((y) => dot(7.5, y, 1.3) + dot(12.5, y, 1.3)).join(''),
  copy: box(7, 7, 10, 10, 2) + path('M13 4.5A1.5 1.5 0 0 0 11.5 3H5a2 2 0 0 0-2 2v6.5A1.5 1.5 0 0 0 4.5 13'),
  delete: path('M3.5 5.5h13M7.5 5.5V3h5v2.5M5 5.5l.7 11.5h8.6L15 5.5M8.5 9v4.5M11.5 9v4.5'),
  edit: path('M3 17l.9-4L13.5 3.4a1.4 1.4 0 0 1 2 0l1.1 1.1a1.4 1.4 0 0 1 0 2L7 16.1zM12 5l3 3'),
  view: path('M12 3h5v5M17 3l-5.5 5.5M8 17H3v-5M3 17l5.5-5.5'),
  format_strong: '<path stroke-width="2" d="M6 4h4.8a2.9 2.9 0 0 1 0 5.8H6h5.4a3.1 3.1 0 0 1 0 6.2H6z"/>',
  format_emphasis: path('M8.5 4h7M4.5 16h7M12 4L8 16'),
  format_underline: path('M5.5 3.5V9a4.5 4.5 0 0 0 9 0V3.5M4.5 17h11'),
  format_strike: path(
    'M3 10h14M14 5.5C13.4 4.2 12 3.5 10 3.5C7.5 3.5 5.7 5 6.3 7.3M5.7 14c.5 1.6 2.1 2.5 4.4 2.5c2.7 0 4.4-1.5 3.9-3.8',
  ),
  highlight: path('M6 9.5L13 2.5L17 6.5L10 13.5zM6 9.5l-1 3.5l1.5 1.5l3.5-1M5 13l-2 2h3M10 17.5h7'),
  text_color: path('M5 16l5-12l5 12M6.7 12h6.6'),
  format_math: path('M2 11l2-1l2.7 6L10.5 4H18M12 9l5 6M17 9l-5 6'),
  format_link: LINK_ENDS + path('M7.7 12.3l4.6-4.6'),
  format_image: `${FRAME}${dot(7, 7.8, 1.3)}${path('M3 14.5l4.2-3.5l2.7 2.2l3.4-3.7l4.2 4.1')}`,
  format_clear: path(
    'M8 16.5l-4.6-4.6a1.4 1.4 0 0 1 0-2L10 3.4a1.4 1.4 0 0 1 2 0L16.6 8a1.4 1.4 0 0 1 0 2L10 16.5M8 16.5h9M6.3 7.2l6.5 6.5',
  ),
  unlink: LINK_ENDS + path('M3 6.5h2M6.5 3v2M15 13.5h2M13.5 15v2'),
  jump: path(
    'M8.5 4H5a1.5 1.5 0 0 0-1.5 1.5V15A1.5 1.5 0 0 0 5 16.5h9.5A1.5 1.5 0 0 0 16 15v-3.5M12 3h5v5M17 3l-7.5 7.5',
  ),
  align_left: path('M3 5h14M3 10h8M3 15h11'),
  align_center: path('M3 5h14M6.5 10h7M4.5 15h11'),
  align_right: path('M3 5h14M9 10h8M6 15h11'),
  image_inline: box(6.5, 6, 7, 8, 1) + path('M1.5 14H4M16 14h2.5'),
  image_left: TEXT_AROUND + box(3, 7, 8, 6, 1),
  image_center: TEXT_AROUND + box(6, 7, 8, 6, 1),
  image_right: TEXT_AROUND + box(9, 7, 8, 6, 1),
  insert_left: box(11.5, 3, 5.5, 14) + path('M2.5 10h6M5.5 7v6'),
  insert_right: box(3, 3, 5.5, 14) + path('M11.5 10h6M14.5 7v6'),
  folder: path(
    'M2.5 5.5A1.5 1.5 0 0 1 4 4h3.7l2 2.3H16a1.5 1.5 0 0 1 1.5 1.5v6.7A1.5 1.5 0 0 1 16 16H4a1.5 1.5 0 0 1-1.5-1.5z',
  ),
  caret: path('M6 8l4 4l4-4'),
}

/**
 * Taken from the keys, so a new drawing is a valid name at once and a misspelt one does not
 * compile. An annotation such as `Record<string, string>` on the table would lose that.
 */
export type IconName = keyof typeof DRAWINGS

/** An icon in the colour of the text around it. */
export function renderIcon(name: IconName, className = ''): HTMLElement {
  // Without a `className` the template gives "icon " with a space at its end, which `trim`
  // removes.
  const icon = element('i', `icon ${className}`.trim())
  icon.dataset.icon = name
  // A screen reader skips the drawing, so the name has to come from the element around it, as
  // `control` sets it.
  icon.ariaHidden = 'true'
  // Parsing the markup puts the shapes into the SVG namespace, which `document.createElement`
  // would not do. The string goes in unescaped, so the drawings have to stay fixed markup.
  icon.innerHTML = `<svg viewBox="0 0 20 20">${DRAWINGS[name]}</svg>`
  return icon
}
