/*
 * Types into the mounted search field and checks that Enter opens the right entry and empties the
 * field. The cases differ in what happens between typing and Enter.
 */
import '../../testing/fakeMain'
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, provide, shallowRef } from 'vue'
import { type Router, routerKey } from 'vue-router'
import { beginPage } from '../../testing/fakeMain'
import { mount } from '../../testing/mount'
import { KeybindingConfigurator } from '../keybindings/KeybindingConfigurator'
import { useKeybindingsStore } from '../keybindings/store'
import SearchField from './searchField.vue'

beforeEach(beginPage)

test.each<[when: string, text: string, key: string, meanwhile: (field: HTMLInputElement) => unknown]>([
  ['at once', 'save auto', 'autoSave', () => {}],
  [
    'when the field has lost the focus for a moment',
    'save auto',
    'autoSave',
    (field) => {
      // Enter must come after the list has closed, so the case waits until the combobox reports
      // that it is collapsed.
      field.blur()
      field.focus()
      return expect.poll(() => document.querySelector('[role=combobox]')?.ariaExpanded).toBe('false')
    },
  ],
  [
    'when the shortcuts have come late',
    'file.save',
    'keybinding-file.save',
    () => {
      // The rows reach the store only after the query has been typed, so the results must follow a
      // list that changes under it.
      const rows = new KeybindingConfigurator(new Map([['file.save', 'Ctrl+S']]), new Map()).keybindingList
      useKeybindingsStore().commands = rows
    },
  ],
])('Enter opens the first that is found for what was typed, also %s', async (_, text, key, meanwhile) => {
  const push = vi.fn()
  // Only these two members stand in for the router, hence the cast where it is provided.
  const router = { push, currentRoute: shallowRef({ path: '', query: {} }) }
  const host = mount({
    setup() {
      provide(routerKey, router as unknown as Router)
      return () => h(SearchField)
    },
  })
  const field = host.querySelector('input') ?? expect.unreachable()
  field.focus()
  await userEvent.keyboard(text)
  await meanwhile(field)
  await userEvent.keyboard('{Enter}')
  // The outer array also fixes the number of calls: a second push would fail the test.
  await expect.poll(() => push.mock.calls).toMatchObject([[{ query: { setting: key } }]])
  expect(field.value).toBe('')
})
