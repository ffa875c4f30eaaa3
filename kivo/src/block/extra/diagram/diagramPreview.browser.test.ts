/*
 * Opens a plantuml block with a local server address that should refuse connections, then polls
 * until the notice names failure and address.
 */
import { expect, onTestFinished, test } from 'vitest'
import { openEditor } from '../../../testing/editor'

test('a diagram whose server cannot be reached says so', async () => {
  const kivo = openEditor('text\n\n```plantuml\na -> b\n```', { plantumlServer: 'http://localhost:1' })
  onTestFinished(() => kivo.destroy())
  await expect
    .poll(() => kivo.domNode.querySelector('.pk-diagram-error')?.textContent)
    .toBe('< Load image failed >http://localhost:1')
})
