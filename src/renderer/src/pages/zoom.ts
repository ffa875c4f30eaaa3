/*
 * Carries zoom both ways: a requested factor is stored as the preference, and a changed preference
 * is applied to the page.
 */
import { watch } from 'vue'
import { subscribe } from '../bus'
import { usePreferencesStore } from '../store/preferences'
import { together } from '../util'

/** One zoom for all windows: whoever changes it changes the preference. */
export function followZoom(): () => void {
  const preferences = usePreferencesStore()
  const store = (factor: number) => {
    // Three decimals: 1.1000001 becomes 1.1, which is not stored again if it is already the
    // preference.
    const value = Math.round(factor * 1000) / 1000
    if (value !== preferences.zoom) preferences.SET_SINGLE_PREFERENCE({ type: 'zoom', value })
  }
  const stops = [
    subscribe('lv::window-zoom', store),
    watch(
      () => preferences.zoom,
      (factor) => desktopBridge.pageZoom.setZoomFactor(factor),
    ),
  ]
  return together(stops)
}
