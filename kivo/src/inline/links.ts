import { MAX_LABEL_LENGTH } from '../utils/markdown/referenceDefinition'
import { splitBackslashes } from './characters'
import { LinkTailReader } from './linkTail'
import { tokensToPlainText } from './projections'
import { normalizeReferenceLabel } from './references'
import type {
  ImageToken,
  InlineLabels,
  InlineToken,
  LinkToken,
  ReferenceImageToken,
  ReferenceLinkToken,
  TokenBase,
} from './token'

/** A "[" or "![" that may turn out to begin a link or an image. */
export interface BracketOpener {
  readonly start: number
  readonly textStart: number
  readonly isImage: boolean
  /** How many tokens and delimiter runs stand before it. */
  readonly firstToken: number
  readonly firstRun: number
  /** Whether another bracket opens inside, with which the text is no label. */
  holdsBracket: boolean
}

type OpenLabel = Pick<BracketOpener, 'textStart' | 'holdsBracket'>

/** What the text or the image between brackets leads to. `end` is the end of the whole link. */
type LinkTarget =
  | { readonly hrefAndTitle: string; readonly href: string; readonly title: string; readonly end: number }
  | { readonly label: string; readonly isFullLink: boolean; readonly end: number }

const LABEL = /^(?:\\[\s\S]|[^[\]\\])+$/

/** Decides by what follows a closing bracket whether it ends a link or an image. */
export class LinkReader {
  private readonly tails: LinkTailReader

  constructor(
    private readonly text: string,
    private readonly labels: InlineLabels,
  ) {
    this.tails = new LinkTailReader(text)
  }

  /** The target of the brackets that close at `closer`; null when they are text. */
  read(opener: OpenLabel, closer: number): LinkTarget | null {
    const tail = this.text[closer + 1] === '(' ? this.tails.read(closer + 2) : null
    if (!tail) return this.labels.size > 0 ? this.readReference(opener, closer) : null
    const { href, title, end } = tail
    return { hrefAndTitle: this.text.slice(closer + 2, end), href, title, end: end + 1 }
  }

  private readReference({ textStart, holdsBracket }: OpenLabel, closer: number): LinkTarget | null {
    const second = this.readLabel(closer + 1)
    const isFullLink = second !== null && second !== ''
    if (!isFullLink && holdsBracket) return null
    const label = isFullLink ? second : this.text.slice(textStart, closer)
    if (label.length > MAX_LABEL_LENGTH || !LABEL.test(label)) return null
    if (!this.labels.has(normalizeReferenceLabel(label))) return null
    return { label, isFullLink, end: closer + 1 + (second === null ? 0 : second.length + 2) }
  }

  /** The text of the bracket pair that starts at `start`; null when there is none, or when it holds another bracket. */
  private readLabel(start: number): string | null {
    const { text } = this
    if (text[start] !== '[') return null
    for (let index = start + 1; index < text.length; index++) {
      if (text[index] === ']') return text.slice(start + 1, index)
      if (text[index] === '[') return null
      if (text[index] === '\\') index++
    }
    return null
  }
}

export function linkToken(
  { raw, range }: TokenBase,
  anchor: string,
  target: LinkTarget,
  children: InlineToken[],
): LinkToken | ReferenceLinkToken {
  const backlash = { first: '', second: '' }
  if ('label' in target) {
    const { label, isFullLink } = target
    return { type: 'reference_link', raw, range, anchor, label, isFullLink, backlash, children }
  }
  const { hrefAndTitle, href, title } = target
  return {
    type: 'link',
    raw,
    range,
    marker: '[',
    anchor,
    hrefAndTitle,
    href,
    title,
    backlash,
    children,
  }
}

export function imageToken(
  { raw, range }: TokenBase,
  description: string,
  target: LinkTarget,
  children: readonly InlineToken[],
): ImageToken | ReferenceImageToken {
  const [alt, first] = splitBackslashes(description)
  const plainAlt = tokensToPlainText(children, '\n')
  if ('label' in target) {
    const { label, isFullLink } = target
    return {
      type: 'reference_image',
      raw,
      range,
      alt,
      backlash: { first, second: '' },
      attrs: { alt: plainAlt },
      label,
      isFullLink,
    }
  }
  const { href: src, title, hrefAndTitle } = target
  const [srcAndTitle, second] = splitBackslashes(hrefAndTitle)
  return {
    type: 'image',
    raw,
    range,
    marker: '![',
    alt,
    backlash: { first, second },
    srcAndTitle,
    src,
    title,
    attrs: { src, title, alt: plainAlt },
  }
}
