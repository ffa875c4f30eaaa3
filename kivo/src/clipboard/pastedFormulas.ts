/** Signs above letters, by their names in TeX. Some pages have those that combine with a letter. */
const ACCENTS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    hat: '^ˆ\u0302',
    tilde: '~˜\u0303',
    bar: 'ˉ¯\u0304',
    overline: '‾\u0305',
    vec: '\u20d7',
    dot: '˙\u0307',
    ddot: '¨\u0308',
  }).flatMap(([name, signs]) => [...signs].map((sign) => [sign, name] as const)),
)

const ALPHABETS: ReadonlyMap<string, string> = new Map(
  Object.entries({ bold: 'mathbf', 'double-struck': 'mathbb', script: 'mathcal', fraktur: 'mathfrak' }),
)

const EXPORTED = '.katex[aria-label]:not(:has(math))'

/**
 * Formulas come in MathML or with their source. Pages that draw them by themselves have the MathML beside the drawing, which
 * they hide from screen readers then. Exports of this editor name their drawings by the source.
 */
export function restoreFormulas(body: Element): void {
  const formulas = ['math', '[data-latex]', EXPORTED].flatMap((kind) => [...body.querySelectorAll(kind)])
  for (const formula of formulas) {
    if (!body.contains(formula)) continue
    const isBlock =
      /^(?:block|true)$/.test(formula.getAttribute('display') ?? '') || formula.matches('.katex-display > *')
    const source =
      formula.querySelector('annotation[encoding="application/x-tex"]')?.textContent ??
      formula.getAttribute('data-latex') ??
      // That of another one says in words how it sounds.
      (formula.localName === 'math' ? null : formula.ariaLabel) ??
      toTex(formula)
    const code = body.ownerDocument.createElement(isBlock ? 'pre' : 'code')
    code.className = isBlock ? 'multiple-math' : 'inline-math'
    code.textContent = source.trim()
    removeDrawing(formula.parentElement)
    formula.replaceWith(code)
  }
}

/** A formula has an element of its own beside its drawing. */
function removeDrawing(holder: Element | null): void {
  const besides = [...(holder?.parentElement?.childNodes ?? [])].filter((node) => node !== holder)
  if (besides.every((node) => node instanceof Element && node.matches('[aria-hidden=true]')))
    for (const drawing of besides) drawing.remove()
}

/** Other letters and signs are the same in TeX. */
function toTex(element: Element): string {
  const parts = [...element.children].map(toTex)
  const [base = '', second = '', third = ''] = parts
  const owner = (element.firstElementChild?.childElementCount ?? 0) > 1 ? `{${base}}` : base
  switch (element.localName) {
    case 'mover':
    case 'msup': {
      const accent = ACCENTS.get(second)
      return accent ? `\\${accent}{${base}}` : `${owner}^{${second}}`
    }
    case 'munder':
    case 'msub':
      return `${owner}_{${second}}`
    case 'msubsup':
    case 'munderover':
      return `${owner}_{${second}}^{${third}}`
    case 'mfrac':
      return parseFloat(element.getAttribute('linethickness') ?? '1') === 0
        ? `{${base} \\atop ${second}}`
        : `\\frac{${base}}{${second}}`
    case 'msqrt':
      return `\\sqrt{${parts.join('')}}`
    case 'mroot':
      return `\\sqrt[${second}]{${base}}`
    case 'mtable':
      return `\\begin{matrix}${parts.join(' \\\\ ')}\\end{matrix}`
    case 'mtr':
      return parts.join(' & ')
    case 'semantics':
      return base
    default:
      return parts.length > 0 ? parts.join('') : letters(element)
  }
}

function letters(element: Element): string {
  // Some operators are there for screen readers only.
  const text = element.textContent.replace(/[\u2061-\u2064]/g, '')
  const word = text.replace(/[#$%&_{}]/g, '\\$&')
  if (element.localName === 'mtext') return text.trim() ? `\\text{${word}}` : '\\ '
  if (/^\p{L}{2,}$/u.test(text)) return `\\operatorname{${text}}`
  const alphabet = ALPHABETS.get(element.getAttribute('mathvariant') ?? '')
  return alphabet ? `\\${alphabet}{${word}}` : word
}
