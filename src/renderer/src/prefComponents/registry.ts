/*
 * Holds the table that says on which page each setting stands, under which words it is found and
 * when it can be shown. The types above the table are derived from the schema and from the control
 * groups, so a shown preference that lacks a definition or a control stops the compilation.
 * Setting rows take their label and notes from here, PlainControls asks here which controls suit
 * the platform, and revealing a setting follows the fallback given here. The control modules are
 * imported as types only, because they load this module at run time through plainControls and a
 * real import would close a circle.
 */
import { findMessage, type MessageKey } from '#common/i18n'
import type { PreferenceKey, preferencesSchema } from '#common/preferences/schema'
import english from '../../../../static/locales/en.json'
import { t } from '../i18n'
import type { CategoryId } from '../router'
import { isMac } from '../util'
import type { editorControls } from './editor/controls'
import type { generalControls } from './general/controls'
import type { markdownControls } from './markdown/controls'
import type { KeysIn } from './plainControls'

/** Preferences that only their file shows. */
type InternalPreference = {
  /**
   * Maps each key to itself when its description ends in "--internal" and to never otherwise. The
   * index by PreferenceKey below then turns the map into a union, in which never disappears. This
   * works only while the schema keeps its descriptions as literal types: a description widened to
   * string does not match the pattern, and its preference would count as shown.
   */
  [Key in PreferenceKey]: (typeof preferencesSchema)[Key]['description'] extends `${string}--internal`
    ? Key
    : never
}[PreferenceKey]

/**
 * Starting point of the checks below. A preference added to the schema without the internal mark
 * lands here by itself, and then it needs both an entry in preferenceDefinitions and a control, or
 * the code does not compile. KeyOf picks from this union as well, so an internal preference cannot
 * be given to toggle, slider, choice or fonts.
 */
export type ShownPreference = Exclude<PreferenceKey, InternalPreference>

/** What has a control: every preference that is not internal, and what is stored elsewhere. */
export type SettingKey =
  | ShownPreference
  | 'customCss'
  | 'customDictionary'
  | 'spellcheckerAutoDetectLanguage'
  | 'imageUploader'
  | 'imageFolderPath'
  | 'cliScript'

/** Preferences that stand in the template of their page, since they need more than a control. */
type InTemplate =
  | 'followSystemTheme'
  | 'theme'
  | 'lightModeTheme'
  | 'darkModeTheme'
  | 'spellcheckerEnabled'
  | 'spellcheckerNoUnderline'
  | 'spellcheckerLanguage'
  | 'imageInsertAction'
  | 'imagePreferRelativeDirectory'
  | 'imageRelativeDirectoryBase'
  | 'imageRelativeDirectoryName'
  | 'treePathExcludePatterns'
  | 'startUpAction'
  | 'defaultDirectoryToOpen'
  | 'restoreLayoutState'
  | 'restoreEditors'
  | 'restoreViewState'
  | 'showPandocConvert'

/**
 * KeysIn is applied to each of the three group types in turn, and the results join into one union
 * of keys. A new page of plain controls has to be added to this union, otherwise its preferences
 * are reported as lacking a control. The names in InTemplate count by being listed, without a look
 * at the template, so an entry should leave that list together with its control.
 */
type WithControl =
  KeysIn<typeof generalControls | typeof editorControls | typeof markdownControls> | InTemplate

/** Nothing. A preference without a control does not compile here, and the error names it. */
export type WithoutControl<Key extends never = Exclude<ShownPreference, WithControl>> = Key

/** Where a setting is shown and under which words it is found. Its values and its default are in the schema. */
interface PreferenceDefinition {
  /**
   * The page that shows the setting. It is independent of the path of the label: autoSave has a
   * label under preferences.general but stands on the files page. When a control moves to another
   * page, this is the value to change, while the message key can stay.
   */
  readonly category: CategoryId
  /**
   * A message key and not a text, because the table is built once when the module loads, while the
   * language can change later. preferenceLabel translates it at each call, and englishText can
   * look up the same key in English.
   */
  readonly label: MessageKey
  /**
   * Explains the setting beyond its label, and the search goes through these words too: autoCheck
   * is found by words from its note. Leave it out when there is nothing to explain, and
   * preferenceNotes gives an empty text.
   */
  readonly notes?: MessageKey
  /** "other" is every platform but macOS. */
  readonly platform?: 'mac' | 'other'
  /** The setting that is revealed in its place while its own control is not shown. */
  readonly fallback?: SettingKey
  /** The part of the images page that has to be shown for it. */
  readonly section?: 'imageFolder' | 'imageUploader'
  /** Further words for the search. */
  readonly aliases?: readonly string[]
}

/** Every setting of the preferences window, in the order in which the search lists them. */
export const preferenceDefinitions: Readonly<Record<SettingKey, PreferenceDefinition>> = {
  imageInsertAction: { category: 'images', label: 'preferences.image.defaultBehavior' },
  defaultOpenMode: {
    category: 'general',
    label: 'readingMode.defaultMode',
    notes: 'readingMode.defaultNote',
  },
  autoSave: { category: 'files', label: 'preferences.general.autoSave.description' },
  autoSaveDelay: { category: 'files', label: 'preferences.general.autoSave.delayDescription' },
  titleBarStyle: {
    category: 'appearance',
    label: 'preferences.general.window.titleBarStyle.title',
    notes: 'preferences.general.window.requiresRestart',
    platform: 'other',
  },
  hideScrollbar: { category: 'appearance', label: 'preferences.general.window.hideScrollbars' },
  smoothScrolling: {
    category: 'appearance',
    label: 'preferences.general.window.smoothScrolling',
    notes: 'preferences.general.window.smoothScrollingNote',
  },
  openFilesInNewWindow: {
    category: 'general',
    label: 'preferences.general.window.openFilesInNewWindow',
    notes: 'preferences.general.window.openFilesInNewWindowNote',
  },
  openFolderInNewWindow: {
    category: 'general',
    label: 'preferences.general.window.openFoldersInNewWindow',
    notes: 'preferences.general.window.openFoldersInNewWindowNote',
  },
  zoom: { category: 'appearance', label: 'preferences.general.window.zoom' },
  tocPosition: { category: 'general', label: 'preferences.general.sidebar.tocPosition' },
  wordWrapInToc: { category: 'general', label: 'preferences.general.sidebar.wrapTextInToc' },
  openedFilesInSidebar: { category: 'general', label: 'preferences.general.sidebar.showOpenedFiles' },
  autoRevealInSidebar: { category: 'general', label: 'preferences.general.sidebar.autoReveal' },
  openFilesInPreviewMode: {
    category: 'general',
    label: 'preferences.general.sidebar.openFilesInPreviewMode',
  },
  fileSortBy: { category: 'general', label: 'preferences.general.sidebar.fileSortBy.title' },
  fileSortOrder: { category: 'general', label: 'preferences.general.sidebar.fileSortOrder.title' },
  showPandocConvert: { category: 'images', label: 'preferences.general.pandoc.description' },
  language: { category: 'general', label: 'preferences.general.language.label' },
  fontSize: { category: 'appearance', label: 'preferences.editor.textEditor.fontSize' },
  lineHeight: { category: 'appearance', label: 'preferences.editor.textEditor.lineHeight' },
  editorFontFamily: {
    category: 'appearance',
    label: 'preferences.editor.textEditor.fontFamily',
    notes: 'preferences.editor.textEditor.fontFamilyNotes',
  },
  codeFontFamily: {
    category: 'appearance',
    label: 'preferences.editor.textEditor.codeFontFamily',
    notes: 'preferences.editor.textEditor.codeFontFamilyNotes',
  },
  editorLineWidth: {
    category: 'appearance',
    label: 'preferences.editor.textEditor.maxWidth',
    notes: 'preferences.editor.textEditor.maxWidthNotes',
  },
  codeFontSize: { category: 'appearance', label: 'preferences.editor.codeBlock.fontSize' },
  codeBlockLineNumbers: { category: 'editor', label: 'preferences.editor.codeBlock.showLineNumbers' },
  trimUnnecessaryCodeBlockEmptyLines: {
    category: 'editor',
    label: 'preferences.editor.codeBlock.removeEmptyLines',
  },
  wrapCodeBlocks: { category: 'editor', label: 'preferences.editor.misc.wrapCodeBlocks' },
  autoPairBracket: { category: 'editor', label: 'preferences.editor.writingBehavior.autoCloseBrackets' },
  autoPairMarkdownSyntax: {
    category: 'editor',
    label: 'preferences.editor.writingBehavior.autoCompleteMarkdown',
    notes: 'preferences.explanations.markdownPairs',
    aliases: ['自动完成 Markdown', '自動完成 Markdown', 'Auto complete markdown'],
  },
  autoPairQuote: { category: 'editor', label: 'preferences.editor.writingBehavior.autoCloseQuotes' },
  tabSize: {
    category: 'editor',
    label: 'preferences.editor.fileRepresentation.tabWidth',
    notes: 'preferences.editor.fileRepresentation.tabInputNotes',
  },
  endOfLine: {
    category: 'files',
    label: 'preferences.editor.fileRepresentation.lineSeparator',
    notes: 'preferences.explanations.lineEndings',
    aliases: ['行分隔符', '行區隔符', 'Line separator'],
  },
  defaultEncoding: { category: 'files', label: 'preferences.editor.fileRepresentation.defaultEncoding' },
  autoGuessEncoding: { category: 'files', label: 'preferences.editor.fileRepresentation.autoDetectEncoding' },
  autoNormalizeLineEndings: { category: 'files', label: 'preferences.editor.misc.autoNormalizeLineEndings' },
  trimTrailingNewline: {
    category: 'files',
    label: 'preferences.editor.fileRepresentation.trailingNewlines.title',
  },
  textDirection: { category: 'editor', label: 'preferences.editor.misc.textDirection.title' },
  hideQuickInsertHint: { category: 'editor', label: 'preferences.editor.misc.hideQuickInsertHint' },
  hideLinkPopup: { category: 'editor', label: 'preferences.editor.misc.hideLinkPopup' },
  autoCheck: {
    category: 'editor',
    label: 'preferences.editor.misc.autoCheck',
    notes: 'preferences.explanations.taskCascade',
    aliases: ['自动检查', '自動檢查', 'Auto check'],
  },
  sourceCodeLineNumbers: { category: 'editor', label: 'preferences.editor.misc.sourceCodeLineNumbers' },
  preferLooseListItem: { category: 'markdown', label: 'preferences.markdown.lists.preferLooseListItem' },
  bulletListMarker: { category: 'markdown', label: 'preferences.markdown.lists.bulletListMarker' },
  orderListDelimiter: { category: 'markdown', label: 'preferences.markdown.lists.orderListDelimiter' },
  listIndentation: { category: 'markdown', label: 'preferences.markdown.lists.listIndentation.title' },
  frontmatterType: { category: 'markdown', label: 'preferences.markdown.extensions.frontmatterType.title' },
  cjkEmphasis: {
    category: 'markdown',
    label: 'preferences.markdown.compatibility.cjkEmphasis',
    notes: 'preferences.markdown.compatibility.cjkEmphasisNote',
  },
  superSubScript: { category: 'markdown', label: 'preferences.markdown.extensions.superSubScript' },
  footnote: { category: 'markdown', label: 'preferences.markdown.extensions.footnote' },
  texMathDollars: { category: 'markdown', label: 'preferences.markdown.extensions.texMathDollars' },
  texMathGfm: { category: 'markdown', label: 'preferences.markdown.extensions.texMathGfm' },
  texMathSingleBackslash: {
    category: 'markdown',
    label: 'preferences.markdown.extensions.texMathSingleBackslash',
  },
  texMathDoubleBackslash: {
    category: 'markdown',
    label: 'preferences.markdown.extensions.texMathDoubleBackslash',
  },
  fancyLists: { category: 'markdown', label: 'preferences.markdown.extensions.fancyLists' },
  highlightSyntax: { category: 'markdown', label: 'preferences.markdown.extensions.highlightSyntax' },
  inlineDiff: { category: 'markdown', label: 'preferences.markdown.extensions.inlineDiff' },
  githubAlerts: { category: 'markdown', label: 'preferences.markdown.extensions.githubAlerts' },
  multilineBlockquote: { category: 'markdown', label: 'preferences.markdown.extensions.multilineBlockquote' },
  isHtmlEnabled: { category: 'markdown', label: 'preferences.markdown.compatibility.enableHtml' },
  softNewlineAsSpace: {
    category: 'markdown',
    label: 'preferences.markdown.compatibility.softNewlineAsSpace',
  },
  mermaidLightTheme: { category: 'markdown', label: 'preferences.markdown.diagrams.mermaidLightTheme.title' },
  mermaidDarkTheme: { category: 'markdown', label: 'preferences.markdown.diagrams.mermaidDarkTheme.title' },
  sequenceTheme: { category: 'markdown', label: 'preferences.markdown.diagrams.sequenceTheme.title' },
  plantumlServer: { category: 'markdown', label: 'preferences.markdown.diagrams.plantumlServer.title' },
  preferHeadingStyle: { category: 'markdown', label: 'preferences.markdown.misc.preferHeadingStyle.title' },
  spellcheckerNoUnderline: { category: 'editor', label: 'preferences.spellchecker.hideMarksForErrors' },
  followSystemTheme: { category: 'appearance', label: 'preferences.theme.followSystemTheme' },
  lightModeTheme: {
    category: 'appearance',
    label: 'preferences.theme.lightModeTheme',
    fallback: 'followSystemTheme',
  },
  darkModeTheme: {
    category: 'appearance',
    label: 'preferences.theme.darkModeTheme',
    fallback: 'followSystemTheme',
  },
  imagePreferRelativeDirectory: {
    category: 'images',
    label: 'preferences.image.folderSetting.preferRelative',
    section: 'imageFolder',
  },
  imageRelativeDirectoryName: {
    category: 'images',
    label: 'preferences.image.folderSetting.relativeFolderName',
    section: 'imageFolder',
  },
  imageRelativeDirectoryBase: {
    category: 'images',
    label: 'preferences.image.folderSetting.relativeCopyLocation',
    section: 'imageFolder',
  },
  treePathExcludePatterns: {
    category: 'general',
    label: 'preferences.general.sidebar.excludePatterns',
    notes: 'preferences.general.sidebar.excludePatternsNotes',
  },
  startUpAction: { category: 'files', label: 'preferences.general.startup.action' },
  defaultDirectoryToOpen: {
    category: 'files',
    label: 'preferences.general.startup.selectFolder',
    fallback: 'startUpAction',
  },
  restoreLayoutState: {
    category: 'files',
    label: 'preferences.general.startup.restoreLayoutState',
    notes: 'preferences.general.startup.restoreLayoutStateNote',
  },
  restoreEditors: {
    category: 'files',
    label: 'preferences.general.startup.restoreEditors',
    notes: 'preferences.general.startup.restoreEditorsNote',
  },
  restoreViewState: {
    category: 'files',
    label: 'preferences.general.startup.restoreViewState',
    notes: 'preferences.general.startup.restoreViewStateNote',
  },
  spellcheckerEnabled: { category: 'editor', label: 'preferences.spellchecker.enableSpellChecking' },
  spellcheckerLanguage: {
    category: 'editor',
    label: 'preferences.spellchecker.defaultLanguage',
    platform: 'other',
  },
  spellcheckerAutoDetectLanguage: {
    category: 'editor',
    label: 'preferences.spellchecker.autoDetectLanguage',
    platform: 'mac',
  },
  customDictionary: {
    category: 'editor',
    label: 'preferences.spellchecker.customDictionary.title',
    platform: 'other',
    fallback: 'spellcheckerEnabled',
  },
  theme: { category: 'appearance', label: 'preferences.theme.title' },
  customCss: { category: 'appearance', label: 'preferences.theme.customCss' },
  imageUploader: { category: 'images', label: 'preferences.image.uploader.title', section: 'imageUploader' },
  imageFolderPath: {
    category: 'images',
    label: 'preferences.image.folderSetting.globalFolder',
    section: 'imageFolder',
  },
  cliScript: {
    category: 'images',
    label: 'preferences.image.uploader.scriptLocation',
    section: 'imageUploader',
    fallback: 'imageUploader',
  },
}

/** Whether a text, such as the one in a page's address, names a setting. */
export const isSettingKey = (key: unknown): key is SettingKey =>
  typeof key === 'string' && Object.hasOwn(preferenceDefinitions, key)

/**
 * Translates at each call, so a row drawn after a change of language gets the new text. rowOf uses
 * the result as the description of a control. The key has to be in the table, since reading the
 * label of an unknown one throws. A text from outside, such as one from a route's query, must
 * therefore pass isSettingKey first.
 */
export const preferenceLabel = (key: SettingKey): string => t(preferenceDefinitions[key].label)

/**
 * Counterpart of preferenceLabel for the optional explanation, with the same demand that the key
 * is in the table. The result is a string in either case, so rowOf can hand it on without a check
 * of its own.
 */
export function preferenceNotes(key: SettingKey): string {
  const { notes } = preferenceDefinitions[key]
  // Without notes there is no key to translate, so t is not called. For zoom this gives an empty
  // text, for tabSize the translation of its tabInputNotes message.
  return notes ? t(notes) : ''
}

/** The English text of a message key, whatever the language of the interface. */
export function englishText(path: string): string {
  // Reads the imported English messages directly instead of going through t, which answers in the
  // language of the interface. The path is a plain string, so the compiler does not check here
  // that such a message exists, as it does for the keys in the table.
  return findMessage(english, path, {})
}

/**
 * Takes a definition and not a key, so callers look it up first, as PlainControls does before it
 * draws a group. Only the platform counts here. Whether a section of the images page is open or a
 * control is hidden for the moment plays no part, and a setting with a fallback can still be
 * available: lightModeTheme is, on every platform.
 */
export function isPreferenceAvailable({ platform }: PreferenceDefinition): boolean {
  // No platform means everywhere. Otherwise the two sides agree only on the right system. For
  // titleBarStyle, marked "other", the left side is false: on macOS false === true hides it,
  // elsewhere false === false shows it. For spellcheckerAutoDetectLanguage, marked "mac", the left
  // side is true and the outcome is reversed, so it and spellcheckerLanguage are never available
  // together.
  return !platform || (platform === 'mac') === isMac
}
