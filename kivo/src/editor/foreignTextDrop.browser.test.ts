import { expect, test } from 'vitest'
import { TestPage } from '../testing/press'

test('text dropped into the white space below a note is put behind its last words', () => {
  const page = new TestPage('|a\n\nb')
  const { scrollPage } = page.kivo.editor
  const last = scrollPage?.domNode.lastElementChild as HTMLElement
  last.style.paddingBottom = '400px'
  const dataTransfer = new DataTransfer()
  dataTransfer.setData('text/plain', ' c')
  const { left, bottom } = last.getBoundingClientRect()
  const place = { clientX: left + 1, clientY: bottom - 200 }
  last.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true, ...place }))
  expect(page.shown).toBe('a\n\nb c|')
  page.close()
})
