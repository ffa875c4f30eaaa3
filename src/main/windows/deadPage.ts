import type { Desktop, DesktopWindow } from 'shell'

/** Asks what to do with a window whose page has crashed or no longer answers. */
export async function askAboutDeadPage(
  desktop: Pick<Desktop, 'dialogs'>,
  window: DesktopWindow,
  detail: string,
): Promise<'close' | 'reload' | 'keep'> {
  // It may have died before it was shown, and the user has to see which one is meant.
  if (!window.isVisible) window.show()
  window.raise()
  // The question stands on its own: the page can show nothing any more.
  const { button } = await desktop.dialogs.showMessage(null, {
    type: 'warning',
    message: 'Quirelle has crashed',
    detail,
    buttons: ['Close', 'Reload', 'Keep It Open'],
    defaultButton: 1,
    cancelButton: 2,
  })
  return (['close', 'reload', 'keep'] as const)[button] ?? 'keep'
}
