/*
 * Starts the editor and acts on it at once, while the libraries it loads later are still on their
 * way, then waits and checks the drawn page and the Markdown.
 */
import './assets/style.css'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Kivo } from './kivo'

test('emoji and pasted HTML are right though their libraries load after the first screen', async () => {
  const kivo = new Kivo(document.body.appendChild(document.createElement('div')), {
    markdown: 'text\n\n# Done :tada:',
  })
  kivo.init()
  // Nothing has been awaited since init(), so the emoji name still stands as text here.
  expect(kivo.getTOC()[0]?.content).toBe('Done :tada:')
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/html', '<b>bold</b>')
  clipboardData.setData('text/plain', 'bold')
  kivo.domNode.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))

  // Added in the same tick as init(), so an event from an asynchronous load cannot be missed.
  await new Promise<void>((resolve) => kivo.on('emoji-loaded', resolve))
  expect(kivo.domNode.querySelector('[data-character="🎉"]')).not.toBeNull()
  expect(kivo.getTOC()[0]?.content).toBe('Done 🎉')
  // The paste lands at the start of the document, before "text".
  await expect.poll(() => kivo.getMarkdown()).toContain('**bold**text')
  kivo.destroy()
})

test('a formula that was typed while the typesetter loaded is drawn as it stands', async () => {
  const kivo = new Kivo(document.body.appendChild(document.createElement('div')))
  kivo.init()
  await userEvent.keyboard('$a+b=c$')
  await expect.poll(() => kivo.domNode.querySelector('.katex')).not.toBeNull()
  expect(kivo.domNode.querySelector('.katex annotation')?.textContent).toBe('a+b=c')
  kivo.destroy()
})
