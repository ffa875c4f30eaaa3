import { INLINE_FORMATS } from '../config/inlineFormats'
import { emojiDisplayText } from '../utils/emoji'
import { escapeHTML } from '../utils/escape'
import { isTextOfDocument } from './literalHtml'
import { type FormatToken, type InlineToken, isBreakTag, isFormatToken, type LeafToken } from './token'

/** A step of a walk through a tree: each token is entered once and left once, its children in between. */
interface TokenEvent {
  readonly token: InlineToken
  readonly exiting: boolean
}

/** Walks through a tree in document order, without recursion. `descend` decides whether to visit a token's children. */
export function* tokenEvents(
  tokens: readonly InlineToken[],
  descend: (token: InlineToken) => boolean = () => true,
): Generator<TokenEvent> {
  const levels: { readonly list: readonly InlineToken[]; next: number; readonly owner?: InlineToken }[] = [
    { list: tokens, next: 0 },
  ]
  for (let level = levels.at(-1); level; level = levels.at(-1)) {
    const token = level.list[level.next++]
    if (!token) {
      if (level.owner) yield { token: level.owner, exiting: true }
      levels.pop()
      continue
    }
    yield { token, exiting: false }
    if ('children' in token && descend(token)) levels.push({ list: token.children, next: 0, owner: token })
    else yield { token, exiting: true }
  }
}

/** What a reader sees of a token that holds no others. */
function leafTokenToPlainText(token: LeafToken): string {
  switch (token.type) {
    case 'text':
    case 'inline_code':
    case 'inline_diff':
    case 'inline_math':
    case 'super_sub_script':
    case 'footnote_identifier':
    case 'html_escape':
      return token.content
    case 'emoji':
      return emojiDisplayText(token)
    case 'image':
    case 'reference_image':
      return token.attrs.alt
    case 'backlash':
      return token.raw.slice(1)
    case 'auto_link':
      return token.raw.slice(1, -1)
    case 'auto_link_extension':
      return token.raw
    case 'soft_line_break':
    case 'hard_line_break':
      return ' '
    case 'header':
    case 'tail_header':
    case 'hr':
    case 'code_fence':
    case 'multiple_math':
    case 'reference_definition':
      return ''
  }
}

/** A tag that is text, as far as it stands on this side of what it holds. One that breaks the line parts words. */
function tagText({ token, exiting }: TokenEvent): string {
  if (isBreakTag(token)) return exiting ? '' : ' '
  const isText = token.type === 'html_tag' && isTextOfDocument(token)
  return (isText && (exiting ? token.closeTag : token.openTag)) || ''
}

const isLineBreak = ({ type }: InlineToken): boolean =>
  type === 'soft_line_break' || type === 'hard_line_break'

export function tokensToPlainText(tokens: readonly InlineToken[], lineBreak = ' '): string {
  let text = ''
  for (const { token, exiting } of tokenEvents(tokens)) {
    if (exiting || 'children' in token) continue
    text += isLineBreak(token) ? lineBreak : leafTokenToPlainText(token)
  }
  return text
}

/** The same as a label, with the tags that are text. */
export function tokensToLabel(tokens: readonly InlineToken[]): string {
  let label = ''
  for (const event of tokenEvents(tokens)) {
    if ('children' in event.token) label += tagText(event)
    else if (!event.exiting) label += leafTokenToPlainText(event.token)
  }
  return label
}

const UNREAD: readonly InlineToken['type'][] = ['image', 'reference_image', 'inline_math']

/** The words that people count: a picture and a formula have none. */
export function tokensToReadText(tokens: readonly InlineToken[]): string {
  let text = ''
  for (const event of tokenEvents(tokens)) {
    const { token, exiting } = event
    if ('children' in token) text += tagText(event)
    else if (!exiting && !UNREAD.includes(token.type)) text += leafTokenToPlainText(token)
  }
  return text
}

/** Pictures and marks of footnotes are no part of a heading's name. */
const NAMELESS: readonly InlineToken['type'][] = [
  'image',
  'reference_image',
  'footnote_identifier',
  'hard_line_break',
]

/** The text of a heading that its anchors are made from. */
export function tokensToHeadingName(tokens: readonly InlineToken[]): string {
  let name = ''
  for (const { token, exiting } of tokenEvents(tokens))
    if (!exiting && !('children' in token) && !NAMELESS.includes(token.type))
      name += leafTokenToPlainText(token)
  return name
}

export function inlineDiffHtml(marker: string, content: string): string {
  const [tag, kind] = marker[1] === '+' ? ['ins', 'addition'] : ['del', 'deletion']
  return `<${tag} class="idiff ${kind}">${escapeHTML(content)}</${tag}>`
}

/** The tags that show a format in HTML. */
export function formatTags({ type }: FormatToken): readonly [string, string] {
  const [element] = INLINE_FORMATS[type].elements
  return [`<${element}>`, `</${element}>`]
}

/** A label that keeps its emphasis; links and the tags of elements contribute their text only. */
export function tokensToInlineHtml(tokens: readonly InlineToken[]): string {
  let html = ''
  for (const event of tokenEvents(tokens)) {
    const { token, exiting } = event
    if (isFormatToken(token)) html += formatTags(token)[exiting ? 1 : 0]
    else if ('children' in token) html += escapeHTML(tagText(event))
    else if (!exiting) html += leafHtml(token)
  }
  return html
}

function leafHtml(token: LeafToken): string {
  switch (token.type) {
    case 'inline_diff':
      return inlineDiffHtml(token.marker, token.content)
    case 'inline_code':
      return `<code>${escapeHTML(token.content)}</code>`
    case 'super_sub_script': {
      const tag = token.marker === '^' ? 'sup' : 'sub'
      return `<${tag}>${escapeHTML(token.content)}</${tag}>`
    }
    default:
      return escapeHTML(leafTokenToPlainText(token))
  }
}
