import type { Config, ElementHook, UponSanitizeElementHook } from 'dompurify'
import createSanitizer from 'dompurify'
import { limitLayout, styleOf } from './costlyLayout'
import { refuseEndlessPictures } from './endlessPictures'
import { escapeHTML } from './escape'

/** The engine's own instance: hooks that other libraries of the page add to the common one stay out. */
export const sanitizer = createSanitizer()
// Outside a page there is no sanitiser.
if (sanitizer.isSupported) {
  sanitizer.addHook('afterSanitizeAttributes', disarm)
  sanitizer.addHook('afterSanitizeAttributes', unnestDefinitions)
  sanitizer.addHook('afterSanitizeAttributes', limitLayout)
  sanitizer.addHook('afterSanitizeAttributes', refuseEndlessPictures)
}

/** Names that the engine gives to its own elements; a document that used them would be taken for the engine. */
export const isOwnName = (name: string): boolean => /^pk-/i.test(name)

/** Leaves a document's element only the classes that the user has styles for. */
export function keepStyledClasses({ classList }: Element, customCss: string): void {
  for (const name of [...classList])
    if (!isOwnName(name) && !customCss.includes(`.${CSS.escape(name)}`)) classList.remove(name)
}

/** A document's controls are only shown, and none of its elements passes for one of the engine's or moves the window. */
function disarm(element: Element): void {
  if (element.matches('button, input, select, textarea')) element.setAttribute('disabled', '')
  if (element.hasAttribute('class'))
    for (const name of [...element.classList].filter(isOwnName)) element.classList.remove(name)
  if (isOwnName(element.id)) element.removeAttribute('id')
  styleOf(element)?.removeProperty('app-region')
}

/** Parts of a drawing that are drawn anew for each shape that names them. */
const DEFINITIONS = 'mask, marker, pattern, clipPath'

/** A few lines of masks within masks, or of patterns within patterns, take the browser hours to paint. */
function unnestDefinitions(element: Element): void {
  if (!(element instanceof SVGElement && element.closest(DEFINITIONS))) return
  for (const name of ['mask', 'marker', 'clip-path']) element.style.setProperty(name, 'none', 'important')
  if (!element.closest('pattern')) return
  for (const name of ['fill', 'stroke'])
    for (const paint of [element.getAttribute(name), element.style.getPropertyValue(name)])
      if (paint && !isPlainPaint(paint, element.ownerDocument))
        element.style.setProperty(name, 'none', 'important')
}

/** A colour or a gradient. */
function isPlainPaint(paint: string, page: Document): boolean {
  const id = /^url\(["']?#([\w-]+)["']?\)$/.exec(paint.trim())?.[1]
  if (id === undefined) return /^(?:[#\w\s-]+|(?:rgb|hsl)a?\([^()]*\))$/i.test(paint)
  return page.getElementById(id)?.matches('linearGradient, radialGradient') ?? false
}

const OPENING_TAG = /<(style|script|title)(?=[\s/>])[^<>]*>/gi

/**
 * Shows the tags of style sheets, scripts and titles as text. The sanitiser would drop these elements, and with them
 * what the author sees in the source.
 */
function escapeInBlockHtml(html: string): string {
  const unclosed = new Set<string>()
  let result = ''
  let end = 0
  for (const { 0: openTag, 1: tagName = '', index } of html.matchAll(OPENING_TAG)) {
    const name = tagName.toLowerCase()
    if (index < end || unclosed.has(name)) continue
    const closing = new RegExp(`</${name}\\s*>`, 'gi')
    closing.lastIndex = index + openTag.length
    const closeTag = closing.exec(html)
    if (!closeTag) {
      unclosed.add(name)
      continue
    }
    const content = html.slice(index + openTag.length, closeTag.index)
    result += html.slice(end, index) + escapeHTML(openTag) + content + escapeHTML(closeTag[0])
    end = closing.lastIndex
  }
  return result + html.slice(end)
}

const escaped = (html: string, disableHtml: boolean): string =>
  disableHtml ? escapeHTML(html) : escapeInBlockHtml(html)

/** Makes a document's HTML safe to show; with `disableHtml` all of it is text. */
export const sanitize = (html: string, config: Config, disableHtml: boolean): string =>
  sanitizer.sanitize(escaped(html, disableHtml), config).toString()

/**
 * A part of a page that leaves what follows alone. One that ends in a comment, a tag or a text without tags would take it in,
 * and so becomes what it is by itself.
 */
export function separateHtml(html: string, config: Config): string {
  if (!sanitizer.isSupported) return html
  const page = new DOMParser().parseFromString(`${escaped(html, false)}<wbr data-next>`, 'text/html')
  const next = page.querySelector('wbr[data-next]')
  return next && !next.closest(LABELS) ? html : sanitize(html, config, false)
}

/** No tag but their own ends the words of a drawing or a formula, and what these take in is not shown. */
const LABELS = 'title, mi, mn, mo, ms, mtext'

/**
 * Gets each element whose children the sanitiser reads next, and may set some of them aside. They will stand in `holder`: in
 * the element itself or, where that is forbidden, in the one around it.
 */
export type BeforeChildren = (element: Element, holder: Element) => void

/** The same as elements, so that nobody has to read it once more. */
export const sanitizedElements = (
  html: string,
  config: Config,
  disableHtml: boolean,
  beforeChildren: BeforeChildren,
): DocumentFragment => elementsOf(escaped(html, disableHtml), config, beforeChildren)

/** What an element is to hold later. */
export interface SetAside {
  holds(selector: string): boolean
  sanitize(beforeChildren: BeforeChildren): DocumentFragment
}

/**
 * Takes the content out of an element that is still to be made safe. Later it becomes what it would become now, since the
 * elements around it are remembered. What refers to others further away must not be set aside.
 */
export function setAside(element: Element, holder: Element, config: Config): SetAside {
  const waiting = element.ownerDocument.createElement('div')
  while (element.firstChild) waiting.appendChild(element.firstChild)
  let outermost: Node = waiting
  let depth = 0
  for (let above: Element | null = holder; above?.parentElement; above = above.parentElement) {
    const around = above.cloneNode()
    around.appendChild(outermost)
    outermost = around
    depth += 1
  }
  return {
    holds: (selector) => waiting.querySelector(selector) !== null,
    sanitize: (beforeChildren) => {
      const elements = elementsOf(outermost, config, beforeChildren)
      let place: Element | null = elements.firstElementChild
      for (let level = 1; level < depth; level += 1) place = place?.firstElementChild ?? null
      const content = elements.ownerDocument.createDocumentFragment()
      while (place?.firstChild) content.appendChild(place.firstChild)
      return content
    },
  }
}

function elementsOf(source: string | Node, config: Config, beforeChildren: BeforeChildren): DocumentFragment {
  const isForbidden: UponSanitizeElementHook = (node, { tagName, allowedTags }) => {
    const isKept = allowedTags[tagName] && !config.FORBID_TAGS?.includes(tagName)
    if (isKept || !(node instanceof Element) || hidesProperties(node)) return
    if (node.parentElement) beforeChildren(node, node.parentElement)
  }
  const isKept: ElementHook = (element) => beforeChildren(element, element)
  sanitizer.addHook('uponSanitizeElement', isForbidden)
  sanitizer.addHook('afterSanitizeAttributes', isKept)
  try {
    return sanitizer.sanitize(source, { ...config, RETURN_DOM_FRAGMENT: true }) ?? new DocumentFragment()
  } finally {
    sanitizer.removeHook('uponSanitizeElement', isForbidden)
    sanitizer.removeHook('afterSanitizeAttributes', isKept)
  }
}

/** A field of a form stands in place of the form's property with the same name. */
function hidesProperties(element: Element): boolean {
  if (!(element instanceof HTMLFormElement)) return false
  for (const name in Element.prototype) if (Object.hasOwn(element, name)) return true
  return false
}
