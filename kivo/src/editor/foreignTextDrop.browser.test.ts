/*
 * Sends made-up drop events with text from outside to the editor and reads back where it was
 * pasted. With HTML the result is polled for, since pasting may go on after the event; the plain
 * text is expected to be there as soon as the event has been dispatched.
 */
import { expect, test } from 'vitest'
import { textWith } from '../testing/mouse'
import { TestPage } from '../testing/press'

test('the user hears of pictures that a dropped text leaves behind', async () => {
  const page = new TestPage('|a')
  const isTold = new Promise<void>((resolve) => page.kivo.on('pictures-left-out', () => resolve()))
  const dataTransfer = new DataTransfer()
  dataTransfer.setData('text/html', '<p>b</p><img src="file:///c.png"><p>d</p>')
  dataTransfer.setData('text/plain', 'b\n\nd')
  const { domNode } = textWith(page.kivo, 'a')
  const { left, top } = domNode.getBoundingClientRect()
  // One pixel inside the left edge the nearest caret place is before the a, hence d|a.
  const place = { clientX: left + 1, clientY: top + 5 }
  domNode.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true, ...place }))
  await isTold
  await expect.poll(() => page.shown).toBe('b\n\nd|a')
  page.close()
})

test('text dropped into the white space below a note is put behind its last words', () => {
  const page = new TestPage('|a\n\nb')
  const { scrollPage } = page.kivo.editor
  const last = scrollPage?.domNode.lastElementChild as HTMLElement
  last.style.paddingBottom = '400px'
  const dataTransfer = new DataTransfer()
  dataTransfer.setData('text/plain', ' c')
  const { left, bottom } = last.getBoundingClientRect()
  // Halfway into the padding of 400 pixels there is no text under the pointer.
  const place = { clientX: left + 1, clientY: bottom - 200 }
  last.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true, ...place }))
  expect(page.shown).toBe('a\n\nb c|')
  page.close()
})
