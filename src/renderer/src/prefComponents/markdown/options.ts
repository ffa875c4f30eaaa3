/*
 * Supplies the option lists that choice turns into selects. Values that serve as their own label
 * are constants built once, while lists with translated labels are functions, called at each
 * drawing so that they follow the language.
 */
import { preferencesSchema } from '#common/preferences/schema'
import { t } from '../../i18n'
import type { SelectOption } from '../common/controls'
import { translatedOptions } from '../settingProps'

const asOptions = <const Value extends string>(values: readonly Value[]): SelectOption<Value>[] =>
  values.map((value) => ({ value, label: value }))

export const bulletListMarkerOptions = asOptions(['*', '-', '+'])
export const orderListDelimiterOptions = asOptions(['.', ')'])
/**
 * Serves the dark theme too, which compiles only while both preferences accept the same values.
 */
export const MERMAID_THEMES = asOptions(preferencesSchema.mermaidLightTheme.enum)

export const getListIndentationOptions = () =>
  translatedOptions(
    (name) => t(`preferences.markdown.lists.listIndentation.${name}`),
    ['dfm', 'dfm'],
    ['tab', 'tab'],
    [1, 'oneSpace'],
    [2, 'twoSpaces'],
    [3, 'threeSpaces'],
    [4, 'fourSpaces'],
  )

/**
 * YAML and TOML are names and stay untranslated. Their values need "as const", or they would widen
 * to string and choice could not match them to the preference.
 */
export const getFrontmatterTypeOptions = () => [
  { value: '-' as const, label: 'YAML' },
  { value: '+' as const, label: 'TOML' },
  ...translatedOptions(
    (name) => t(`preferences.markdown.extensions.frontmatterType.${name}`),
    [';', 'jsonSemicolon'],
    ['{', 'jsonBrace'],
  ),
]

export const getSequenceThemeOptions = () =>
  translatedOptions(
    (name) => t(`preferences.markdown.diagrams.sequenceTheme.${name}`),
    ['hand', 'handDrawn'],
    ['simple', 'simple'],
  )

export const getPreferHeadingStyleOptions = () =>
  translatedOptions(
    (name) => t(`preferences.markdown.misc.preferHeadingStyle.${name}`),
    ['atx', 'atx'],
    ['setext', 'setext'],
  )
