import { watch } from 'vue'
import { usePreferencesStore } from '../store/preferences'
import { together } from '../util'
import { addCommonStyle, addCustomStyle, addThemeStyle, setEditorWidth } from '../util/theme'

/** Keeps the page in the looks that the user has chosen. What is known from the address is there before it is painted. */
export function followStyles(): () => void {
  const preferences = usePreferencesStore()
  const { codeFontFamily, codeFontSize, hideScrollbar, theme } = window.quirelle.initialState
  preferences.SET_USER_PREFERENCE({
    ...(codeFontFamily && { codeFontFamily }),
    ...(Number(codeFontSize) > 0 && { codeFontSize: Number(codeFontSize) }),
    ...(theme && { theme }),
    hideScrollbar,
  })
  const stops = [
    watch(() => preferences.theme, addThemeStyle, { immediate: true }),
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
