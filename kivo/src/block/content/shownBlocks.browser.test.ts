import { describe, expect, test } from 'vitest'
import { offer } from '../../testing/paste'
import { TestPage } from '../../testing/press'
import { expectReadAsShown } from '../../testing/readAsShown'

type Step = string | ((page: TestPage) => unknown)

const paste =
  (text: string): Step =>
  () =>
    offer({ text })

async function run(before: string, steps: readonly Step[], check: (page: TestPage) => void): Promise<void> {
  const page = new TestPage(before)
  try {
    for (const step of steps) {
      if (typeof step === 'string') await page.press(step)
      else step(page)
      page.expectTreeShowsDocument()
      expectReadAsShown(page.kivo)
    }
    check(page)
    page.expectAllCanBeUndone()
  } finally {
    page.close()
  }
}

describe('the window shows what the file says', () => {
  test.each<[string, readonly Step[], string]>([
    ['|# Old title|', [paste('New')], 'New|'],
    ['|# Old title|', ['"("'], '(|# Old title|)'],
    ['|# Old title|', ['"*"'], '*|# Old title|*'],
    ['# |Old title', ['Home', paste('http://a.b')], 'http://a.b|# Old title'],
    ['|---|', ['"("'], '(|---|)'],
    ['Sum: 3 |+ 4', ['Shift+Enter', 'ArrowUp'], '|Sum: 3 \n\\+ 4'],
    ['a |# x', ['Shift+Enter', 'ArrowUp'], '|a \n\\# x'],
    ['a |> x', ['Shift+Enter', 'ArrowUp'], '|a \n\\> x'],
    ['a |1. x', ['Shift+Enter', 'ArrowUp'], '|a \n1\\. x'],
    ['Name|', ['Shift+Enter "-" Shift+Enter "Street"'], 'Name\n\\-\nStreet|'],
    ['Name|', ['Shift+Enter "==" Shift+Enter "Street"'], 'Name\n\\==\nStreet|'],
    ['- |', [paste('[ ] milk')], '- [ ] milk|'],
  ])('%j', async (before, steps, after) => {
    await run(before, steps, (page) => expect(page.shown).toBe(after))
  })
})
