import type { Desktop, DesktopWindow } from 'shell'
import { t } from '../i18n'

const asking = new WeakSet<DesktopWindow>()

/**
 * Asks what to do with a window whose page has crashed, or hangs until `silence` is aborted: that counts as "keep", as do
 * further calls while the question is open. "reloadEmpty" is the way out when a document ends the page each time that it
 * is shown: an empty tab is to stand before it.
 */
export async function askAboutDeadPage(
  desktop: Pick<Desktop, 'dialogs'>,
  window: DesktopWindow,
  silence?: AbortSignal,
): Promise<'close' | 'reload' | 'reloadEmpty' | 'keep'> {
  if (asking.has(window)) return 'keep'
  asking.add(window)
  // It may have died before it was shown, and the user has to see which one is meant.
  if (!window.isVisible) window.show()
  window.raise()
  // The question gets a window of its own: the page can show nothing any more.
  const { button, checked } = await desktop.dialogs
    .showMessage(
      { before: window },
      {
        type: 'warning',
        message: t(silence ? 'deadPage.silent' : 'deadPage.crashed'),
        detail: t('deadPage.textIsKept'),
        buttons: [t('dialog.close'), t('deadPage.reload'), t('deadPage.keep')],
        defaultButton: 1,
        cancelButton: 2,
        checkbox: { label: t('deadPage.hideDocument') },
        signal: silence,
      },
    )
    .finally(() => asking.delete(window))
  if (!silence && !window.isDestroyed) window.focus()
  return (['close', checked ? 'reloadEmpty' : 'reload', 'keep'] as const)[button] ?? 'keep'
}
