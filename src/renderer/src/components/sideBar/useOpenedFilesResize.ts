/*
 * Turns drags and key presses on a handle into height requests to the layout store, and derives
 * the height that is really shown. What the store holds is clamped between two limits, which come
 * from the row count and from the room measured in the page. That room is measured again when the
 * view resizes, when rows, elements or visibility change, and before each press or key, so a
 * request is clamped against a fresh limit. The returned listeners belong on the handle, which
 * captures the pointer.
 */
import { computed, onScopeDispose, type Ref, ref, watch } from 'vue'
import { useLayoutStore } from '../../store/layout'
import { ROW_HEIGHT } from './treeRows'

/** The least that the user can choose, where there are that many rows. */
export const DEFAULT_HEIGHT = 4 * ROW_HEIGHT
const PROJECT_TREE_RESERVE = 150

type ElementRef = Readonly<Ref<HTMLElement | null>>

interface Elements {
  /** What the list shares with the project tree. */
  readonly view: ElementRef
  readonly list: ElementRef
  readonly handle: ElementRef
}

/** The height of the opened files. A small window lowers what is shown, but not what the user has chosen. */
export function useOpenedFilesResize(rowCount: () => number, isVisible: () => boolean, elements: Elements) {
  const layout = useLayoutStore()
  const { view, list, handle } = elements
  const available = ref(DEFAULT_HEIGHT)
  const maximum = computed(() => Math.min(rowCount() * ROW_HEIGHT, available.value))
  // With 10 rows and room for 6, the limits are 4 and 6 rows. With 2 rows, both are 2 and nothing
  // is left to resize.
  const minimum = computed(() => Math.min(DEFAULT_HEIGHT, maximum.value))
  const clamp = (height: number) => Math.max(minimum.value, Math.min(height, maximum.value))
  const shown = computed(() => clamp(layout.openedFilesHeight))
  let pointer: { readonly id: number; readonly y: number } | null = null

  function refreshLimit(): void {
    // A hidden list has no box to measure, so the last limit stays.
    if (!isVisible() || !view.value || !list.value?.checkVisibility()) return
    const above = list.value.getBoundingClientRect().top - view.value.getBoundingClientRect().top
    const taken = above + (handle.value?.offsetHeight ?? 0) + PROJECT_TREE_RESERVE
    // A view of 600 px, a list starting 40 px below its top and a handle of 6 px leave 600 - (40 +
    // 6 + 150) = 404 px.
    available.value = Math.max(0, view.value.clientHeight - taken)
  }

  const request = (height: number) => layout.SET_OPENED_FILES({ preferredHeightPx: clamp(height) })

  function pointerdown(event: PointerEvent): void {
    if (!event.isPrimary || event.button !== 0 || pointer) return
    refreshLimit()
    pointer = { id: event.pointerId, y: event.clientY }
    handle.value?.setPointerCapture(event.pointerId)
    handle.value?.focus({ preventScroll: true })
    event.preventDefault()
  }

  /** Each move counts from the shown height, so turning back at a limit takes effect at once. */
  function pointermove({ pointerId: id, clientY: y }: PointerEvent): void {
    if (pointer?.id !== id || pointer.y === y) return
    request(shown.value + y - pointer.y)
    pointer = { id, y }
  }

  function endResize(): void {
    // The release makes the browser send "lostpointercapture" later; by then `pointer` is null, so
    // `pointerEnd` ignores it.
    if (pointer && handle.value?.hasPointerCapture(pointer.id)) handle.value.releasePointerCapture(pointer.id)
    pointer = null
  }

  const pointerEnd = ({ pointerId }: PointerEvent) => pointer?.id === pointerId && endResize()

  function keydown(event: KeyboardEvent): void {
    refreshLimit()
    // From 5 shown rows, Shift with ArrowUp asks for 1 row, and `request` raises that to the
    // minimum of 4.
    const step = event.shiftKey ? DEFAULT_HEIGHT : ROW_HEIGHT
    const height = {
      ArrowUp: shown.value - step,
      ArrowLeft: shown.value - step,
      ArrowDown: shown.value + step,
      ArrowRight: shown.value + step,
      Home: minimum.value,
      End: maximum.value,
    }[event.key]
    if (height === undefined) return
    event.preventDefault()
    request(height)
  }

  const observer = new ResizeObserver(refreshLimit)
  watch(view, (element) => element && observer.observe(element), { immediate: true })
  // Runs after the page is updated, as the measuring needs the new layout.
  watch([list, handle, isVisible, rowCount], refreshLimit, { flush: 'post' })
  watch([handle, isVisible], endResize)
  onScopeDispose(() => observer.disconnect())

  const listeners = {
    pointerdown,
    pointermove,
    pointerup: pointerEnd,
    pointercancel: pointerEnd,
    lostpointercapture: pointerEnd,
    keydown,
  }
  return { shown, minimum, maximum, listeners }
}
