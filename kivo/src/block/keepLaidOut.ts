/** Until the next frame the browser may leave an element out of the layout that the user types in already. */
export function keepLaidOut({ style }: HTMLElement): void {
  style.contentVisibility = 'visible'
  requestAnimationFrame(() => {
    // It may have gone elsewhere, where it is always laid out.
    if (style.contentVisibility === 'visible') style.contentVisibility = 'auto'
  })
}
