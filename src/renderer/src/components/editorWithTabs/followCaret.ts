import type { SelectionChange } from 'kivo'
import { watch } from 'vue'
import { subscribe } from '../../bus'
import { caretPlace, endHold, holdCaret, showCaret, typewriterPlace } from '../../services/documentView/caret'
import { animatedScrollTo } from '../../services/documentView/scroll'
import { useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import { together } from '../../util'
import type { RenderedEditor } from './renderedEditor'

/** How near the caret comes to the upper and lower edge of the view, in pixels. */
const EDGE = 100
/** In milliseconds. */
const TYPEWRITER_STEP = 100
const TYPEWRITER_START = 300

const TOOLS = '.pk-float-wrapper, .pk-front-button, .pk-transformer'

/** The paragraph, heading or cell that has the caret. */
function writtenIn(): Element | null {
  const { focusNode } = getSelection() ?? {}
  const element = focusNode instanceof Element ? focusNode : focusNode?.parentElement
  return element?.closest('.pk-content') ?? null
}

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
  /** A caret in view stays there when the window gets another size or zoom. */
  let isInView = false
  /** Of the view, as far as it has been followed. */
  let size = ''
  let frame = 0
  /** The text in which the caret was followed last. */
  let writtenText: Element | null = null

  const follow = () => {
    if (preferences.typewriter) return typewrite(TYPEWRITER_STEP)
    const caret = caretPlace(container)
    if (caret === null) return
    const height = container.clientHeight
    const edge = Math.min(EDGE, height / 3)
    const place = Math.min(Math.max(caret, edge), height - edge)
    const text = writtenIn()
    // What comes into the view gets its true height only then, however low it was taken to be. The browser scrolls by whole
    // pixels, so the caret seldom stands at its place exactly.
    if (Math.abs(caret - place) >= 1 || text !== writtenText) void holdCaret(container, place)
    writtenText = text
  }
  const sizeNow = () => `${container.clientWidth} × ${container.clientHeight}`
  const look = () => {
    // The scrolling that a new size causes may be told of before the size.
    if (sizeNow() !== size) return
    const caret = caretPlace(container)
    isInView = caret !== null && caret >= 0 && caret < container.clientHeight
  }
  /** Whoever holds a place corrects it in each frame first. */
  const scrolled = () => requestAnimationFrame(look)
  const resizes = new ResizeObserver(() => {
    size = sizeNow()
    // All heights have changed.
    writtenText = null
    if (isInView && !engine.isReadOnly) follow()
  })
  const typewrite = (duration: number) => {
    const caret = caretPlace(container)
    if (caret === null) return
    const distance = Math.max(caret - typewriterPlace(container), -container.scrollTop)
    if (Math.abs(distance) <= 2) return
    // What comes into the view on the way gets its true height only then.
    animatedScrollTo(container, container.scrollTop + distance, duration, () => showCaret(container))
  }
  /** Once per frame: measuring the caret forces a layout. */
  const moved = ({ docChanged, selection }: SelectionChange) => {
    const { searchModule, selection: selected, staysInView } = engine.editor
    // For an image, cells and much that is selected, the page has its caret somewhere else.
    const isCaret = !selection || (selection.kind === 'text' && !selected.isFocusFar)
    // A search shows its matches itself.
    if (searchModule.isUpdatingSelection || staysInView || isAtTool || !isCaret) return rest()
    if (docChanged) isResting = false
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => {
      if (isResting || engine.isReadOnly) return look()
      follow()
      isInView = true
    })
  }
  const rest = () => {
    isResting = true
    isInView = false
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
  container.addEventListener('scrollend', scrolled)
  resizes.observe(container)
  document.addEventListener('pointerdown', press)
  return together([
    ...(['file-changed', 'scroll-to-header', 'scroll-to-anchor'] as const).map((name) =>
      subscribe(name, rest),
    ),
    // Whoever selects all, as before a copy, wants to go on from the same place.
    subscribe('selectAll', () => {
      rest()
      endHold()
    }),
    watch(
      () => preferences.typewriter && !store.currentFile?.readOnly,
      (isOn) => {
        if (isOn) typewrite(TYPEWRITER_START)
      },
      { immediate: true },
    ),
    () => {
      engine.off('selection-change', moved)
      container.removeEventListener('pointerdown', rest)
      container.removeEventListener('keydown', go, true)
      container.removeEventListener('scrollend', scrolled)
      resizes.disconnect()
      document.removeEventListener('pointerdown', press)
      cancelAnimationFrame(frame)
    },
  ])
}
