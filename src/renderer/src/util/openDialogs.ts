let count = 0

/** Keeps menus and keys from the document until the returned function is called, once. */
export function coverDocument(): () => void {
  count += 1
  return () => {
    count -= 1
  }
}

/** Whether a modal dialog is open. */
export const isDocumentCovered = (): boolean => count > 0

/** Whether a dialog or the palette has the keys. What opens by itself leaves them there. */
export const isDialogInUse = (): boolean =>
  isDocumentCovered() || document.activeElement?.closest('[aria-modal=true]') != null
