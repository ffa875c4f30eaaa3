import { DIAGRAM_TYPES } from '../config/blockKinds'
import { escapeHTML } from '../utils/escape'
import { firstWordOfInfo } from '../utils/fence'
import { ColouredCode } from '../utils/highlight/colouredCode'
import { LANGUAGES, languageOfInfo } from '../utils/highlight/languages'
import { readColours } from '../utils/highlight/readColours'
import type { BlockToken, CodeToken } from '../utils/markdown/tokens'
import { decodeMarkdownString } from '../utils/markdownEscape'

/** Milliseconds for all code of a document. As a rule, a megabyte takes one second. */
const TIME_LIMIT = 30_000
/** Code that takes long does not hold up the other code. */
const AT_ONCE = 5

/** The HTML of code that has colours. */
export type HighlightedCode = ReadonlyMap<CodeToken, string>

/** The language of a code block in its author's words. */
export const writtenLanguage = ({ lang }: CodeToken): string => decodeMarkdownString(firstWordOfInfo(lang))

/** Colours all code of a document. What takes too long to read stays as it is. */
export async function highlightCode(tokens: readonly BlockToken[]): Promise<HighlightedCode> {
  const highlighted = new Map<CodeToken, string>()
  const giveUp = performance.now() + TIME_LIMIT
  // Each of the loops takes the next one from here.
  const waiting = codeIn(tokens).values()
  const highlightWaiting = async (): Promise<void> => {
    for (const token of waiting) {
      const lang = writtenLanguage(token)
      if (!lang || DIAGRAM_TYPES.some((type) => type === lang)) continue
      const language = languageOfInfo(lang)
      if (LANGUAGES.has(language)) highlighted.set(token, await highlight(token.text, language, giveUp))
      else console.warn(`Unable to find grammar for "${lang}".`)
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, highlightWaiting))
  return highlighted
}

const codeIn = (tokens: readonly BlockToken[]): CodeToken[] =>
  tokens.flatMap((token) => {
    if (token.type === 'code') return token
    if (token.type === 'list') return token.items.flatMap((item) => codeIn(item.tokens))
    return 'tokens' in token ? codeIn(token.tokens) : []
  })

async function highlight(code: string, language: string, giveUp: number): Promise<string> {
  const coloured = new ColouredCode(code)
  const nextStep = () => (performance.now() < giveUp ? coloured.nextStep(Infinity) : null)
  for (let step = nextStep(); step; step = nextStep())
    coloured.takeColours(step, await readColours(step.code, language))
  return colouredHtml(coloured)
}

function colouredHtml({ text, lines }: ColouredCode): string {
  let html = ''
  let start = 0
  let around: readonly string[] = []
  for (const { length, classes } of lines.flatMap(({ runs }) => runs)) {
    const names = classes ? classes.split('\n') : []
    const differing = names.findIndex((name, depth) => name !== around[depth])
    const shared = differing < 0 ? names.length : differing
    const opened = names.slice(shared).map((name) => `<span class="${escapeHTML(name)}">`)
    html += '</span>'.repeat(around.length - shared) + opened.join('')
    html += escapeHTML(text.slice(start, start + length))
    around = names
    start += length
  }
  return html + '</span>'.repeat(around.length)
}
