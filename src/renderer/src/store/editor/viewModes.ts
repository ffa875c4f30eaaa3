import { computed } from 'vue'
import { emitter, subscribe } from '../../bus'
import { usePreferencesStore, type ViewModes } from '../preferences'
import { sourceView } from './sourceView'
import type { Tabs } from './tabs'

const VIEW_MODES: readonly string[] = ['sourceCode', 'typewriter', 'focus'] satisfies (keyof ViewModes)[]

const isViewMode = (name: string): name is keyof ViewModes => VIEW_MODES.includes(name)

/** Switches source, typewriter and focus mode, where the current document allows it. */
export function createViewModes({ currentFile }: Tabs) {
  const preferences = usePreferencesStore()
  /** The source is shown in place of the rendered view. A document that is only read is always shown rendered. */
  const isSourceMode = computed(
    () => preferences.sourceCode && !currentFile.value?.readOnly && sourceView.value !== null,
  )

  /** A document that is only read stays as it is shown. */
  function TOGGLE_VIEW_MODE(name: string): void {
    const tab = currentFile.value
    if (isViewMode(name) && !tab?.readOnly && !tab?.modeChanging)
      preferences.SET_MODE({ type: name, checked: !preferences[name] })
  }

  /** Notifies the menu even when the mode stays as it is: its check mark has to go back then. */
  function toggleAndReport(name: string): void {
    TOGGLE_VIEW_MODE(name)
    if (isViewMode(name)) preferences.DISPATCH_EDITOR_VIEW_STATE({ [name]: preferences[name] })
  }

  return {
    isSourceMode,
    TOGGLE_VIEW_MODE,

    LISTEN_FOR_VIEW() {
      subscribe('lv::show-command-palette', () => emitter.emit('show-command-palette'))
      subscribe('lv::toggle-view-mode-entry', toggleAndReport)
    },
  }
}
