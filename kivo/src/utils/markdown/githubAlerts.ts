import { matchGithubAlertMarker } from '../githubAlert'
import { trimBlankStart } from './blanks'
import { pairedTags } from './htmlTags'
import { labelOfDefinition } from './referenceDefinition'
import type { BlockToken, GithubAlertToken, QuoteToken } from './tokens'

/** Follows a stretch of HTML in the list of elements that are open. */
export function trackHtmlParents(html: string, parents: string[]): void {
  for (const { name, isEnd } of pairedTags(html)) {
    if (!isEnd) parents.push(name)
    else if (parents.includes(name)) parents.length = parents.lastIndexOf(name)
  }
}

/** Marker lines with an empty one below them, both quoted. */
const SEPARATE_MARKER = /^(?: {0,3}>[ \t]*\n)*[^[\r\n]*\[.*\n {0,3}>[ \t]*(?:\n|$)/

/**
 * Turns the quotes of a document that begin with a marker into alerts. Quotes inside other blocks or HTML stay. `parents`
 * are the elements that are open before the tokens, and afterwards those that are open behind them.
 */
export function readGithubAlerts(
  tokens: readonly BlockToken[],
  textBlock: (text: string) => BlockToken,
  parents: string[],
): BlockToken[] {
  let labels: ReadonlySet<string> | undefined
  return tokens.map((token) => {
    if (token.type === 'html') trackHtmlParents(token.text, parents)
    if (token.type !== 'blockquote' || parents.length > 0) return token
    const alert = alertOf(token, textBlock)
    if (!alert) return token
    // A marker is a link where the document defines its label.
    labels ??= new Set(definedLabels(tokens))
    if (labels.has(`!${alert.meta.type.toLowerCase()}`)) return token
    return { ...alert, charsToEnd: token.charsToEnd }
  })
}

function alertOf(
  { raw, tokens }: QuoteToken,
  textBlock: (text: string) => BlockToken,
): GithubAlertToken | null {
  const [first, ...body] = tokens
  if (first?.type !== 'paragraph') return null
  const [marker = '', ...lines] = first.text.split('\n')
  const type = matchGithubAlertMarker(marker)
  if (!type) return null
  const rest = lines.join('\n')
  if (rest) {
    // Only its indentation keeps some text from beginning a block.
    const text = trimBlankStart(rest)
    body.unshift(/^(?: {4}|\t)/.test(rest) ? textBlock(text) : { type: 'paragraph', raw: rest, text })
  }
  const isSeparate = SEPARATE_MARKER.test(raw)
  const isFilled = body.some((token) => token.type !== 'def')
  // An alert without content differs from a quote of the marker's text by the empty line.
  if (!isFilled && !(isSeparate && body.length === 0)) return null
  return {
    type: 'githubAlert',
    raw,
    meta: {
      type,
      ...(marker !== `[!${type}]` && { marker }),
      ...(isSeparate && isFilled && { blankLineAfterMarker: true }),
    },
    tokens: body,
  }
}

const definedLabels = (tokens: readonly BlockToken[]): string[] =>
  tokens.flatMap((token) => {
    if (token.type === 'list') return token.items.flatMap((item) => definedLabels(item.tokens))
    if ('tokens' in token) return definedLabels(token.tokens)
    return token.type === 'def' ? labelOfDefinition(token.text).trim().toLowerCase() : []
  })
