/** An element of MathML. Only the innermost ones have a text. */
interface MathElement {
  readonly name: string
  /**
   * The raw text between name and bracket, never split up: later checks search it for exact
   * spellings such as form="prefix" with double quotes.
   */
  readonly attributes: string
  readonly children: MathElement[]
  readonly text: string
}

/** What has more than anybody writes stays as it is. */
const DEEPEST = 100
/**
 * Counted as rows times the widest row, before short rows are filled up.
 */
const MOST_CELLS = 10_000
const WIDEST_GAP = 20

/**
 * Takes each tag together with the text behind it, up to the next tag. Names with a prefix do not
 * match.
 */
const TAG = /<(\/?)([a-z]+)([^<>]*?)(\/?)>([^<]*)/g
const CHARACTERS: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

/** Operators with a name in Writer's language, where they need something on both sides. */
const OPERATORS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    '+': '+',
    '-': '-',
    '−': '-',
    '±': '+-',
    '∓': '-+',
    '×': 'times',
    '⋅': 'cdot',
    '·': 'cdot',
    '÷': 'div',
    '=': '=',
    '≠': '<>',
    '<': '<',
    '>': '>',
    '≤': '<=',
    '≥': '>=',
    '≈': 'approx',
    '∈': 'in',
    '→': 'toward',
  }),
)
/**
 * These can stand before a single operand, so a row puts no empty group in front of them.
 */
const SIGNS = ['+', '-', '+-', '-+']
/** Stand apart from what is beside them, as the named ones do. */
const LOOSE = /^(?![|¬∀∃∄∇∂∅])[\p{Sm}\u2190-\u21ff\u27f0-\u27ff\u2900-\u297f:]+$/u

/** Act on what follows. */
const LARGE: ReadonlyMap<string, string> = new Map(
  Object.entries({
    '∑': 'sum',
    '∏': 'prod',
    '∐': 'coprod',
    '∫': 'int',
    '∬': 'iint',
    '∭': 'iiint',
    '∮': 'lint',
    '∯': 'llint',
    '∰': 'lllint',
  }),
)

/** Above or below a letter, and what stretches over more. */
const ACCENTS: ReadonlyMap<string, readonly [narrow: string, wide: string]> = new Map(
  Object.entries({
    '\u0302': ['hat', 'widehat'],
    '\u0303': ['tilde', 'widetilde'],
    '\u20d7': ['vec', 'widevec'],
    '‾': ['bar', 'overline'],
    '¯': ['overline', 'overline'],
    _: ['underline', 'underline'],
    '\u0332': ['underline', 'underline'],
    '\u0307': ['dot', 'dot'],
    '\u0308': ['ddot', 'ddot'],
    '\u20db': ['dddot', 'dddot'],
    '\u0301': ['acute', 'acute'],
    '\u0300': ['grave', 'grave'],
    '\u0306': ['breve', 'breve'],
    '\u030c': ['check', 'check'],
    '\u030a': ['circle', 'circle'],
  }),
)
const BRACES: ReadonlyMap<string, string> = new Map(Object.entries({ '⏞': 'overbrace', '⏟': 'underbrace' }))

/**
 * The empty key is for a side without a bracket. A bracket that is not here makes the row fall
 * back to writing its elements one by one.
 */
const BRACKETS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    '': 'none',
    '(': '(',
    ')': ')',
    '[': '[',
    ']': ']',
    '{': 'lbrace',
    '}': 'rbrace',
    '⟨': 'langle',
    '⟩': 'rangle',
    '⌊': 'lfloor',
    '⌋': 'rfloor',
    '⌈': 'lceil',
    '⌉': 'rceil',
    '|': 'lline',
    '∣': 'lline',
    '∥': 'ldline',
    '‖': 'ldline',
  }),
)

/**
 * Only the pairs whose names do not differ by a first "l" and "r", as lbrace and rbrace do.
 */
const CLOSING: Readonly<Record<string, string>> = { '(': ')', '[': ']' }
const HIGH = ['mfrac', 'mtable', 'msqrt', 'mroot', 'munderover']

/**
 * A formula in MathML, as it stands in an OpenDocument file, with the same in Writer's own language beside it. From MathML
 * Writer makes another formula: what follows a fraction gets below its line, accents become circles.
 */
export function withWriterFormula(formula: string): string {
  const start = formula.indexOf('<math')
  const [opening = ''] = /^<math[^<>]*>/.exec(formula.slice(start)) ?? []
  const end = formula.lastIndexOf('</math>')
  const content = formula.slice(start + opening.length, end)
  const elements = read(content)
  if (!elements) return formula
  // Escaped last, on the finished text, because operators of the language hold these characters
  // too: "<=" goes into the file as "&#60;=".
  const text = row(elements).replace(/[&<>]/g, (character) => `&#${character.charCodeAt(0)};`)
  const annotation = `<annotation encoding="StarMath 5.0">${text}</annotation>`
  // The MathML stays as it was, within one mrow, since the annotation has to follow a single
  // element.
  return `${formula.slice(0, start)}${opening}<semantics><mrow>${content}</mrow>${annotation}</semantics></math>`
}

/**
 * Builds the tree with a stack whose lowest entry is the nameless root. Gives null once a hundred
 * elements are open within one another, which also bounds the recursion of everything that walks
 * the tree later.
 */
function read(xml: string): readonly MathElement[] | null {
  const root: MathElement = { name: '', attributes: '', children: [], text: '' }
  const open = [root]
  for (const [, slash, name = '', attributes = '', isEmpty, text = ''] of xml.matchAll(TAG)) {
    if (slash) {
      // The names are not compared, so this relies on balanced tags. Text behind an end tag is
      // dropped.
      open.pop()
      continue
    }
    // Decoded here, so that the maps of signs find their keys: "&#8722;" has to be "−" to be known
    // as a minus.
    const element: MathElement = { name, attributes, children: [], text: decoded(text) }
    open.at(-1)?.children.push(element)
    if (!isEmpty) open.push(element)
    if (open.length > DEEPEST) return null
  }
  return root.children
}

/**
 * Names that are not among the five known ones stay as they are written.
 */
const decoded = (text: string): string =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (all, decimal?: string, hex?: string, name = '') =>
    decimal || hex
      ? String.fromCodePoint(Number.parseInt(decimal ?? hex ?? '', decimal ? 10 : 16))
      : (CHARACTERS[name] ?? all),
  )

/**
 * Makes one operand of an element. A missing one becomes an empty group, so the command before it
 * still has its operand, and a lone "∑" becomes "{sum {}}", as it acts on what follows.
 */
const group = (element: MathElement | undefined): string => {
  if (!element) return '{}'
  return `{${written(element)}${LARGE.has(element.text) ? ' {}' : ''}}`
}

/** Within quotation marks nothing means anything but these and backslashes. */
const literal = (text: string): string => `"${text.replaceAll('"', '”').replaceAll('\\', '∖')}"`

/** The operator that an element is, or that has scripts. */
const core = (element: MathElement | undefined): MathElement | undefined =>
  element && /^m(?:sub|sup|under|over)/.test(element.name) ? core(element.children[0]) : element

/**
 * Looks at the element itself, not at its core: an operator with scripts is written as an operand.
 */
const isOperator = (element: MathElement | undefined): boolean =>
  element?.name === 'mo' && OPERATORS.has(element.text)
/**
 * A function such as "sin" or "lim", also with scripts: an operator whose text begins with two
 * letters.
 */
const isNamed = (element: MathElement | undefined): boolean => {
  const { name = '', text = '' } = core(element) ?? {}
  return name === 'mo' && /^\p{L}{2}/u.test(text)
}
/**
 * What needs a gap beside a function name. A group that begins with a bracket does not, as in
 * "sin(x)".
 */
const isWord = (element: MathElement | undefined): boolean =>
  element !== undefined && !['mo', 'mspace'].includes(element.name) && !isBracket(element.children[0])
const isBracket = (element: MathElement | undefined): boolean => / form="/.test(element?.attributes ?? '')

/** Elements beside one another. */
function row(elements: readonly MathElement[]): string {
  // A bracket on one side only is enough: a brace before cases gives "left lbrace {…} right none".
  const [first, last] = [elements[0], elements.at(-1)]
  const isOpened = isStretched(first, 'prefix')
  const isClosed = isStretched(last, 'postfix')
  if (isOpened || isClosed) {
    const inside = elements.slice(isOpened ? 1 : 0, isClosed ? -1 : undefined)
    const [left, right] = [isOpened ? first?.text : '', isClosed ? last?.text : ''].map((text) =>
      BRACKETS.get(text ?? ''),
    )
    // Upright lines have the same sign on both sides, and the map knows the left name only, so
    // "lline" becomes "rline" here.
    if (left && right) return bracketed(left, inside, right.replace(/^l(?=d?line)/, 'r'))
  }
  const parts: string[] = []
  // Whether something stands since the last operator. "= b" becomes "{} = b", "a =" becomes "a =
  // {}", and "a = − b" needs nothing: "a = - b".
  let hasOperand = false
  for (const [index, element] of elements.entries()) {
    const next = elements[index + 1]
    if (isOperator(element)) {
      const sign = OPERATORS.get(element.text) ?? ''
      if (!hasOperand && !SIGNS.includes(sign)) parts.push('{}')
      parts.push(sign)
      hasOperand = false
      continue
    }
    // The grave accent is a thin gap of the language: "2 sin x" keeps its words apart although the
    // name is quoted.
    if (isNamed(element) && isWord(elements[index - 1])) parts.push('`')
    parts.push(written(element))
    if (isNamed(element) && isWord(next)) parts.push('`')
    const { name = '', text = '' } = core(element) ?? {}
    // Without anything behind it, a large operator would take the next operator for its operand,
    // or find none. Its scripts do not matter here, as the core is asked.
    if (name === 'mo' && LARGE.has(text) && (!next || isOperator(next))) parts.push('{}')
    hasOperand = true
  }
  if (!hasOperand) parts.push('{}')
  return parts.join(' ')
}

/** Around a single line, stretched brackets would be thin and high. */
function bracketed(left: string, inside: readonly MathElement[], right: string): string {
  // "(" needs ")", and "lbrace" needs "rbrace". A half-open interval such as "[0, 1)" is no pair
  // and always gets the form with left and right, which allows unlike brackets.
  const isPair = right === (CLOSING[left] ?? left.replace(/^l/, 'r'))
  return isPair && !inside.some(isHigh)
    ? `${left} ${row(inside)} ${right}`
    : `left ${left} {${row(inside)}} right ${right}`
}

const isHigh = ({ name, text, children }: MathElement): boolean =>
  HIGH.includes(name) || LARGE.has(text) || children.some(isHigh)

const isStretched = (element: MathElement | undefined, form: string): boolean =>
  element?.name === 'mo' &&
  element.attributes.includes('stretchy="true"') &&
  element.attributes.includes(`form="${form}"`)

/** An element that stands alone. */
function written(element: MathElement): string {
  const { name, attributes, children, text } = element
  const [base, second, third] = children
  switch (name) {
    case 'mi':
      // Ignoring case lets Greek capitals through the first test, so the second one sends them to
      // the quoted form, with all names of several letters.
      return /^[a-zα-ωϑϕϖϰϱϵ]$/iu.test(text) && !/[Α-Ω]/.test(text) ? text : literal(text)
    case 'mn':
      return /^\d+(?:\.\d+)?$/.test(text) ? text : literal(text)
    case 'mo':
      return LARGE.get(text) ?? apart(element, literal(text))
    case 'mtext':
      return literal(text.trim())
    case 'mspace':
      return space(Number.parseFloat(/width="([^"]*)/.exec(attributes)?.[1] ?? ''))
    case 'mfrac':
      return attributes.includes('linethickness="0"')
        ? `binom ${group(base)} ${group(second)}`
        : `{${group(base)} over ${group(second)}}`
    case 'msqrt':
      return `sqrt {${row(children)}}`
    case 'mroot':
      // MathML has the radicand first, this language the index: the cube root of x is "nroot {3}
      // {x}".
      return `nroot ${group(second)} ${group(base)}`
    case 'msub':
      return `${scripted(base)} _ ${group(second)}`
    case 'msup':
      return `${scripted(base)} ^ ${group(second)}`
    case 'msubsup':
      return `${scripted(base)} _ ${group(second)} ^ ${group(third)}`
    case 'munder':
      return marked(element, 'csub')
    case 'mover':
      return marked(element, 'csup')
    case 'munderover':
      return apart(base, `${scripted(base)} csub ${group(second)} csup ${group(third)}`)
    case 'mphantom':
      return `phantom {${row(children)}}`
    case 'mtable':
      return table(children)
    case 'mstyle': {
      // An empty style gives an empty string, not null, and must go on to the group as well.
      const letters = lettersOf(element)
      return letters ? literal(letters) : `{${row(children)}}`
    }
    default:
      return `{${row(children)}}`
  }
}

/** A word in another type, which has an element for each of its letters. */
function lettersOf({ name, text, children }: MathElement): string | null {
  if (name === 'mi') return text
  if (name !== 'mstyle' && name !== 'mrow') return null
  const letters = children.map(lettersOf)
  return letters.includes(null) ? null : letters.join('')
}

/** What a sign has become, with the room around it that the sign has. */
const apart = (sign: MathElement | undefined, text: string): string =>
  sign?.name === 'mo' && LOOSE.test(sign.text) && !LARGE.has(sign.text) && !isBracket(sign)
    ? `\` ${text} \``
    : text

/**
 * Half an em for each wide gap: "1em" gives two, "0.167em" a thin one. Negative widths, and
 * missing ones, which are not a number, give nothing.
 */
const space = (width: number): string =>
  width >= 0.5 ? '~'.repeat(Math.min(Math.round(width * 2), WIDEST_GAP)) : width > 0 ? '`' : ''

/**
 * An operator stays without braces and without the room around it. Where that room is wanted, the
 * caller puts it around sign and scripts together.
 */
const scripted = (base: MathElement | undefined): string =>
  base?.name === 'mo' ? (LARGE.get(base.text) ?? literal(base.text)) : group(base)

function marked(element: MathElement, place: 'csub' | 'csup'): string {
  const [base, mark] = element.children
  const sign = mark?.text ?? ''
  // The order of these cases matters. First the mark is a brace itself, still without a label;
  // then the base is such a braced element, and the mark is its label: "{{x} overbrace {n}}". Only
  // after that come accents and ordinary scripts.
  const brace = BRACES.get(sign)
  if (brace) return `{${group(base)} ${brace} {}}`
  const inner = BRACES.get(base?.children[1]?.text ?? '')
  if (inner) return `{${group(base?.children[0])} ${inner} ${group(mark)}}`
  const accent = ACCENTS.get(sign)
  // A base with a single character gets the narrow form, "{hat {x}}". A group has no such text of
  // its own and gets the wide one.
  if (accent) return `{${accent[base?.text.length === 1 ? 0 : 1]} ${group(base)}}`
  return apart(base, `${scripted(base)} ${place} ${group(mark)}`)
}

function table(rows: readonly MathElement[]): string {
  // Every row needs as many cells as the others.
  const widest = rows.reduce((most, { children }) => Math.max(most, children.length), 0)
  // One very wide row among many short ones would multiply into a huge text. Beyond the limit,
  // rows keep their own lengths.
  const width = rows.length * widest > MOST_CELLS ? 0 : widest
  // A missing cell is written as an empty one. Left and right alignment are kept, and others are
  // left to the default.
  const cell = (cell: MathElement | undefined) => {
    const [, side = ''] = /columnalign="(l|r)/.exec(cell?.attributes ?? '') ?? []
    return `${side && `align${side} `}{${row(cell?.children ?? [])}}`
  }
  const lines = rows.map(({ children }) =>
    Array.from({ length: Math.max(width, children.length) }, (_, column) => cell(children[column])).join(
      ' # ',
    ),
  )
  // Two rows of two cells become "matrix {{a} # {b} ## {c} # {d}}".
  return `matrix {${lines.join(' ## ')}}`
}
