import { watch } from 'vue'
import { addCommonStyle, addCustomStyle, addThemeStyle, setEditorWidth } from '../assets/themes/applyTheme'
import { usePreferencesStore } from '../store/preferences'
import { together } from '../util'

/** Keeps the page in the chosen theme. The one that the address names is there before the page is painted. */
export function followTheme(): () => void {
  const preferences = usePreferencesStore()
  const { theme } = window.quirelle.initialState
  if (theme) preferences.SET_USER_PREFERENCE({ theme })
  return watch(() => preferences.theme, addThemeStyle, { immediate: true })
}

/** The theme and all else that the user has chosen for an editor window's looks. */
export function followStyles(): () => void {
  const preferences = usePreferencesStore()
  const { codeFontFamily, codeFontSize, hideScrollbar } = window.quirelle.initialState
  preferences.SET_USER_PREFERENCE({
    ...(codeFontFamily && { codeFontFamily }),
    ...(Number(codeFontSize) > 0 && { codeFontSize: Number(codeFontSize) }),
    hideScrollbar,
  })
  const stops = [
    followTheme(),
    watch(
      () => preferences.customCss,
      (customCss) => addCustomStyle({ customCss }),
      { immediate: true },
    ),
    watch(() => preferences.editorLineWidth, setEditorWidth, { immediate: true }),
    watch(
      () => {
        const { codeFontFamily, codeFontSize, hideScrollbar } = preferences
        return { codeFontFamily, codeFontSize, hideScrollbar }
      },
      addCommonStyle,
      { immediate: true },
    ),
  ]
  return together(stops)
}
