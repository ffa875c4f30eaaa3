/*
 * Draws the HTML tags of a text as elements of the line. `htmlTag` chooses the form: plain source,
 * picture, line break, annotated text, or a pair of tags around children that are already drawn.
 * Attributes from the document pass through checks on their way to an element, and styles are cut
 * down to what a line can hold. The source stays in the result, hidden or shown.
 */
import { CLASS_NAMES } from '../../config/classNames'
import { refuseEndlessPictures } from '../../utils/endlessPictures'
import { isOwnName, keepStyledClasses, sanitizer } from '../../utils/sanitize'
import { drawnBackground, parseColorStyle } from '../colorStyle'
import { isLiteralHtml } from '../literalHtml'
import type { HtmlTagToken } from '../token'
import { isAllowedAttribute, keepInLine } from './attributes'
import type { Drawing } from './drawing'
import { type Child, element, readAloud, withoutSpellcheck } from './element'
import { image } from './images'
import { matchBands } from './lineBreaks'
import { preview } from './preview'

/** The elements that hold text inside a line. Every other tag of the document is shown as a span. */
const INLINE_ELEMENTS: ReadonlySet<string> = new Set(
  (
    'a abbr acronym b bdi bdo big cite code data del dfn em font i ins kbd label mark nobr output q s samp small span ' +
    'strike strong sub sup time tt u var'
  ).split(' '),
)

/** An annotated text holds what a line can hold. */
const RUBY_SANITIZE_CONFIG = {
  ALLOWED_TAGS: [...INLINE_ELEMENTS, 'ruby', 'rb', 'rp', 'rt', 'rtc', 'br', 'img'],
  ALLOWED_ATTR: ['alt', 'class', 'color', 'dir', 'height', 'href', 'lang', 'src', 'style', 'title', 'width'],
  ALLOW_DATA_ATTR: false,
}

export function htmlTag(token: HtmlTagToken, drawing: Drawing, children: Child[]): HTMLElement[] {
  const { tag, range } = token
  // Tested before the tag name, so that a literal `img` or `br` shows as source too.
  if (isLiteralHtml(token))
    return [element('span', CLASS_NAMES.PK_HTML_TAG, drawing.source(range.start, range.end))]
  if (tag === 'img') return [image(token, drawing)]
  if (tag === 'br') return lineBreak(token, drawing)
  return tag === 'ruby' ? [ruby(token, drawing)] : pairedTag(token, drawing, children)
}

/** An opening or a closing tag: hidden while the caret is elsewhere, unless there is nothing else to see. */
function tagMark(token: HtmlTagToken, drawing: Drawing, start: number, end: number): HTMLElement {
  // A pair without children keeps its tags in view, or nothing would be left to click or see. A
  // `br` has no children either, but may hide, since its break still shows.
  const isHidden = (token.children.length > 0 || token.tag === 'br') && !drawing.isRevealed(token.range)
  const mark = drawing.mark(isHidden ? CLASS_NAMES.PK_HIDE : CLASS_NAMES.PK_HTML_TAG, start, end)
  mark.classList.add(CLASS_NAMES.PK_OUTPUT_REMOVE)
  return withoutSpellcheck(mark)
}

function lineBreak(token: HtmlTagToken, drawing: Drawing): HTMLElement[] {
  const { start, end } = token.range
  // While editing, a match reveals the tag itself, so bands are drawn only for reading.
  const bands = drawing.settings.isReading ? matchBands(drawing, token.range) : []
  return [
    element('span', CLASS_NAMES.PK_HTML_TAG, [
      tagMark(token, drawing, start, end),
      ...bands,
      element('br', ''),
    ]),
  ]
}

function pairedTag(token: HtmlTagToken, drawing: Drawing, children: Child[]): HTMLElement[] {
  // Without a closing tag the second mark is empty, from `range.end` to `range.end`. For
  // `<b>x</b>` at 0 to 8, the marks are 0 to 3 and 4 to 8.
  const { openTag, closeTag = '', range } = token
  return [
    tagMark(token, drawing, range.start, range.start + openTag.length),
    contentElement(token, children, drawing.settings.customCss),
    tagMark(token, drawing, range.end - closeTag.length, range.end),
  ]
}

function contentElement(
  { tag, raw, attrs }: HtmlTagToken,
  children: Child[],
  customCss: string,
): HTMLElement {
  const tagName = INLINE_ELEMENTS.has(tag) ? tag : 'span'
  const content = element(tagName, `${CLASS_NAMES.PK_INLINE_RULE} ${CLASS_NAMES.PK_RAW_HTML}`, children)
  for (const [name, value] of Object.entries(attrs)) {
    // A label would pass its clicks on to any control of the application.
    if (!value || name === 'for' || !isAllowedAttribute(tag, name, value)) continue
    // Added word by word, because setting the attribute would replace the classes given above.
    // Empty words are dropped, as `classList.add` throws on them.
    if (name === 'class')
      content.classList.add(...value.split(/\s+/).filter((word) => word && !isOwnName(word)))
    else if (name !== 'id' || !isOwnName(value)) content.setAttribute(name, value)
  }
  keepStyledClasses(content, customCss)
  // Has to follow the loop: it reads the classes and the style that the attributes have set.
  keepInLine(content)
  refuseEndlessPictures(content)
  const { color, backgroundColor } = parseColorStyle(attrs.style) ?? {}
  // A background without a text colour gets both set here, after the styles have been reduced, so
  // that these values win over the document's.
  if (backgroundColor && !color) {
    content.style.backgroundColor = drawnBackground(backgroundColor)
    content.style.color = 'var(--text-on-color)'
  }
  if (tag === 'a') content.dataset.raw = raw
  return tag === 'code' || tag === 'kbd' ? withoutSpellcheck(content) : content
}

/** An annotated text: its source, and behind it the result. */
function ruby({ range, raw, content }: HtmlTagToken, drawing: Drawing): HTMLElement {
  const sourceClass = `${CLASS_NAMES.PK_INLINE_RULE} ${CLASS_NAMES.PK_RUBY_TEXT}`
  const source = element('span', sourceClass, drawing.source(range.start, range.end))
  const parts = [readAloud(source, drawing.isRevealed(range))]
  // Works from the raw source, not from drawn children; without content, only the source is shown.
  const result = content && sanitizer.sanitize(raw, { ...RUBY_SANITIZE_CONFIG, RETURN_DOM_FRAGMENT: true })
  if (result) {
    // The fragment was not built by `contentElement`, so its elements need the same limits on
    // classes and styles here.
    for (const part of result.querySelectorAll<HTMLElement>('*')) {
      keepStyledClasses(part, drawing.settings.customCss)
      keepInLine(part)
    }
    parts.push(withoutSpellcheck(preview(CLASS_NAMES.PK_RUBY_RENDER, element('span', '', [result]))))
  }
  return element('span', `${drawing.markClass(range)} ${CLASS_NAMES.PK_RUBY}`, parts)
}
