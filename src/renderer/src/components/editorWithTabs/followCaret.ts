import { watch } from 'vue'
import { emitter } from '../../bus'
import { usePreferencesStore } from '../../store/preferences'
import { together } from '../../util'
import { caretTop } from '../../util/caret'
import { animatedScrollTo } from '../../util/scroll'
import type { RenderedEditor } from './renderedEditor'

/** How near the caret comes to the upper and lower edge of the view, in pixels. */
const EDGE = 100
/** Where the line that is written stands in typewriter mode: below the upper edge of the window, in pixels. */
const TYPEWRITER_LINE = 320
/** In milliseconds. */
const TYPEWRITER_STEP = 100
const TYPEWRITER_START = 300

/**
 * Keeps the line that is written in view. What the user points at stays under the pointer, and another document stands
 * as it was left, until the next key.
 */
export function followCaret({ engine, container }: RenderedEditor): () => void {
  const preferences = usePreferencesStore()
  let isResting = true
  let frame = 0

  const follow = () => {
    const caret = caretTop(container)
    if (caret === null) return
    const { top, height } = container.getBoundingClientRect()
    const edge = Math.min(EDGE, height / 3)
    const below = caret - (top + height - edge)
    const above = caret - (top + edge)
    const now = container.scrollTop
    if (below > 0) container.scrollTop = now + below
    else if (above < 0) container.scrollTop = now + above
    else if (preferences.typewriter) typewrite(caret, TYPEWRITER_STEP)
  }
  const typewrite = (caret: number, duration: number) => {
    const distance = caret - TYPEWRITER_LINE
    if (Math.abs(distance) > 2) animatedScrollTo(container, container.scrollTop + distance, duration)
  }
  /** Once for all that happens before the next picture: the place of the caret costs a layout. */
  const moved = ({ docChanged }: { readonly docChanged: boolean }) => {
    if (docChanged) isResting = false
    cancelAnimationFrame(frame)
    if (!isResting && !engine.isReadOnly) frame = requestAnimationFrame(follow)
  }
  const rest = () => {
    isResting = true
    cancelAnimationFrame(frame)
  }
  const go = () => {
    isResting = false
  }

  engine.on('selection-change', moved)
  container.addEventListener('pointerdown', rest)
  container.addEventListener('keydown', go)
  return together([
    emitter.on('file-changed', ({ markdown }) => markdown !== undefined && rest()),
    watch(
      () => preferences.typewriter,
      (isOn) => {
        const caret = isOn ? caretTop(container) : null
        if (caret !== null) typewrite(caret, TYPEWRITER_START)
      },
    ),
    () => {
      engine.off('selection-change', moved)
      container.removeEventListener('pointerdown', rest)
      container.removeEventListener('keydown', go)
      cancelAnimationFrame(frame)
    },
  ])
}
