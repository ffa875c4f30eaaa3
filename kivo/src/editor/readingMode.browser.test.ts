/*
 * Opens a read-only editor for each test and collects its events in one shared mock, so the tests
 * can tell what reaches the host and that nothing changes the document. Links, pictures and the
 * menu are tried by mouse, links also by keyboard. Since `json-change` is among the events, a mock
 * without calls also means an unchanged document.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor } from '../testing/editor'

const PICTURE = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>')}`

let kivo: Kivo
const heard = vi.fn()
// The mock outlives the editors, so its calls are cleared before the new editor is listened to.
beforeEach(async () => {
  kivo = openEditor(`**one** [link](http://a.b) <http://c.d>\n\n![p](${PICTURE} "t")`, { readOnly: true })
  heard.mockClear()
  for (const event of ['format-click', 'preview-image', 'reading-context-menu', 'json-change'] as const)
    kivo.on(event, (value) => heard(event, value))
  // The picture can appear after the editor has opened, and some tests click it at once.
  await expect.poll(() => kivo.domNode.querySelector('img')).not.toBe(null)
})
afterEach(() => kivo.destroy())

/**
 * Falls back to the whole editor when nothing matches, so a wrong selector shows up as a failed
 * expectation.
 */
const element = (selector: string): Element => kivo.domNode.querySelector(selector) ?? kivo.domNode

test('a click follows a link a moment later, a double click selects a word instead', async () => {
  await userEvent.dblClick(element('.pk-link'))
  // Longer than the 300 ms a link waits to be followed, so a click left uncancelled would be heard
  // by now.
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(heard).not.toHaveBeenCalled()
  expect(document.getSelection()?.toString()).toBe('link')
  // A link is not followed by mouse while text is selected, so the word must be let go first.
  document.getSelection()?.removeAllRanges()
  await userEvent.click(element('.pk-link'))
  await expect.poll(() => heard.mock.calls.length).toBe(1)
  expect(heard.mock.lastCall).toMatchObject([
    'format-click',
    { formatType: 'link', data: { href: 'http://a.b' } },
  ])
})

test('links are reached and followed by keyboard', async () => {
  kivo.focus()
  await userEvent.keyboard('{Tab}{Enter}{Tab}{Enter}')
  // Enter follows a link without the wait of a click, so both calls are there already.
  expect(heard.mock.calls.map(([, { data }]) => data.href)).toEqual(['http://a.b', 'http://c.d'])
  expect(document.activeElement?.role).toBe('link')
})

test('pictures and the menu go to the host', async () => {
  await userEvent.click(element('img'))
  await userEvent.click(element('.pk-link'), { button: 'right' })
  await userEvent.click(element('img'), { button: 'right' })
  expect(heard.mock.calls).toMatchObject([
    ['preview-image', { data: PICTURE }],
    ['reading-context-menu', { href: 'http://a.b' }],
    ['reading-context-menu', { href: null, image: PICTURE }],
  ])
})

test('nothing that is typed, cut or pasted changes the document', async () => {
  await userEvent.click(element('strong'))
  await userEvent.keyboard('{Control>}a{/Control}')
  expect(kivo.getSelectedText()).toMatch(/^\*\*one[\s\S]*\)$/)
  await userEvent.keyboard('x{Backspace}{Control>}xv{/Control}')
  expect(heard).not.toHaveBeenCalled()
})

test('a search begins with what is seen of the selected text', () => {
  const select = (block: number) => {
    const { length } = kivo.editor.scrollPage?.find(block)?.content?.text ?? ''
    const path = [block, 'text']
    // The anchor is at the end and the focus at the start: the selection runs backwards.
    kivo.setSelection({ kind: 'text', anchor: { path, offset: length }, focus: { path, offset: 0 } })
  }
  select(0)
  expect(kivo.getSearchSelection()).toBe('one link http://c.d')
  select(1)
  expect(kivo.getSearchSelection()).toBe('')
})
