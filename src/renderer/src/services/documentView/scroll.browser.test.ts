/*
 * Scrolls a real element with and without the preference for reduced motion, which is emulated
 * through the browser's debugging protocol.
 */
import type {} from '@vitest/browser-playwright'
import { expect, onTestFinished, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { animatedScrollTo } from './scroll'

const preferMotion = (value: string) =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] })

test('a view glides to its place, or is there at once for those who avoid motion', async () => {
  const view = document.body.appendChild(document.createElement('div'))
  view.style.cssText = 'height: 100px; overflow: auto'
  view.innerHTML = '<div style="height: 1000px"></div>'
  // The emulated preference belongs to the page, not the element, so it is reset separately.
  onTestFinished(async () => {
    view.remove()
    await preferMotion('no-preference')
  })
  animatedScrollTo(view, 500, 100)
  // The first step waits for an animation frame, so nothing has moved yet.
  expect(view.scrollTop).toBe(0)
  await expect.poll(() => view.scrollTop).toBe(500)
  await preferMotion('reduce')
  animatedScrollTo(view, 200, 100)
  expect(view.scrollTop).toBe(200)
})
