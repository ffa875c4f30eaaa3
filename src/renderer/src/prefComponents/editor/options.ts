import { ENCODING_NAME_MAP } from '#common/encoding'
import type { SelectOption } from '../common/controls'
import { translatedOptions } from '../settingProps'

const ENCODING_OPTIONS = Object.entries(ENCODING_NAME_MAP).map(([value, label]) => ({ value, label }))

export const getDefaultEncodingOptions = (): readonly SelectOption<string>[] => ENCODING_OPTIONS

export const getTabSizeOptions = () =>
  translatedOptions<number | 'tab'>(
    'preferences.markdown.lists.listIndentation',
    [1, 'oneSpace'],
    [2, 'twoSpaces'],
    [3, 'threeSpaces'],
    [4, 'fourSpaces'],
    ['tab', 'tab'],
  )

export const getTextDirectionOptions = () =>
  translatedOptions('preferences.editor.misc.textDirection', ['ltr', 'ltr'], ['rtl', 'rtl'])

export const getEndOfLineOptions = () =>
  translatedOptions(
    'preferences.editor.fileRepresentation.endOfLine',
    ['default', 'default'],
    ['crlf', 'crlf'],
    ['lf', 'lf'],
  )

export const getTrimTrailingNewlineOptions = () =>
  translatedOptions<0 | 1 | 2 | 3>(
    'preferences.editor.fileRepresentation.trailingNewlines',
    [0, 'trimAll'],
    [1, 'ensureOne'],
    [2, 'preserve'],
    [3, 'doNothing'],
  )
