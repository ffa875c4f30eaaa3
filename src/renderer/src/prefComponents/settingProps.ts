import { type PreferenceKey, type Preferences, preferencesSchema } from '#common/preferences/schema'
import { t } from '../i18n'
import { usePreferencesStore } from '../store/preferences'
import type { SelectOption } from './common/controls'
import { preferenceLabel, preferenceNotes } from './registry'
import { settingTargetId } from './settingLocation'

type KeyOf<Value> = { [Key in PreferenceKey]: Preferences[Key] extends Value ? Key : never }[PreferenceKey]

/** What the registry says of a setting's row. */
export function rowOf(key: string) {
  return { id: settingTargetId(key), description: preferenceLabel(key), notes: preferenceNotes(key) }
}

/** Options whose labels are the messages under `prefix`, from pairs of value and message name. */
export function translatedOptions<const Value>(
  prefix: string,
  ...options: (readonly [value: Value, name: string])[]
): SelectOption<Value>[] {
  return options.map(([value, name]) => ({ value, label: t(`${prefix}.${name}`) }))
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

  const writerOf = <Key extends PreferenceKey>(key: Key) => ({
    ...rowOf(key),
    onChange: (value: Preferences[Key]) => store.SET_SINGLE_PREFERENCE({ type: key, value }),
  })

  return {
    settingOf: <Key extends PreferenceKey>(key: Key) => ({ ...writerOf(key), value: values[key] }),
    switchOf: (key: KeyOf<boolean>) => ({ ...writerOf(key), bool: values[key] }),
    textOf: (key: 'editorLineWidth' | 'plantumlServer' | 'imageRelativeDirectoryName') => ({
      ...writerOf(key),
      input: values[key],
    }),
  }
}
