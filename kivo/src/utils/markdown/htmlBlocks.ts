/** What begins a block of HTML, and what its last line holds: without `end` that is the line above a blank one. */
interface HtmlBlockRule {
  readonly start: RegExp
  readonly end?: RegExp
  /** Whether it can stand right below a line of text. */
  readonly interruptsParagraph: boolean
}

/** Elements whose tags begin a block wherever they stand at the start of a line. */
const BLOCK_ELEMENTS =
  'address|article|aside|base|basefont|blockquote|body|caption|center|col|colgroup|dd|details|dialog|dir|div|dl|dt|' +
  'fieldset|figcaption|figure|footer|form|frame|frameset|h[1-6]|head|header|hr|html|iframe|legend|li|link|main|menu|' +
  'menuitem|meta|nav|noframes|ol|optgroup|option|p|param|search|section|summary|table|tbody|td|tfoot|th|thead|title|' +
  'tr|track|ul'

const ATTRIBUTE = String.raw`[ \t]+[a-z_:][\w.:-]*(?:[ \t]*=[ \t]*(?:"[^"]*"|'[^']*'|[^ \t"'=<>\`]+))?`
/** A complete tag of any element, alone on its line. */
const ONE_TAG = new RegExp(
  `^<(?:[a-z][a-z\\d-]*(?:${ATTRIBUTE}){0,999}[ \\t]*/?|/[a-z][a-z\\d-]*[ \\t]*)>[ \\t]*$`,
  'i',
)

const RULES: readonly HtmlBlockRule[] = [
  {
    start: /^<(?:script|pre|style|textarea)(?:[ \t>]|$)/i,
    end: /<\/(?:script|pre|style|textarea)>/i,
    interruptsParagraph: true,
  },
  { start: /^<!--/, end: /-->/, interruptsParagraph: true },
  { start: /^<\?/, end: /\?>/, interruptsParagraph: true },
  { start: /^<![a-z]/i, end: />/, interruptsParagraph: true },
  { start: /^<!\[CDATA\[/, end: /\]\]>/, interruptsParagraph: true },
  {
    start: new RegExp(`^</?(?:${BLOCK_ELEMENTS})(?:[ \\t]|/?>|$)`, 'i'),
    interruptsParagraph: true,
  },
  { start: ONE_TAG, interruptsParagraph: false },
]

/** The lines that begin HTML which lacks its end: it would take in all that follows. */
export function linesOfOpenHtml(lines: readonly string[]): number[] {
  const lastLines = new Map<RegExp, number>()
  return [...lines.keys()].filter((index) => {
    const end = htmlBlockRule(lines[index]?.replace(/^ {0,3}/, '') ?? '')?.end
    if (!end) return false
    const last = lastLines.get(end) ?? lines.findLastIndex((line) => end.test(line))
    lastLines.set(end, last)
    return last < index
  })
}

/** Whether a block of HTML lacks its end. */
export const isOpenHtml = (text: string): boolean => endOfHtml(text)?.test(text) === false

/** Whether a block of HTML holds its own end, as a comment does: what stands in the next line is another block. */
export const isClosedHtml = (text: string): boolean => endOfHtml(text)?.test(text) === true

function endOfHtml(text: string): RegExp | undefined {
  const [line = ''] = text.split('\n', 1)
  return htmlBlockRule(line.replace(/^ {0,3}/, ''))?.end
}

/** The rule by which a line begins a block of HTML. */
export const htmlBlockRule = (line: string): HtmlBlockRule | undefined =>
  line.startsWith('<') ? RULES.find(({ start }) => start.test(line)) : undefined
