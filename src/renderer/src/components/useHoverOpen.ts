import { onScopeDispose, shallowRef } from 'vue'

/** Time for the pointer to get from a button to what it has opened. */
const CLOSE_DELAY_MS = 150
const TIME_TO_SEE_MS = 500

/** Something that opens when the pointer has rested on it for `openDelayMs`, and closes a moment after it has left. */
export function useHoverOpen(openDelayMs = 0) {
  const isOpen = shallowRef(false)
  /** It may have opened under a pointer that is about to click. Until it could be seen, clicks are to go through it. */
  const isUnseen = shallowRef(false)
  /** Meanwhile, a pointer that is on it has left the rest. */
  let hasLeft = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let untilSeen: ReturnType<typeof setTimeout> | undefined

  function set(open: boolean): void {
    clearTimeout(timer)
    if (open === isOpen.value) return
    isOpen.value = open
    isUnseen.value = open
    clearTimeout(untilSeen)
    if (open) untilSeen = setTimeout(endUnseen, TIME_TO_SEE_MS)
  }

  function endUnseen(): void {
    isUnseen.value = false
    // The browser takes a moment to tell that the pointer is there.
    if (hasLeft) leave(TIME_TO_SEE_MS)
  }

  function leave(delay = CLOSE_DELAY_MS): void {
    clearTimeout(timer)
    timer = setTimeout(close, delay)
  }

  const close = () => set(false)
  onScopeDispose(close)

  return {
    isOpen,
    isUnseen,
    close,
    leave: () => leave(),
    toggle: () => set(!isOpen.value),
    enter() {
      hasLeft = false
      set(isOpen.value || openDelayMs === 0)
      if (!isOpen.value) timer = setTimeout(() => set(true), openDelayMs)
    },
    leaveByPointer() {
      hasLeft = isUnseen.value
      if (!hasLeft) leave()
    },
  }
}
