/*
 * Turns clicks on rendered inline syntax into actions: a typeset preview gets its source selected,
 * and a footnote reference is announced in an event along with the footnotes of its page.
 */
import { CLASS_NAMES } from '../../config/classNames'
import { getOffsetOfParagraph } from '../../inline/pagePosition'
import { Block } from '../base/block'
import type { Format } from '../content/formattedText'

const PREVIEWS = [
  [CLASS_NAMES.PK_MATH_RENDER, CLASS_NAMES.PK_MATH_TEXT],
  [CLASS_NAMES.PK_RUBY_RENDER, CLASS_NAMES.PK_RUBY_TEXT],
] as const

/** A click on a typeset formula or ruby text selects its source; true when it was one. */
export function selectSourceOfPreview(content: Format, event: MouseEvent): boolean {
  if (!(event.target instanceof Element)) return false
  for (const [preview, text] of PREVIEWS) {
    // The click may land deep inside the preview, so the search climbs to the preview and then
    // looks for the source under the same parent.
    const source = event.target.closest(`.${preview}`)?.parentElement?.querySelector(`.${text}`)
    if (!source) continue
    event.preventDefault()
    event.stopPropagation()
    // A source of 5 characters at offset 12 is selected from 12 to 17.
    const start = getOffsetOfParagraph(source, content.domNode)
    content.setCursor(start, start + source.textContent.length, true)
    return true
  }
  return false
}

/** A click on a footnote's reference shows its definition, or offers to write it. */
export function offerFootnote(content: Format, event: MouseEvent): void {
  const reference =
    event.target instanceof Element && event.target.closest(`.${CLASS_NAMES.PK_INLINE_FOOTNOTE_IDENTIFIER}`)
  const { scrollPage, kivo } = content
  if (!reference || !scrollPage) return
  const footnotes = new Map<string, Block>()
  for (const node of scrollPage.descendants()) {
    if (node.blockName !== 'footnote' || !(node instanceof Block)) continue
    const state = node.getState()
    // Of several footnotes with one identifier, the first in the page's order counts.
    if (state.name === 'footnote' && !footnotes.has(state.meta.identifier))
      footnotes.set(state.meta.identifier, node)
  }
  // The position is measured anew at each call, so it stays right after scrolling. An id
  // "noteref-a" gives the identifier "a".
  kivo.eventCenter.emit('kivo-footnote-tool', {
    reference: { getBoundingClientRect: () => reference.getBoundingClientRect() },
    identifier: reference.id.replace(/^noteref-/, ''),
    footnotes,
    block: content,
  })
}
