import { errorMessage } from '@quirelle/primitives'
import type katex from 'katex'
import { CLASS_NAMES } from '../../config/classNames'
import { getTypesetter, limitedMacros, loadTypesetter } from '../../utils/typesetter'
import type { InlineToken, MarkedLeafToken } from '../token'
import type { Drawing } from './drawing'
import { element, readAloud, withoutSpellcheck } from './element'
import { preview } from './preview'

const DISPLAY_MARKS: ReadonlySet<string> = new Set(['$$', '\\[', '\\\\['])

/** A formula: its source, and behind it the typeset result. */
export function inlineMath({ range, marker, content }: MarkedLeafToken, drawing: Drawing): HTMLElement[] {
  const display = drawing.settings.isDisplayMath ? ` ${CLASS_NAMES.PK_DISPLAY_MATH}` : ''
  const markClass = drawing.markClass(range)
  const start = range.start + marker.length
  const end = range.end - marker.length
  const mark = (from: number, to: number): HTMLElement =>
    drawing.mark(`${markClass} ${CLASS_NAMES.PK_MATH_MARKER}${display}`, from, to)

  const sourceClass = `${CLASS_NAMES.PK_INLINE_RULE} ${CLASS_NAMES.PK_MATH_TEXT}`
  const source = withoutSpellcheck(element('span', sourceClass, drawing.source(start, end)))
  const hidden = markClass === CLASS_NAMES.PK_HIDE ? `${markClass} ` : ''
  const formula = element('span', `${hidden}${CLASS_NAMES.PK_MATH}${display}`, [
    readAloud(source, !hidden),
    result(drawing, content),
  ])
  return [mark(range.start, start), formula, mark(end, range.end)]
}

function result(drawing: Drawing, formula: string): HTMLElement {
  const { settings } = drawing
  const katex = getTypesetter()
  if (!katex) {
    const place = preview(CLASS_NAMES.PK_MATH_RENDER, element('span', ''))
    // Without it the place of the next formula typed here would look the same, and this one would stay.
    place.dataset.formula = formula
    void loadTypesetter().then(() => place.replaceWith(result(drawing, formula)))
    return place
  }
  try {
    return preview(CLASS_NAMES.PK_MATH_RENDER, typeset(katex, formula, settings.isDisplayMath))
  } catch (error) {
    const message = `<${settings.translate('Invalid Mathematical Formula')}>`
    const className = `${CLASS_NAMES.PK_MATH_RENDER} ${CLASS_NAMES.PK_MATH_ERROR}`
    const failure = preview(className, element('span', '', [message]))
    failure.title = errorMessage(error)
    return failure
  }
}

/** Enough for the formulas of a window; a formula that is being typed leaves each of its states here. */
const REMEMBERED_FORMULAS = 500
const remembered = new Map<string, HTMLElement>()

/** Throws when the formula has a mistake. */
function typeset({ render }: typeof katex, formula: string, displayMode: boolean): HTMLElement {
  const key = `${displayMode} ${formula}`
  let typeset = remembered.get(key)
  if (!typeset) {
    typeset = document.createElement('span')
    render(formula, typeset, { displayMode, strict: false, macros: limitedMacros() })
    // Nowhere else may it break: not before a comma behind it either.
    for (const part of typeset.querySelectorAll('.base + .base')) part.before(document.createElement('wbr'))
    const [oldest] = remembered.keys()
    if (oldest !== undefined && remembered.size >= REMEMBERED_FORMULAS) remembered.delete(oldest)
    remembered.set(key, typeset)
  }
  return typeset.cloneNode(true) as HTMLElement
}

/** Whether a text consists of formulas between display marks and nothing else. */
export const holdsOnlyDisplayMath = (tokens: readonly InlineToken[]): boolean =>
  tokens.every(
    (token) =>
      (token.type === 'inline_math' && DISPLAY_MARKS.has(token.marker)) ||
      (token.type === 'text' && !token.content.trim()) ||
      token.type === 'soft_line_break' ||
      token.type === 'hard_line_break',
  ) && tokens.some(({ type }) => type === 'inline_math')
