import { KIVO_DEFAULT_OPTIONS, type KivoOptions } from '../config/options'
import { EXPORT_SANITIZE_CONFIG } from '../config/sanitizeConfig'
import type { SyntaxOptions } from '../config/syntaxOptions'
import { type BlockProfile, parseInline } from '../inline/parseInline'
import { getReferenceDefinition, normalizeReferenceLabel } from '../inline/references'
import type { InlineLabels, ReferenceInfo } from '../inline/token'
import { escapeHTML } from '../utils/escape'
import { lexBlock } from '../utils/markdown/lexBlock'
import type { BlockToken } from '../utils/markdown/tokens'
import { sanitize } from '../utils/sanitize'
import { getTypesetter, limitedMacros } from '../utils/typesetter'
import { blocksToHtml } from './blockHtml'
import { highlight } from './highlight'
import { inlineHtml } from './inlineHtml'

type Options = Partial<SyntaxOptions & Pick<KivoOptions, 'softNewlineAsSpace'>>

const typeset = (formula: string, displayMode: boolean) =>
  getTypesetter()?.renderToString(formula, {
    displayMode,
    throwOnError: false,
    macros: limitedMacros(),
  }) ?? escapeHTML(formula)

/** The HTML of a Markdown text, for another editor or, with formulas, emoji and code drawn, for readers. */
function toHtml(src: string, options: Options, isForReaders: boolean, known?: InlineLabels): string {
  const syntax = { ...KIVO_DEFAULT_OPTIONS, ...options }
  const tokens = lexBlock(src, syntax)
  const labels = new Map<string, ReferenceInfo>(known)
  addDefinitions(tokens, labels)
  const settings: Parameters<typeof inlineHtml>[1] = {
    lineEnd: isForReaders || syntax.softNewlineAsSpace ? '\n' : '<br>',
    resolve: (label: string) => labels.get(normalizeReferenceLabel(label)),
    ...(isForReaders && { typeset }),
  }
  return blocksToHtml(tokens, {
    inline: (text: string, profile: BlockProfile = 'inline') =>
      inlineHtml(parseInline(text, { profile, labels, options: syntax, linksAfterBreaks: true }), settings),
    hasListStyles: syntax.fancyLists,
    keepsSpaces: isForReaders,
    ...(isForReaders && { highlight, typeset }),
  })
}

/** The first definition of a label holds. */
function addDefinitions(tokens: readonly BlockToken[], labels: Map<string, ReferenceInfo>): void {
  for (const token of tokens) {
    if (token.type === 'list') for (const item of token.items) addDefinitions(item.tokens, labels)
    else if ('tokens' in token) addDefinitions(token.tokens, labels)
    else if (token.type === 'def') {
      const { label, info } = getReferenceDefinition(token)
      if (label !== null && !labels.has(label)) labels.set(label, info)
    }
  }
}

/**
 * HTML for the clipboard: formulas, emoji and code stay as they are written. `labels` are those of the document that `src`
 * is a part of. It is not sanitised.
 */
export const getClipBoardHtml = (src: string, options: Options = {}, labels?: InlineLabels): string =>
  toHtml(src, options, false, labels)

/** The same, safe to show. It needs a page. */
export const getSanitizeClipboardHtml = (src: string, options: Options = {}, labels?: InlineLabels): string =>
  sanitize(getClipBoardHtml(src, options, labels), EXPORT_SANITIZE_CONFIG, false)

/**
 * HTML for an export, with formulas typeset, code coloured and emoji drawn. These need what `loadTypesetter`,
 * `loadLanguage` and `loadEmojiNames` load; until then they stay source. It is not sanitised.
 */
export const getHighlightHtml = (src: string, options: Options = {}): string => toHtml(src, options, true)
