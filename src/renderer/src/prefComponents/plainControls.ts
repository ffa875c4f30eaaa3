import { h, type VNode } from 'vue'
import type { Preferences } from '#common/preferences/schema'
import { usePreferencesStore } from '../store/preferences'
import Bool from './common/bool.vue'
import type { SelectOption } from './common/controls'
import FontTextBox from './common/fontTextBox/index.vue'
import Range from './common/range.vue'
import Select from './common/select.vue'
import TextBox from './common/textBox.vue'
import { isPreferenceAvailable, preferenceDefinitions, type ShownPreference } from './registry'
import { type KeyOf, patternOf, useSettingProps } from './settingProps'

/** The control of a preference that needs nothing else on its page. */
export interface PlainControl<Key extends ShownPreference = ShownPreference> {
  readonly key: Key
  readonly draw: () => VNode
}

/** The preferences in a page's groups of controls. */
export type KeysIn<Groups> =
  Groups extends Readonly<Record<string, readonly PlainControl<infer Key>[]>> ? Key : never

interface Extras {
  /** The address of a help page. */
  readonly more?: string
  readonly disable?: boolean
}

export const toggle = <Key extends KeyOf<boolean>>(key: Key, extras?: Extras): PlainControl<Key> => ({
  key,
  draw: () => h(Bool, { ...useSettingProps().switchOf(key), ...extras }),
})

export const slider = <Key extends KeyOf<number>>(
  key: Key,
  range: { readonly min: number; readonly max: number; readonly step: number; readonly unit?: string },
): PlainControl<Key> => ({
  key,
  draw: () => h(Range, { ...useSettingProps().settingOf<KeyOf<number>>(key), ...range }),
})

type OffersAll<Value, Offered> = [Value] extends [Offered] ? unknown : { missing: Exclude<Value, Offered> }

/**
 * The options are asked for at each drawing, in the language of the moment. Options without one of the preference's values
 * do not compile, and the error names it.
 */
export const choice = <Key extends KeyOf<string | number>, Offered extends Preferences[Key]>(
  key: Key,
  getOptions: ((preferences: Preferences) => readonly SelectOption<Offered>[]) &
    OffersAll<Preferences[Key], Offered>,
  extras?: Extras,
): PlainControl<Key> => ({
  key,
  draw: () =>
    h(Select<string | number>, {
      ...useSettingProps().settingOf<KeyOf<string | number>>(key),
      options: getOptions(usePreferencesStore()),
      ...extras,
    }),
})

export const fonts = <Key extends KeyOf<string>>(
  key: Key,
  extras?: { readonly onlyMonospace: boolean },
): PlainControl<Key> => ({
  key,
  draw: () =>
    h(FontTextBox, { ...useSettingProps().settingOf<KeyOf<string>>(key), multiple: true, ...extras }),
})

/** A text that has to fit the pattern of its preference. */
export const textField = <Key extends 'editorLineWidth' | 'plantumlServer'>(
  key: Key,
  placeholder: string,
  getErrorMessage: () => string,
  extras?: { readonly wide: boolean },
): PlainControl<Key> => ({
  key,
  draw: () =>
    h(TextBox, {
      ...useSettingProps().textOf(key),
      defaultValue: placeholder,
      regexValidator: patternOf(key),
      errorMessage: getErrorMessage(),
      ...extras,
    }),
})

/** Draws the controls of a group. */
export function PlainControls({ of }: { of: readonly PlainControl[] }): VNode[] {
  return of.filter(({ key }) => isPreferenceAvailable(preferenceDefinitions[key])).map(({ draw }) => draw())
}
