/*
 * Supplies the options of the editor's choices. The getters that translate build a new list on
 * each call, so their labels follow the current language; in each pair the setting's value comes
 * first and the last part of the message key second.
 */
import { ENCODING_NAME_MAP } from '#common/encoding'
import { t } from '../../i18n'
import type { SelectOption } from '../common/controls'
import { translatedOptions } from '../settingProps'

/**
 * Encoding names are not translated, so one list built at load serves every call and is handed out
 * as readonly.
 */
const ENCODING_OPTIONS = Object.entries(ENCODING_NAME_MAP).map(([value, label]) => ({ value, label }))

export const getDefaultEncodingOptions = (): readonly SelectOption<string>[] => ENCODING_OPTIONS

export const getTabSizeOptions = (): SelectOption<number | 'tab'>[] =>
  translatedOptions(
    (name) => t(`preferences.markdown.lists.listIndentation.${name}`),
    [1, 'oneSpace'],
    [2, 'twoSpaces'],
    [3, 'threeSpaces'],
    [4, 'fourSpaces'],
    ['tab', 'tab'],
  )

export const getTextDirectionOptions = () =>
  translatedOptions(
    (name) => t(`preferences.editor.misc.textDirection.${name}`),
    ['ltr', 'ltr'],
    ['rtl', 'rtl'],
  )

export const getEndOfLineOptions = () =>
  translatedOptions(
    (name) => t(`preferences.editor.fileRepresentation.endOfLine.${name}`),
    ['default', 'default'],
    ['crlf', 'crlf'],
    ['lf', 'lf'],
  )

/**
 * The numbers are the values of the setting and the names merely select a label, so a renamed
 * message must leave its number alone.
 */
export const getTrimTrailingNewlineOptions = () =>
  translatedOptions(
    (name) => t(`preferences.editor.fileRepresentation.trailingNewlines.${name}`),
    [0, 'trimAll'],
    [1, 'ensureOne'],
    [2, 'preserve'],
    [3, 'doNothing'],
  )
