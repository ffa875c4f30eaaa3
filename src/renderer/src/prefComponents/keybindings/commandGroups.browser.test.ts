/*
 * Switches to the real Japanese messages through a stubbed loader, as an access key in brackets is
 * found in such menu titles.
 */
import '../../testing/fakeMain'
import { expect, test, vi } from 'vitest'
import japanese from '../../../../../static/locales/ja.json'
import { setLanguage } from '../../i18n'
import { commandGroupName } from './commandGroups'

test("a group's heading leaves out the access key of the menu's title", async () => {
  vi.stubGlobal('i18nUtils', { loadTranslations: async () => japanese })
  await setLanguage('ja')
  expect(commandGroupName('file')).toBe('ファイル')
})
