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
import { type BlockHtmlSettings, blocksToHtml } from './blockHtml'
import { highlightCode } from './highlight'
import { inlineHtml } from './inlineHtml'

type Options = Partial<SyntaxOptions & Pick<KivoOptions, 'softNewlineAsSpace'>>

const typeset = (formula: string, displayMode: boolean) =>
  getTypesetter()
    ?.renderToString(formula, { displayMode, throwOnError: false, macros: limitedMacros() })
    // Nowhere else may it break: not before a comma behind it either.
    .replace(/(?<=<\/span>)<span class="base">/g, '<wbr>$&') ?? escapeHTML(formula)

/** A formula's source, with the elements and the name that a typeset one has in an export. */
function formulaSource(formula: string, displayMode: boolean): string {
  const source = escapeHTML(formula)
  const html = `<span class="katex" aria-label="${source}">${source}</span>`
  return displayMode ? `<span class="katex-display">${html}</span>` : html
}

function readBlocks(src: string, options: Options) {
  const syntax = { ...KIVO_DEFAULT_OPTIONS, ...options }
  return { syntax, tokens: lexBlock(src, syntax) }
}

/** `means` show more than the source does. Without them the HTML is for another editor. */
function toHtml(
  { syntax, tokens }: ReturnType<typeof readBlocks>,
  means: Pick<BlockHtmlSettings, 'highlighted' | 'typeset'> | null,
  known?: InlineLabels,
): string {
  const labels = new Map<string, ReferenceInfo>(known)
  addDefinitions(tokens, labels)
  const settings: Parameters<typeof inlineHtml>[1] = {
    lineEnd: means || syntax.softNewlineAsSpace ? '\n' : '<br>',
    resolve: (label: string) => labels.get(normalizeReferenceLabel(label)),
    typeset: means?.typeset,
  }
  return blocksToHtml(tokens, {
    inline: (text: string, profile: BlockProfile = 'inline', endsElement?: (name: string) => boolean) =>
      inlineHtml(parseInline(text, { profile, labels, options: syntax }), {
        ...settings,
        endsElement,
      }),
    hasListStyles: syntax.fancyLists,
    keepsSpaces: means !== null,
    ...means,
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
  toHtml(readBlocks(src, options), null, labels)

/** The same, safe to show. It needs a page. */
export const getSanitizeClipboardHtml = (src: string, options: Options = {}, labels?: InlineLabels): string =>
  sanitize(getClipBoardHtml(src, options, labels), EXPORT_SANITIZE_CONFIG, false)

/**
 * HTML for an export, with formulas typeset, code coloured and emoji drawn. Formulas and emoji need what
 * `loadTypesetter` and `loadEmojiNames` load; until then they stay source. It is not sanitised.
 */
export async function getHighlightHtml(src: string, options: Options = {}): Promise<string> {
  const blocks = readBlocks(src, options)
  return toHtml(blocks, { typeset, highlighted: await highlightCode(blocks.tokens) })
}

/** The same with formulas and code as they are written, for a program that makes something else of it. */
export const getSourceHtml = (src: string, options: Options = {}): string =>
  toHtml(readBlocks(src, options), { typeset: formulaSource })
