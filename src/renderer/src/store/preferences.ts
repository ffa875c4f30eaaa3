import { defineStore } from 'pinia'
import { reactive, toRefs } from 'vue'
import { isCompletePreferences, type Preferences, preferenceRules } from '#common/preferences/schema'
import type { UserData as StoredUserData } from '#common/types/userData'
import { subscribe } from '../bus'
import { setLanguage } from '../i18n'
import { send } from '../messages'

/** How the window shows its documents. The window remembers it, not the preferences file. */
export interface ViewModes {
  sourceCode: boolean
  typewriter: boolean
  focus: boolean
}

type UserData = Required<Omit<StoredUserData, 'screenshotFolderPath'>>

type Settings = Preferences & ViewModes & UserData

/** What holds until the main process has sent the stored values. */
function initialPreferences(): Preferences {
  const preferences = Object.fromEntries(
    Object.entries(preferenceRules).map(([key, rule]) => [key, rule.default ?? '']),
  )
  preferences.language = 'en'
  if (!isCompletePreferences(preferences)) throw new Error('A preference lacks its default')
  return preferences
}

/** The main process owns the preferences; a page holds the values that it was sent last. */
export const usePreferencesStore = defineStore('preferences', () => {
  const settings: Settings = reactive({
    ...initialPreferences(),
    sourceCode: false,
    typewriter: false,
    focus: false,
    imageFolderPath: '',
    webImages: [],
    cloudImages: [],
    currentUploader: 'picgo',
    cliScript: '',
  })

  function SET_USER_PREFERENCE(changed: Readonly<Record<string, unknown>>): void {
    const before = settings.language
    const known = Object.entries(changed).filter(([key, value]) => key in settings && value !== undefined)
    Object.assign(settings, Object.fromEntries(known))
    if (settings.language && settings.language !== before) void setLanguage(settings.language)
  }

  function SET_MODE({ type, checked }: { type: keyof ViewModes; checked: boolean }): void {
    settings[type] = checked
  }

  function DISPATCH_EDITOR_VIEW_STATE(modes: Partial<ViewModes>): void {
    send('lv::view-layout-changed', window.quirelle.env.windowId, modes)
  }

  return {
    ...toRefs(settings),
    SET_USER_PREFERENCE,
    SET_MODE,
    DISPATCH_EDITOR_VIEW_STATE,

    ASK_FOR_USER_PREFERENCE() {
      subscribe('lv::user-preference', SET_USER_PREFERENCE)
      send('lv::ask-for-user-preference')
      send('lv::ask-for-user-data')
    },

    /** Shows the value at once; the main process stores it and tells every window. */
    SET_SINGLE_PREFERENCE<Key extends keyof Preferences>({
      type,
      value,
    }: {
      type: Key
      value: Preferences[Key]
    }) {
      SET_USER_PREFERENCE({ [type]: value })
      send('lv::set-user-preference', { [type]: value })
    },

    SET_USER_DATA<Key extends keyof UserData>({ type, value }: { type: Key; value: UserData[Key] }) {
      send('lv::set-user-data', { [type]: value })
    },

    /** Without a path the user is asked for one. */
    SET_IMAGE_FOLDER_PATH(folder?: string) {
      send('lv::ask-for-modify-image-folder-path', folder)
    },
  }
})
