import { type Preferences, preferencesSchema } from '#common/preferences/schema'
import type { SelectOption } from '../common/controls'
import { translatedOptions } from '../settingProps'

const asOptions = <const Value extends string>(values: readonly Value[]): SelectOption<Value>[] =>
  values.map((value) => ({ value, label: value }))

export const bulletListMarkerOptions = asOptions(['*', '-', '+'])
export const orderListDelimiterOptions = asOptions(['.', ')'])
export const MERMAID_THEMES = asOptions(preferencesSchema.mermaidLightTheme.enum)

export const getListIndentationOptions = () =>
  translatedOptions<Preferences['listIndentation']>(
    'preferences.markdown.lists.listIndentation',
    ['dfm', 'dfm'],
    ['tab', 'tab'],
    [1, 'oneSpace'],
    [2, 'twoSpaces'],
    [3, 'threeSpaces'],
    [4, 'fourSpaces'],
  )

export const getFrontmatterTypeOptions = (): SelectOption<Preferences['frontmatterType']>[] => [
  { value: '-', label: 'YAML' },
  { value: '+', label: 'TOML' },
  ...translatedOptions(
    'preferences.markdown.extensions.frontmatterType',
    [';', 'jsonSemicolon'],
    ['{', 'jsonBrace'],
  ),
]

export const getSequenceThemeOptions = () =>
  translatedOptions(
    'preferences.markdown.diagrams.sequenceTheme',
    ['hand', 'handDrawn'],
    ['simple', 'simple'],
  )

export const getPreferHeadingStyleOptions = () =>
  translatedOptions('preferences.markdown.misc.preferHeadingStyle', ['atx', 'atx'], ['setext', 'setext'])
