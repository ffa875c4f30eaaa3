import { type Component, shallowRef } from 'vue'
import { log } from '../../log'
import { usePreferencesStore } from '../preferences'

/** Null until source mode is first asked for. */
export const sourceView = shallowRef<Component | null>(null)

/** Where it cannot be loaded, the window leaves source mode. */
export async function loadSourceView(): Promise<void> {
  try {
    sourceView.value ??= (await import('../../components/editorWithTabs/sourceCode.vue')).default
  } catch (error) {
    log.error('The source view could not be loaded', error)
    const preferences = usePreferencesStore()
    preferences.SET_MODE({ type: 'sourceCode', checked: false })
    preferences.DISPATCH_EDITOR_VIEW_STATE({ sourceCode: false })
  }
}
