/*
 * Follows the links drawn for two references while the definition is edited, removed, restored and
 * replaced.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { openEditor } from '../testing/editor'

test('references follow their definitions as these change, go and come back', async () => {
  const kivo = openEditor('[one], [two]\n\n[one]: https://a.example')
  // The `href` property gives the resolved address, hence the slash after the bare host.
  const links = () => [...kivo.domNode.querySelectorAll<HTMLAnchorElement>('a[href]')].map(({ href }) => href)
  const definition = kivo.editor.scrollPage?.lastChild
  expect(links()).toEqual(['https://a.example/'])

  // Offset 24 is the end of the definition, so `/b` extends its address.
  definition?.content?.setCursor(24, 24)
  await userEvent.keyboard('/b')
  expect(links()).toEqual(['https://a.example/b'])

  kivo.transact(() => definition?.remove())
  expect(links()).toEqual([])
  kivo.undo()
  expect(links()).toEqual(['https://a.example/b'])
  // Labels match whatever their case, and a definition within a quote counts for the whole
  // document.
  kivo.replaceContent('[one], [two]\n\n> [TWO]: https://c.example')
  expect(links()).toEqual(['https://c.example/'])
  kivo.destroy()
})
