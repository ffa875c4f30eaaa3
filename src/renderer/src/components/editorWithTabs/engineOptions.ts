import { getKivoLocale, type KivoOptions } from 'kivo'
import { watch } from 'vue'
import type { PreferenceKey } from '#common/preferences/schema'
import { isDarkThemeId, resolveMermaidTheme } from '#common/theme'
import { subscribe } from '../../bus'
import { DEFAULT_CODE_FONT_FAMILY, DEFAULT_EDITOR_FONT_FAMILY } from '../../config'
import { useEditorStore } from '../../store/editor'
import { SYNTAX_PREFERENCES } from '../../store/editor/countWords'
import { usePreferencesStore } from '../../store/preferences'
import { isLinux, together } from '../../util'
import { imageOptions } from './images'
import type { RenderedEditor } from './renderedEditor'

/** Preferences that are options of the engine under the same name, and change only what comes after. */
const PLAIN = [
  'fontSize',
  'lineHeight',
  'preferLooseListItem',
  'tabSize',
  'frontmatterType',
  'wrapCodeBlocks',
  'autoPairBracket',
  'autoPairMarkdownSyntax',
  'autoPairQuote',
  'trimUnnecessaryCodeBlockEmptyLines',
  'bulletListMarker',
  'orderListDelimiter',
  'hideQuickInsertHint',
  'hideLinkPopup',
  'autoCheck',
  'codeFontSize',
] as const satisfies readonly (keyof KivoOptions)[]

/** The same, but the document has to be drawn anew. */
const DRAWN = [
  'codeBlockLineNumbers',
  'softNewlineAsSpace',
  'customCss',
  'sequenceTheme',
  'plantumlServer',
  'listIndentation',
  ...SYNTAX_PREFERENCES,
] as const satisfies readonly (keyof KivoOptions)[]

type Preferences = ReturnType<typeof usePreferencesStore>
type OptionPreference = keyof KivoOptions & PreferenceKey

const pick = <Key extends keyof Preferences>(preferences: Preferences, keys: readonly Key[]) =>
  Object.fromEntries(keys.map((key) => [key, preferences[key]])) as Pick<Preferences, Key>

const fontStack = (family: string, usual: string) => (family ? `${family}, ${usual}` : usual)

const plainOptions = (preferences: Preferences) =>
  ({
    ...pick(preferences, PLAIN),
    editorFontFamily: fontStack(preferences.editorFontFamily, DEFAULT_EDITOR_FONT_FAMILY),
    codeFontFamily: fontStack(preferences.codeFontFamily, DEFAULT_CODE_FONT_FAMILY),
    spellcheckEnabled: preferences.spellcheckerEnabled,
    spellcheckHideMarks: preferences.spellcheckerNoUnderline,
  }) satisfies Partial<KivoOptions>

export const drawnOptions = (preferences: Preferences) =>
  ({
    ...pick(preferences, DRAWN),
    disableHtml: !preferences.isHtmlEnabled,
    mermaidTheme: resolveMermaidTheme(
      preferences.theme,
      preferences.mermaidLightTheme,
      preferences.mermaidDarkTheme,
    ),
    vegaTheme: isDarkThemeId(preferences.theme) ? 'dark' : 'latimes',
  }) satisfies Partial<KivoOptions>

/** The preferences that the engine calls by the same name. One that is missing here belongs into a list above. */
const chosenOptions = (preferences: Preferences): Required<Pick<KivoOptions, OptionPreference>> => ({
  ...plainOptions(preferences),
  ...drawnOptions(preferences),
})

/** What the engine cannot do in a page by itself. */
const hostOptions = (): Partial<KivoOptions> => {
  const { clipboard, fetchLinkHtml, fileDrop } = desktopBridge
  return {
    documentId() {
      const { currentFile } = useEditorStore()
      return currentFile?.pathname || currentFile?.id || ''
    },
    clipboardText: () => clipboard.readText(),
    clipboardWriteText: (text) => clipboard.writeText(text),
    async clipboardFilePaths(files) {
      if (files.length > 0) return clipboard.pathsOfPasted(files)
      // On Linux the page gets every copied picture as a file.
      return isLinux ? [] : clipboard.guessFilePaths().catch(() => [])
    },
    holdInput: (work) => desktopBridge.holdKeys(work),
    fetchLinkHtml: (url) => fetchLinkHtml(url),
    getPathForFile: (file) => fileDrop.getPathForFile(file),
  }
}

/** How the user wants to write. */
export function engineOptions(): Partial<KivoOptions> {
  const preferences = usePreferencesStore()
  const { currentFile } = useEditorStore()
  return {
    ...chosenOptions(preferences),
    ...hostOptions(),
    ...imageOptions,
    locale: getKivoLocale(preferences.language),
    focusMode: preferences.focus && !currentFile?.readOnly,
    readOnly: currentFile?.readOnly ?? false,
  }
}

/** Only the options that have changed reach the engine: some of them make it draw the document anew. */
export function followPreferences(view: RenderedEditor): () => void {
  const { engine } = view
  const preferences = usePreferencesStore()
  const editor = useEditorStore()
  const follow = (options: () => Partial<KivoOptions>, isDrawn: boolean) =>
    watch(options, (now, before) => {
      const old = new Map(Object.entries(before))
      const changed = Object.entries(now).filter(([key, value]) => value !== old.get(key))
      if (changed.length === 0) return
      const set = () => engine.setOptions(Object.fromEntries(changed), isDrawn)
      if (isDrawn) view.redraw(set)
      else set()
    })
  const stops = [
    follow(() => plainOptions(preferences), false),
    follow(() => drawnOptions(preferences), true),
    subscribe('language-changed', (language) => {
      const dictionary = getKivoLocale(language)
      // Every window is sent its language once as it starts, when the engine has that language already.
      if (dictionary.name !== engine.i18n.lang) view.redraw(() => engine.locale(dictionary))
    }),
    watch(
      () => preferences.focus && !editor.currentFile?.readOnly,
      (isFocused) => engine.setFocusMode(isFocused),
    ),
    watch(
      () => editor.currentFile?.readOnly ?? false,
      (readOnly) => engine.setReadOnly(readOnly),
      { flush: 'sync' },
    ),
  ]
  return together(stops)
}
