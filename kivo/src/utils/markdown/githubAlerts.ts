import type { Lexer, Token, Tokens } from 'marked'
import { VOID_HTML_TAGS } from '../../config/htmlTags'
import { matchGithubAlertMarker } from '../githubAlert'
import type { GithubAlertToken } from './tokens'

const HTML_TAG = /<!--[\s\S]*?(?:-->|$)|<(\/?)([a-z][\w:-]*)((?:[^"'<>]|"[^"]*"|'[^']*')*)>/gi

/** Follows a stretch of HTML in the list of elements that are open. */
export function trackHtmlParents(html: string, parents: string[]): void {
  for (const [, slash, tag = '', attributes = ''] of html.matchAll(HTML_TAG)) {
    const name = tag.toLowerCase()
    if (!name || VOID_HTML_TAGS.has(name) || attributes.endsWith('/')) continue
    if (!slash) parents.push(name)
    else if (parents.includes(name)) parents.length = parents.lastIndexOf(name)
  }
}

/** Turns the quotes of a document that begin with a marker into alerts. Quotes inside other blocks or HTML stay. */
export function readGithubAlerts(tokens: Token[], lexer: Lexer): void {
  const parents: string[] = []
  tokens.forEach((token, index) => {
    if (token.type === 'html') trackHtmlParents(token.raw, parents)
    if (token.type !== 'blockquote' || parents.length > 0) return
    const alert = alertOf(token, lexer)
    if (alert) tokens[index] = alert
  })
}

function alertOf({ raw, text, tokens = [] }: Tokens.Generic, lexer: Lexer): GithubAlertToken | null {
  const markerIndex = tokens.findIndex((token) => token.type !== 'space')
  const paragraph = tokens[markerIndex]
  if (paragraph?.type !== 'paragraph') return null
  const [marker = '', ...lines] = paragraph.raw.split('\n')
  const type = matchGithubAlertMarker(marker)
  if (!type || isLink(`!${type.toLowerCase()}`, lexer)) return null

  const rest = lines.join('\n')
  const body = tokens.slice(markerIndex + 1)
  if (rest.trim()) body.unshift({ type: 'paragraph', raw: rest, text: rest, tokens: lexer.inline(rest) })
  const isFilled = body.some((token) => token.type !== 'def' && token.raw.trim())
  if (!isFilled && !isBegun(text, body)) return null
  const isSeparate = isFilled && body[0]?.type === 'space'
  return {
    type: 'githubAlert',
    raw,
    text,
    meta: {
      type,
      ...(marker !== `[!${type}]` && { marker }),
      ...(isSeparate && { blankLineAfterMarker: true }),
    },
    tokens: body,
  }
}

/** An alert without content is told from a quote of the marker's text by an empty line that is quoted below it. */
const isBegun = (text: string, body: readonly Token[]) =>
  text.endsWith('\n') && body.every(({ type }) => type === 'space')

/** A marker is a link where the document defines its label. */
const isLink = (label: string, { tokens }: Lexer) => Object.hasOwn(tokens.links, label)
