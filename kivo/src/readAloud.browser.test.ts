/*
 * Looks up parts of the page by role and accessible name, before and after a click moves the caret
 * into the title.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { openEditor } from './testing/editor'

test('the text is read aloud as it is seen, with the marks that the caret shows', async () => {
  openEditor('last\n\n# A **title**\n\n- [ ] one `task`\n\n| head |\n|---|\n| [cell](u) |')
  for (const [role, name] of [
    ['heading', 'A title'],
    ['columnheader', 'head'],
    ['cell', 'cell'],
    ['link', 'cell'],
  ] as const)
    await expect.element(page.getByRole(role, { name, exact: true })).toBeInTheDocument()
  const box = page.getByRole('checkbox').element()
  // `textContent` also holds what styles hide, so the backticks count here, while the title's name
  // gains its asterisks only after the click.
  expect(box.ariaLabelledByElements?.map(({ textContent }) => textContent)).toEqual(['one `task`'])
  await userEvent.click(page.getByText('title'))
  await expect.element(page.getByRole('heading', { name: 'A **title**', exact: true })).toBeInTheDocument()
})
