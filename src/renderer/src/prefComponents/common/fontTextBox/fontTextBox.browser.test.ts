/*
 * Drives the font field in a real page, once for a single font and once for a stack of several.
 * `mount` plays the owner: it holds the value in a ref, hands it to the field and takes back what
 * the field reports, so the tests can compare what is typed with what is actually set.
 */
import '../../../testing/fakeMain'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createApp, h, ref } from 'vue'
import FontTextBox from './index.vue'

// The quotes and the trailing space around Arial are deliberate: the first test expects to pick
// and receive plain `Arial`.
vi.stubGlobal('fonts', { list: async () => ['"Arial" ', 'PingFang SC', 'Times New Roman'] })

function mount(multiple: boolean) {
  const value = ref('Open Sans')
  const onChange = (next: string) => {
    value.value = next
  }
  // The value is read inside the render function, so each report renders the field again with the
  // new value.
  const app = createApp(() => h(FontTextBox, { description: 'Font', multiple, value: value.value, onChange }))
  app.mount(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => app.unmount())
  return value
}

test('a single font counts only once it is chosen from the list', async () => {
  const value = mount(false)
  const field = page.getByPlaceholder('Select Font')
  await field.fill('Comic')
  await userEvent.tab()
  await expect.element(field).toHaveValue('Open Sans')
  await field.fill('ar')
  expect(value.value).toBe('Open Sans')
  await page.getByRole('option', { name: 'Arial' }).click()
  expect(value.value).toBe('Arial')
})

test('a stack grows by picked fonts, is reordered by dragging and can be emptied', async () => {
  const value = mount(true)
  await page.getByRole('button', { name: 'Select Font' }).click()
  // Open Sans is in the stack already, so a search for it is expected to find nothing.
  await page.getByPlaceholder('Select Font').fill('open')
  await expect.element(page.getByText('No matching fonts')).toBeVisible()
  await page.getByPlaceholder('Select Font').fill('fang')
  await page.getByRole('button', { name: 'PingFang SC' }).click()
  expect(value.value).toBe('"Open Sans", "PingFang SC"')

  const stack = page.getByRole('group', { name: 'Font', exact: true })
  await userEvent.dragAndDrop(stack.getByText('PingFang SC'), stack.getByText('Open Sans'))
  expect(value.value).toBe('"PingFang SC", "Open Sans"')
  // Two fonts mean two Remove buttons, hence `first()`; after this click a single one is left.
  await stack.getByRole('button', { name: 'Remove' }).first().click()
  await stack.getByRole('button', { name: 'Remove' }).click()
  expect(value.value).toBe('')
})
