/*
 * Checks in a real browser where the caret goes when a context menu event comes without a press
 * before it.
 */
import { expect, test } from 'vitest'
import { reportContextMenus } from './contextMenu'

test('the caret stands where a context menu opens in the place of another', () => {
  reportContextMenus(
    () => {},
    () => {},
  )
  const text = document.body.appendChild(document.createElement('div'))
  text.contentEditable = 'true'
  text.innerHTML = '<p>one</p><p>two</p>'
  const press = (word: string) => {
    const range = document.createRange()
    const node = [...text.children].find(({ textContent }) => textContent === word)?.firstChild
    range.selectNodeContents(node ?? expect.unreachable())
    const { right: clientX, top: clientY } = range.getBoundingClientRect()
    const place = { clientX: clientX - 1, clientY: clientY + 5, button: 2, bubbles: true, cancelable: true }
    // No pointerdown is sent, as when the press has only closed another menu; that is the case in
    // which the caret is moved by script.
    node?.parentElement?.dispatchEvent(new PointerEvent('contextmenu', place))
    return [getSelection()?.anchorNode?.textContent, String(getSelection())]
  }
  expect(press('two')).toEqual(['two', ''])
  // With everything selected, the pressed point lies inside the selection, which therefore stays
  // as it is.
  getSelection()?.selectAllChildren(text)
  expect(press('one')).toEqual([text.textContent, 'one\n\ntwo'])
  text.remove()
})
