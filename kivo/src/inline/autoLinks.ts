/*
 * Recognises addresses in Markdown text, either within angle brackets or bare. The bracketed kind
 * is read in one step at a known index. Bare ones take two: a loose scan of the whole text yields
 * candidates in order of their start, and a strict read of one candidate then accepts or refuses
 * it and cuts off the punctuation of the sentence. Neither step looks at the character before the
 * address, so that test is left to the caller.
 */
import type { BareAutoLinkToken } from './token'

const LOCAL_PART = "[\\w.!#$%&'*+/=?^`{|}~-]"
/**
 * A label has 1 to 63 characters, with hyphens only in between.
 */
const DOMAIN_LABEL = String.raw`[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?`
const DOMAIN = String.raw`${DOMAIN_LABEL}(?:\.${DOMAIN_LABEL})*`

/**
 * Sticky, so a match must begin exactly at `lastIndex`. A scheme needs two characters at least:
 * `<a:b>` is no link.
 */
const AUTO_LINK = new RegExp(
  String.raw`<(?:([a-z][a-z\d+.-]{1,31}:[^\0-\x20\x7f<>]*)|(${LOCAL_PART}+@${DOMAIN}))>`,
  'iy',
)

type Address =
  { readonly isLink: true; readonly href: string } | { readonly isLink: false; readonly email: string }

/** Reads an address in angle brackets. */
export function readAutoLink(text: string, index: number): (Address & { readonly end: number }) | null {
  AUTO_LINK.lastIndex = index
  const match = AUTO_LINK.exec(text)
  if (!match) return null
  const [{ length }, href, email = ''] = match
  const end = index + length
  return href === undefined ? { isLink: false, email, end } : { isLink: true, href, end }
}

const HOST = String.raw`(?:[a-z\d\-._~]+\.[a-z]{2,}|[\d.]+|localhost|\[[a-f\d.:]+\])`
const WEB_ADDRESS = new RegExp(
  String.raw`^(?:www\.[a-z_-]+\.[a-z]{2,}|(?:https?|ftp):\/\/${HOST})(?![\w-])[^\s<]*`,
)
/**
 * A full stop may follow only where no further label does: "b.de." gives "b.de", but "b.de_x"
 * gives nothing.
 */
const MAIL_DOMAIN = new RegExp(String.raw`^${DOMAIN}(?=[\s?!,:*~()<>]|\.(?![\w-])|$)`, 'i')

/** A quick test for text that may hold a bare address. */
const BARE_LINK_SIGNS = /www\.|https?:\/\/|ftp:\/\/|@/g
const IS_LOCAL = new RegExp(`^${LOCAL_PART}$`)

/** A place at which a bare address may begin. */
export interface BareLinkCandidate {
  readonly start: number
  /** Of an e-mail address, where its "@" stands. */
  readonly at?: number
}

type BareLink = Pick<BareAutoLinkToken, 'linkType' | 'www' | 'url' | 'email'> & {
  readonly end: number
}

export function findBareLinks(text: string): BareLinkCandidate[] {
  const candidates = Array.from(text.matchAll(BARE_LINK_SIGNS), ({ 0: sign, index }) => {
    if (sign !== '@') return { start: index }
    let start = index
    while (IS_LOCAL.test(text[start - 1] ?? '')) start--
    while (text[start] === '*' || text[start] === '~') start++
    return { start, at: index }
  })
  return candidates.sort((a, b) => a.start - b.start)
}

/** Reads the address that begins at `start` in a text that ends at `end`. */
export function readBareLink(text: string, start: number, end: number, at?: number): BareLink | null {
  if (at !== undefined) {
    const domain = MAIL_DOMAIN.exec(text.slice(at + 1, end))
    if (!domain || start >= at) return null
    const linkEnd = at + 1 + domain[0].length
    return { linkType: 'email', email: text.slice(start, linkEnd), end: linkEnd }
  }
  const address = trimAutoLinkExtent(WEB_ADDRESS.exec(text.slice(start, end))?.[0] ?? '')
  if (!address) return null
  const linkEnd = start + address.length
  return address.startsWith('www.')
    ? { linkType: 'www', www: address, end: linkEnd }
    : { linkType: 'url', url: address, end: linkEnd }
}

/** Whether a bare address may follow this character. */
export const isLinkBoundary = (character: string | undefined): boolean => /^[\s*_~(]$/.test(character ?? '')

/** An address without the punctuation that belongs to the sentence around it. */
function trimAutoLinkExtent(raw: string): string {
  let end = raw.length
  let surplus: number | undefined
  while (end > 0) {
    const last = raw[end - 1] ?? ''
    if (last === ')') {
      surplus ??= countOf(')', raw, end) - countOf('(', raw, end)
      if (surplus-- <= 0) break
      end--
    } else if (last === ';') {
      // Cuts a whole entity such as "&amp;" off the end; any other semicolon stays and ends the
      // trimming.
      let start = end - 2
      while (/[a-z\d]/i.test(raw[start] ?? '')) start--
      if (raw[start] !== '&' || start === end - 2) break
      end = start
    } else if (/[?!.,:*_~]/.test(last)) end--
    else break
  }
  return raw.slice(0, end)
}

function countOf(character: string, text: string, end: number): number {
  let count = 0
  for (
    let index = text.indexOf(character);
    index >= 0 && index < end;
    index = text.indexOf(character, index + 1)
  )
    count++
  return count
}
