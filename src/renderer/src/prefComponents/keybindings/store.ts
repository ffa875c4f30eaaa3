import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import type { CommandId } from '#common/commands'
import { i18n, t } from '../../i18n'
import { log } from '../../log'
import { request } from '../../messages'
import { notification } from '../../notification'
import { KeybindingConfigurator, type UiKeybinding } from './KeybindingConfigurator'
import { keyboardMapper } from './keyboard'

/** A change that was refused, with the commands that have its combination. */
export interface KeybindingConflict {
  readonly accelerator: string
  readonly commands: readonly UiKeybinding[]
}

/** The shortcuts as the preferences window edits them. `commands` shows an edit only once it is on disk. */
export const useKeybindingsStore = defineStore('preference-keybindings', () => {
  const commands = shallowRef<readonly UiKeybinding[]>([])
  const conflict = shallowRef<KeybindingConflict | null>(null)
  const loading = ref(false)
  const loadError = ref(false)
  const saving = ref(false)
  /** The user's file could not be taken over, so the rows show the defaults. */
  const isFileDamaged = ref(false)
  let configurator: KeybindingConfigurator | null = null
  let pending: Promise<void> | null = null

  const hasCustomBindings = computed(() =>
    commands.value.some((row) => row.accelerator !== row.defaultAccelerator),
  )

  // A running save ends with a refresh of its own, and its edit must not show before.
  watch(
    () => i18n.locale,
    () => saving.value || refresh(),
  )

  function refresh(): void {
    commands.value = configurator?.rebuildKeybindingList() ?? []
  }

  async function ensureLoaded(): Promise<void> {
    if (configurator) return
    pending ??= load()
    await pending
  }

  async function load(): Promise<void> {
    loading.value = true
    loadError.value = false
    try {
      const [keyboard, stored] = await Promise.all([
        request('lv::keybinding-get-keyboard-info').catch((error) => {
          log.error('The keyboard layout is not known', error)
          return null
        }),
        request('lv::keybinding-get-pref-keybindings'),
      ])
      if (keyboard) keyboardMapper.setKeyboardLayout(keyboard.layout, keyboard.keymap)
      configurator = new KeybindingConfigurator(stored.defaultKeybindings, stored.userKeybindings)
      isFileDamaged.value = stored.isFileDamaged
      refresh()
    } catch (error) {
      log.error('The keybindings could not be loaded', error)
      loadError.value = true
    }
    loading.value = false
    pending = null
  }

  /** Runs an edit that saves, and takes it back when it fails. While one runs, others are dropped. */
  async function persist(edit: (configurator: KeybindingConfigurator) => Promise<boolean>): Promise<void> {
    if (!configurator || saving.value) return
    const { isDirty, keybindingList } = configurator
    conflict.value = null
    saving.value = true
    try {
      if (!(await edit(configurator))) throw new Error('Keybinding save was rejected')
      isFileDamaged.value = false
    } catch (error) {
      Object.assign(configurator, { isDirty, keybindingList })
      log.error(error)
      void notification.notify({
        type: 'error',
        title: t('preferences.keybindings.failedToSave'),
        message: t('preferences.keybindings.saveError'),
      })
    }
    refresh()
    saving.value = false
  }

  async function change(id: CommandId, accelerator: string): Promise<void> {
    if (!configurator || saving.value) return
    const holders = configurator.getConflicts(id, accelerator)
    if (holders.length > 0) conflict.value = { accelerator, commands: holders }
    else await persist(async (rows) => rows.change(id, accelerator) && rows.save())
  }

  async function reset(id: CommandId): Promise<void> {
    const accelerator = configurator?.getDefaultAccelerator(id)
    if (accelerator !== undefined) await change(id, accelerator)
  }

  return {
    commands,
    conflict,
    hasCustomBindings,
    isFileDamaged,
    loadError,
    loading,
    saving,
    ensureLoaded,
    change,
    reset,
    unbind: (id: CommandId) => change(id, ''),
    resetAll: () => persist((rows) => rows.resetAll()),
  }
})
