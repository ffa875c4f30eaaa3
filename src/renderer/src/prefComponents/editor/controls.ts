/*
 * Lists the editor's settings in named groups and pairs each setting with the kind of control that
 * edits it. The helpers from `plainControls` turn a setting's name and its limits or options into
 * a control, and the choices take their options from `./options`.
 */
import { t } from '../../i18n'
import { choice, fonts, slider, textField, toggle } from '../plainControls'
import {
  getDefaultEncodingOptions,
  getEndOfLineOptions,
  getTabSizeOptions,
  getTextDirectionOptions,
  getTrimTrailingNewlineOptions,
} from './options'

/**
 * Option getters and the error text of the line width are passed as functions, not called here:
 * they translate their texts, and calling them while the module loads would fix the language of
 * that moment. `lineHeight` runs from 1.2 to 2 in steps of 0.1, which makes nine positions.
 */
export const editorControls = {
  typography: [
    slider('fontSize', { min: 12, max: 32, step: 1, unit: 'px' }),
    slider('codeFontSize', { min: 12, max: 28, step: 1, unit: 'px' }),
    slider('lineHeight', { min: 1.2, max: 2, step: 0.1 }),
    fonts('editorFontFamily'),
    fonts('codeFontFamily', { onlyMonospace: true }),
    textField('editorLineWidth', '800px / 80ch / 60%', () =>
      t('preferences.editor.textEditor.maxWidthInvalid'),
    ),
  ],
  code: [
    toggle('codeBlockLineNumbers'),
    toggle('trimUnnecessaryCodeBlockEmptyLines'),
    toggle('wrapCodeBlocks'),
  ],
  writing: [
    toggle('autoPairBracket'),
    toggle('autoPairMarkdownSyntax'),
    toggle('autoPairQuote'),
    choice('tabSize', getTabSizeOptions),
    choice('textDirection', getTextDirectionOptions),
    toggle('autoCheck'),
  ],
  files: [
    choice('endOfLine', getEndOfLineOptions),
    choice('defaultEncoding', getDefaultEncodingOptions),
    toggle('autoGuessEncoding'),
    toggle('autoNormalizeLineEndings'),
    choice('trimTrailingNewline', getTrimTrailingNewlineOptions),
  ],
  misc: [toggle('hideQuickInsertHint'), toggle('hideLinkPopup'), toggle('sourceCodeLineNumbers')],
}
