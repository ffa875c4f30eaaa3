/*
 * Builds the controls of the markdown preferences in five groups, each an array in the order in
 * which it is drawn. An entry pairs a preference key with a draw function, so loading this module
 * draws nothing. PlainControls later drops the entries for another platform and calls draw on the
 * rest, and only then are the options and the translated texts fetched.
 */
import { preferencesSchema } from '#common/preferences/schema'
import { t } from '../../i18n'
import { choice, textField, toggle } from '../plainControls'
import {
  bulletListMarkerOptions,
  getFrontmatterTypeOptions,
  getListIndentationOptions,
  getPreferHeadingStyleOptions,
  getSequenceThemeOptions,
  MERMAID_THEMES,
  orderListDelimiterOptions,
} from './options'

/**
 * Carries no version, since each use adds its own: the list entries point to 0.29, cjkEmphasis to
 * 0.31.2.
 */
const COMMONMARK = 'https://spec.commonmark.org'
const PANDOC = 'https://pandoc.org/MANUAL.html'
/**
 * Ends in a slash, so a use appends only the fragment, as in #inline-diff.
 */
const GITLAB = 'https://docs.gitlab.com/user/markdown/'
const MERMAID_THEMING = 'https://mermaid.js.org/config/theming.html'

/**
 * Leave this without a type annotation. The registry reads the literal keys out of its inferred
 * type, and a wider type such as Record<string, PlainControl[]> would make every shown preference
 * count as having a control. Fixed lists are wrapped in a function because choice takes a getter.
 */
export const markdownControls = {
  lists: [
    toggle('preferLooseListItem', { more: `${COMMONMARK}/0.29/#loose` }),
    choice('bulletListMarker', () => bulletListMarkerOptions, {
      more: `${COMMONMARK}/0.29/#bullet-list-marker`,
    }),
    choice('orderListDelimiter', () => orderListDelimiterOptions, {
      more: `${COMMONMARK}/0.29/#ordered-list`,
    }),
    choice('listIndentation', getListIndentationOptions),
  ],
  extensions: [
    choice('frontmatterType', getFrontmatterTypeOptions),
    toggle('superSubScript', { more: `${PANDOC}#superscripts-and-subscripts` }),
    toggle('footnote', { more: `${PANDOC}#footnotes` }),
    toggle('texMathDollars', { more: `${PANDOC}#extension-tex_math_dollars` }),
    toggle('texMathGfm', { more: `${PANDOC}#extension-tex_math_gfm` }),
    toggle('texMathSingleBackslash', { more: `${PANDOC}#extension-tex_math_single_backslash` }),
    toggle('texMathDoubleBackslash', { more: `${PANDOC}#extension-tex_math_double_backslash` }),
    toggle('fancyLists', { more: `${PANDOC}#extension-fancy_lists` }),
    toggle('highlightSyntax', { more: 'https://www.markdownguide.org/extended-syntax/#highlight' }),
    toggle('inlineDiff', { more: `${GITLAB}#inline-diff` }),
    toggle('githubAlerts', {
      more: 'https://docs.github.com/en/get-started/writing-on-github/getting-started-with-writing-and-formatting-on-github/basic-writing-and-formatting-syntax#alerts',
    }),
    toggle('multilineBlockquote', { more: `${GITLAB}#multiline-blockquote` }),
  ],
  compatibility: [
    toggle('isHtmlEnabled'),
    toggle('cjkEmphasis', { more: `${COMMONMARK}/0.31.2/#emphasis-and-strong-emphasis` }),
    toggle('softNewlineAsSpace'),
  ],
  diagrams: [
    choice('mermaidLightTheme', () => MERMAID_THEMES, { more: MERMAID_THEMING }),
    choice('mermaidDarkTheme', () => MERMAID_THEMES, { more: MERMAID_THEMING }),
    choice('sequenceTheme', getSequenceThemeOptions, {
      more: 'https://bramp.github.io/js-sequence-diagrams/',
    }),
    textField(
      'plantumlServer',
      preferencesSchema.plantumlServer.default,
      () => t('preferences.markdown.diagrams.plantumlServer.invalid'),
      { wide: true },
    ),
  ],
  misc: [choice('preferHeadingStyle', getPreferHeadingStyleOptions, { disable: true })],
}
