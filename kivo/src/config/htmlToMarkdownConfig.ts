import type { Options } from 'turndown'
import { CLASS_NAMES } from './classNames'
import { ELEMENTS_IN_MARKDOWN } from './inlineFormats'

/** Markdown has no marks for these, or not everywhere. */
export const WRITTEN_AS_HTML: readonly string[] = ['u', 'ruby', 'rt', 'sub', 'sup', ...ELEMENTS_IN_MARKDOWN]

/** Turndown marks the elements that start a line of their own. */
interface VisitedElement extends HTMLElement {
  readonly isBlock?: boolean
}

/** What elements without content leave behind, first match first. */
const LINE_BREAKS = [
  [CLASS_NAMES.PK_SOFT_LINE_BREAK, '\n'],
  [CLASS_NAMES.PK_HARD_LINE_BREAK, '  \n'],
  [CLASS_NAMES.PK_HARD_LINE_BREAK_SPACE, ''],
] as const

export const DEFAULT_HTML_TO_MARKDOWN_CONFIG: Readonly<Options> = {
  headingStyle: 'atx',
  hr: '---',
  bulletListMarker: '-',
  codeBlockStyle: 'fenced',
  fence: '```',
  linkStyle: 'inlined',
  linkReferenceStyle: 'full',
  blankReplacement(_content, element: VisitedElement) {
    const lineBreak = LINE_BREAKS.find(([className]) => element.classList.contains(className))
    if (lineBreak) return lineBreak[1]
    return element.isBlock ? '\n\n' : ''
  },
}
