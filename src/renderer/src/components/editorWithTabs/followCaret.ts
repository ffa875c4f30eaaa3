import { watch } from 'vue'
import { subscribe } from '../../bus'
import { useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import { together } from '../../util'
import { caretTop, TYPEWRITER_LINE } from '../../util/caret'
import { animatedScrollTo } from '../../util/scroll'
import type { RenderedEditor } from './renderedEditor'

/** How near the caret comes to the upper and lower edge of the view, in pixels. */
const EDGE = 100
/** In milliseconds. */
const TYPEWRITER_STEP = 100
const TYPEWRITER_START = 300

const TOOLS = '.pk-float-wrapper, .pk-front-button, .pk-transformer'

/**
 * Keeps the line that is written in view. What the user points at stays under the pointer, and a document that is
 * switched to keeps its scroll position, until the next key.
 */
export function followCaret({ engine, container }: RenderedEditor): () => void {
  const preferences = usePreferencesStore()
  const store = useEditorStore()
  let isResting = true
  /** A floating tool changes what the user points at, wherever the caret is. */
  let isAtTool = false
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
    const distance = Math.max(caret - TYPEWRITER_LINE, -container.scrollTop)
    if (Math.abs(distance) > 2) animatedScrollTo(container, container.scrollTop + distance, duration)
  }
  /** Once per frame: measuring the caret forces a layout. */
  const moved = ({ docChanged }: { readonly docChanged: boolean }) => {
    // A search shows its matches itself.
    if (engine.editor.searchModule.isUpdatingSelection || isAtTool) return rest()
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
    isAtTool = false
  }
  const press = ({ target }: PointerEvent) => {
    isAtTool = target instanceof Element && target.closest(TOOLS) !== null
  }

  engine.on('selection-change', moved)
  container.addEventListener('pointerdown', rest)
  container.addEventListener('keydown', go, true)
  document.addEventListener('pointerdown', press)
  return together([
    ...(['file-changed', 'scroll-to-header', 'scroll-to-anchor'] as const).map((name) =>
      subscribe(name, rest),
    ),
    watch(
      () => preferences.typewriter && !store.currentFile?.readOnly,
      (isOn) => {
        const caret = isOn ? caretTop(container) : null
        if (caret !== null) typewrite(caret, TYPEWRITER_START)
      },
      { immediate: true },
    ),
    () => {
      engine.off('selection-change', moved)
      container.removeEventListener('pointerdown', rest)
      container.removeEventListener('keydown', go, true)
      document.removeEventListener('pointerdown', press)
      cancelAnimationFrame(frame)
    },
  ])
}
