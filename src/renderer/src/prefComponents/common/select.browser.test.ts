/*
 * Works the select by keyboard alone: Space opens the list, an arrow key moves the highlight and a
 * second Space picks the highlighted option.
 */
import '../../testing/fakeMain'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h } from 'vue'
import { mount } from '../../testing/mount'
import Select from './select.vue'

test('Space opens a list and chooses from it', async () => {
  const onChange = vi.fn()
  const options = ['one', 'two'].map((value) => ({ label: value, value }))
  const host = mount(() => h(Select, { value: 'one', options, onChange }))
  host.querySelector('input')?.focus()
  await userEvent.keyboard(' ')
  const chosen = () => document.querySelector('.el-select-dropdown__item.is-hovering')?.textContent
  // The list and its highlight follow a key press with a delay, so the highlighted text is polled
  // before the next key.
  await expect.poll(chosen).toBe('one')
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(chosen).toBe('two')
  await userEvent.keyboard(' ')
  expect(onChange.mock.calls).toEqual([['two']])
})
