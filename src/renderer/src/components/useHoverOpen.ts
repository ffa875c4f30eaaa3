import { onScopeDispose, shallowRef } from 'vue'

/** Time for the pointer to get from a button to what it has opened. */
const CLOSE_DELAY_MS = 150

/** Something that opens when the pointer has rested on it for `openDelayMs`, and closes a moment after it has left. */
export function useHoverOpen(openDelayMs = 0) {
  const isOpen = shallowRef(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  function set(open: boolean): void {
    clearTimeout(timer)
    isOpen.value = open
  }

  const close = () => set(false)
  onScopeDispose(close)

  return {
    isOpen,
    close,
    toggle: () => set(!isOpen.value),
    enter() {
      set(isOpen.value || openDelayMs === 0)
      if (!isOpen.value) timer = setTimeout(() => set(true), openDelayMs)
    },
    leave() {
      clearTimeout(timer)
      timer = setTimeout(close, CLOSE_DELAY_MS)
    },
  }
}
