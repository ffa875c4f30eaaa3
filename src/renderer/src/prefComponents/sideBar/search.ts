/*
 * Builds the entries that a search through settings and shortcuts runs over, and decides whether
 * an entry answers a query. Both builders return the same shape, so the matching need not know
 * which kind it has. The entries hold finished strings, so a change of language shows only in a
 * list that is built afterwards.
 */
import { commandLabelKey } from '#common/commands'
import { foldCase } from '#common/i18n'
import { preferenceRules } from '#common/preferences/schema'
import { t } from '../../i18n'
import type { CategoryId } from '../../router'
import { categoryName } from '../categories'
import { commandGroupName, getCommandGroup, keybindingKey } from '../keybindings/commandGroups'
import type { UiKeybinding } from '../keybindings/KeybindingConfigurator'
import { keyboardMapper } from '../keybindings/keyboard'
import { englishText, isPreferenceAvailable, preferenceDefinitions } from '../registry'

/** A setting or a shortcut, with the words under which it is found in the interface's language and in English. */
interface PreferenceSearchEntry {
  readonly key: string
  readonly routeCategory: CategoryId
  readonly category: string
  readonly categoryEn: string
  readonly preference: string
  readonly preferenceEn: string
  readonly keywords: readonly string[]
  /**
   * Set for shortcuts only; without it the query is compared with the texts alone.
   */
  readonly accelerator?: string
}

/**
 * Each value ends in a plus sign, so symbols typed without a separator still form a combination:
 * "⌘⇧S" becomes "Command+Shift+S".
 */
const KEY_SYMBOLS: Readonly<Record<string, string>> = {
  '⌘': 'Command+',
  '⌃': 'Ctrl+',
  '⇧': 'Shift+',
  '⌥': 'Alt+',
}

export function getTranslatedSearchContent(): PreferenceSearchEntry[] {
  const available = Object.entries(preferenceDefinitions).filter(([, entry]) => isPreferenceAvailable(entry))
  return available.map(([key, { aliases = [], category, label, notes }]) => {
    const rule = preferenceRules[key]
    // The English name comes from the id itself: "images" gives "Images".
    const categoryEn = category.charAt(0).toUpperCase() + category.slice(1)
    const preferenceEn = englishText(label)
    return {
      key,
      routeCategory: category,
      category: categoryName(category),
      categoryEn,
      preference: t(label),
      preferenceEn,
      keywords: [
        key,
        ...aliases,
        notes ? t(notes) : '',
        rule?.description ?? '',
        notes ? englishText(notes) : '',
      ],
    }
  })
}

export function getKeybindingSearchContent(rows: readonly UiKeybinding[]): PreferenceSearchEntry[] {
  return rows.map(({ accelerator, description, id }) => {
    const group = getCommandGroup(id)
    // For "file.save" this is "keybinding-file.save". The bare id goes into the keywords, so it
    // can be typed too.
    return {
      key: keybindingKey(id),
      routeCategory: 'keybindings',
      category: `${categoryName('keybindings')} › ${commandGroupName(group)}`,
      categoryEn: `Keybindings ${group}`,
      preference: description,
      preferenceEn: englishText(commandLabelKey(id)),
      keywords: [id, accelerator],
      accelerator,
    }
  })
}

/** Whether the query is the entry's key combination, or each of its words stands somewhere in the entry's texts. */
export function matchesSearch(entry: PreferenceSearchEntry, query: string): boolean {
  const { accelerator, category, categoryEn, keywords, preference, preferenceEn } = entry
  const combination = query.trim().replace(/[⌘⌃⇧⌥]/g, (symbol) => KEY_SYMBOLS[symbol] ?? symbol)
  if (accelerator && keyboardMapper.isEqualAccelerator(accelerator, combination)) return true
  // Joining all texts lets the words of a query match in different ones and in any order: "save
  // auto" finds the key "autoSave".
  const haystack = foldCase([preference, category, preferenceEn, categoryEn, ...keywords].join(' '))
  // An empty query splits into one empty word, which every text includes, so it matches all
  // entries.
  return foldCase(query.trim())
    .split(/\s+/)
    .every((word) => haystack.includes(word))
}
