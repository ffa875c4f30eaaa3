/*
 * Sends a press and a release of the middle button to a control and compares their fate.
 */
import { expect, onTestFinished, test } from 'vitest'
import { keepMiddleClicksFromPasting } from './middleClick'

test.each([true, false])(
  'the release of the middle button is prevented like its press: %s',
  (isPrevented) => {
    onTestFinished(keepMiddleClicksFromPasting())
    const control = document.body.appendChild(document.createElement('button'))
    onTestFinished(() => control.remove())
    // The press never bubbles up to the window, so this passes only while the window listens in
    // the capture phase.
    control.addEventListener('mousedown', (event) => {
      event.stopPropagation()
      if (isPrevented) event.preventDefault()
    })
    const [, release] = ['mousedown', 'mouseup'].map((type) => {
      const event = new MouseEvent(type, { button: 1, bubbles: true, cancelable: true })
      control.dispatchEvent(event)
      return event
    })
    expect(release?.defaultPrevented).toBe(isPrevented)
  },
)
