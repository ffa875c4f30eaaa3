import { onWatcherCleanup, shallowRef, type WatchSource, watch } from 'vue'

/** Follows the inner width of an element; that of the window until the element is there. */
export function useElementWidth(source: WatchSource<Element | null | undefined>) {
  const width = shallowRef(window.innerWidth)
  watch(
    source,
    (element) => {
      if (!element) return
      const observer = new ResizeObserver(() => (width.value = element.clientWidth))
      observer.observe(element)
      onWatcherCleanup(() => observer.disconnect())
    },
    { flush: 'post' },
  )
  return width
}
