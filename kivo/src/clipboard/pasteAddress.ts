import type { BlockName } from '../block/base/blockName'
import { Format } from '../block/content/formattedText'
import type { Engine } from '../engine'
import { tokenEvents } from '../inline/projections'
import { type InlineToken, isFormatToken, type SourceRange } from '../inline/token'
import type { TextRange } from './cut'
import { replaceLater } from './lateChange'
import { escapeLabel, getPageTitle, linkTo } from './pageTitle'

const LINKABLE = new Set<BlockName>([
  'paragraph.content',
  'atxheading.content',
  'setextheading.content',
  'table.cell.content',
])

/** The selected text as a link to an address; null when a link there would tear other syntax apart. */
export function linkSelection({ block, start, end }: TextRange, address: string): string | null {
  if (!(block instanceof Format) || !LINKABLE.has(block.blockName)) return null
  const label = block.text.slice(start, end)
  const tokens = block.parse()
  if (!label.trim() || /[\r\n]/.test(label) || !isLinkable(tokens, { start, end })) return null
  return linkTo(address, labelOf(block.text, tokens, { start, end }))
}

/**
 * An address as it is written into a text. Behind a letter it would be no link by itself: then it is written as one if it
 * was one where it comes from. Code, tags and the texts of links take in no other link.
 */
export function addressInText({ block, start, end }: TextRange, address: string, wasLink: boolean): string {
  if (!wasLink || !(block instanceof Format)) return address
  const tokens = block.parse(block.text.slice(0, start) + address + block.text.slice(end))
  const isLink = [...tokenEvents(tokens)].some(
    ({ token }) =>
      token.type === 'auto_link_extension' && token.range.start === start && token.raw === address,
  )
  const isAddressOfLink = /\]\($|(?:^|\n)\[[^\]\n]+\]: *$/.test(block.text.slice(0, start))
  return isLink || isAddressOfLink || !isLinkable(block.parse(), { start, end })
    ? address
    : linkTo(address, address)
}

/** The address alone, if a whole link is pasted where another link has its address. */
export function addressForLink({ block, start, end }: TextRange, markdown: string): string | null {
  const { text } = block
  const isInLink = text.slice(0, start).endsWith('](') && text.slice(end).startsWith(')')
  return isInLink ? (/^\[[^\n]*\]\(([^\s()]+)\)$/.exec(markdown.trim())?.[1] ?? null) : null
}

/** Whether a selection holds only plain text and whole formats, or lies within one format. */
function isLinkable(tokens: readonly InlineToken[], { start, end }: SourceRange): boolean {
  return tokens.every((token) => {
    const { range } = token
    if (range.end <= start || range.start >= end) return true
    const isWhole = start <= range.start && range.end <= end
    if (isFormatToken(token)) {
      const { length } = token.marker
      const isInside = range.start + length <= start && end <= range.end - length
      return (isWhole || isInside) && isLinkable(token.children, { start, end })
    }
    return token.type === 'text' || (isWhole && (token.type === 'backlash' || token.type === 'html_escape'))
  })
}

/** The selected source; brackets in its plain text would end the label. */
function labelOf(text: string, tokens: readonly InlineToken[], { start, end }: SourceRange): string {
  let label = ''
  let offset = start
  for (const { token, exiting } of tokenEvents(tokens)) {
    const [from, to] = [Math.max(offset, token.range.start), Math.min(end, token.range.end)]
    if (exiting || token.type !== 'text' || from >= to) continue
    label += text.slice(offset, from) + text.slice(from, to).replace(/[[\]\\]/g, '\\$&')
    offset = to
  }
  return label + text.slice(offset, end)
}

/**
 * Gives addresses that have just been pasted the titles of their pages, one after the other, if they still stand in `texts`
 * as they were. `start` is where the paste began in the first text.
 */
export async function titleAddresses(
  kivo: Engine,
  texts: readonly Format[],
  start: number,
  addresses: readonly string[],
): Promise<void> {
  const step = kivo.editor.history.lastStep
  const holders = (address: string): Format[] =>
    texts.filter((text) => text.text.includes(address) && kivo.isBlockInDocument(text))
  for (const address of addresses) {
    const title = holders(address).length > 0 ? await getPageTitle(address, kivo.options.fetchLinkHtml) : ''
    if (!title || !kivo.canMutate) continue
    for (const text of holders(address)) {
      const place = nearestBareLink(text, address, text === texts[0] ? start : 0)
      if (!place) continue
      replaceLater(text, place, linkTo(address, escapeLabel(title)), step)
      break
    }
  }
}

function nearestBareLink(text: Format, address: string, offset: number): SourceRange | undefined {
  return [...tokenEvents(text.parse())]
    .filter(({ token, exiting }) => !exiting && token.type === 'auto_link_extension' && token.raw === address)
    .map(({ token }) => token.range)
    .sort((a, b) => Math.abs(a.start - offset) - Math.abs(b.start - offset))[0]
}
