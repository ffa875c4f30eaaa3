import { type Preferences, preferencesSchema } from '#common/preferences/schema'
import { usePreferencesStore } from '../store/preferences'
import type { SelectOption } from './common/controls'
import { preferenceLabel, preferenceNotes, type SettingKey, type ShownPreference } from './registry'
import { settingTargetId } from './settingLocation'

/** The preferences with such a value. */
export type KeyOf<Value> = {
  [Key in ShownPreference]: Preferences[Key] extends Value ? Key : never
}[ShownPreference]

/** What the registry says of a setting's row. */
export function rowOf(key: SettingKey) {
  return { id: settingTargetId(key), description: preferenceLabel(key), notes: preferenceNotes(key) }
}

/** Options from pairs of a value and the name of its text. */
export function translatedOptions<const Options extends readonly (readonly [value: unknown, name: string])[]>(
  text: (name: Options[number][1]) => string,
  ...options: Options
): SelectOption<Options[number][0]>[] {
  return options.map(([value, name]) => ({ value, label: text(name) }))
}

/** The schema's pattern, so that a field never sends what the main process would refuse. */
export function patternOf(key: 'editorLineWidth' | 'plantumlServer'): RegExp {
  return new RegExp(preferencesSchema[key].pattern)
}

/**
 * The properties with which a control shows and writes a preference.
 *
 * @example <Bool v-bind="switchOf('autoSave')" />
 */
export function useSettingProps() {
  const store = usePreferencesStore()
  const values: Preferences = store

  const writerOf = <Key extends ShownPreference>(key: Key) => ({
    ...rowOf(key),
    onChange: (value: Preferences[Key]) => store.SET_SINGLE_PREFERENCE({ type: key, value }),
  })

  return {
    settingOf: <Key extends ShownPreference>(key: Key) => ({ ...writerOf(key), value: values[key] }),
    switchOf: (key: KeyOf<boolean>) => ({ ...writerOf(key), bool: values[key] }),
    textOf: (key: 'editorLineWidth' | 'plantumlServer' | 'imageRelativeDirectoryName') => ({
      ...writerOf(key),
      input: values[key],
    }),
  }
}
