import { expect, test } from 'vitest'
import { Kivo } from './kivo'

test('emoji and pasted HTML are right though their libraries load after the first screen', async () => {
  const kivo = new Kivo(document.body.appendChild(document.createElement('div')), {
    markdown: 'text\n\n# Done :tada:',
  })
  kivo.init()
  expect(kivo.getTOC()[0]?.content).toBe('Done :tada:')
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/html', '<b>bold</b>')
  clipboardData.setData('text/plain', 'bold')
  kivo.domNode.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))

  await new Promise<void>((resolve) => kivo.on('emoji-loaded', resolve))
  expect(kivo.domNode.querySelector('[data-character="🎉"]')).not.toBeNull()
  expect(kivo.getTOC()[0]?.content).toBe('Done 🎉')
  await expect.poll(() => kivo.getMarkdown()).toContain('**bold**text')
  kivo.destroy()
})
