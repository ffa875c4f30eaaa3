/*
 * Runs queries against the real registry and a single key binding, and compares the keys of the
 * matching entries with the expected ones. The fake main process is imported first, so it is in
 * place before the search modules load.
 */
import '../../testing/fakeMain'
import { expect, test } from 'vitest'
import { KeybindingConfigurator } from '../keybindings/KeybindingConfigurator'
import { getKeybindingSearchContent, getTranslatedSearchContent, matchesSearch } from './search'

const rows = new KeybindingConfigurator(new Map([['file.save', 'Ctrl+S']]), new Map()).keybindingList
const entries = [...getTranslatedSearchContent(), ...getKeybindingSearchContent(rows)]

test.each([
  ['words of a note in any order', 'subtasks  PARENT', ['autoCheck']],
  ['a key', 'imageRelativeDirectoryBase', ['imageRelativeDirectoryBase']],
  ['an alias', '自动检查', ['autoCheck']],
  ["the schema's description", 'ms between last change', ['autoSaveDelay']],
  ['the order of the registry', 'save auto', ['autoSave', 'autoSaveDelay', 'autoNormalizeLineEndings']],
  ['a command id', 'file.save', ['keybinding-file.save']],
  ['a combination in symbols', '⌃s', ['keybinding-file.save']],
  ['nothing of another platform', 'auto-detect language', []],
])('the search finds %s', (_, query, keys) => {
  // The order counts too: filter keeps that of the entries, so "save auto" has to list autoSave
  // before autoSaveDelay, as the registry does.
  expect(entries.filter((entry) => matchesSearch(entry, query)).map(({ key }) => key)).toEqual(keys)
})
