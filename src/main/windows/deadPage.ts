import type { Desktop, DesktopWindow } from 'shell'
import { t } from '../i18n'

const asking = new WeakSet<DesktopWindow>()

/** Asks what to do with a window whose page has crashed or hangs. While the question is open, further calls return "keep". */
export async function askAboutDeadPage(
  desktop: Pick<Desktop, 'dialogs'>,
  window: DesktopWindow,
  state: 'crashed' | 'silent',
): Promise<'close' | 'reload' | 'keep'> {
  if (asking.has(window)) return 'keep'
  asking.add(window)
  // It may have died before it was shown, and the user has to see which one is meant.
  if (!window.isVisible) window.show()
  window.raise()
  // The question stands on its own: the page can show nothing any more.
  const { button } = await desktop.dialogs
    .showMessage(null, {
      type: 'warning',
      message: t(state === 'crashed' ? 'deadPage.crashed' : 'deadPage.silent'),
      detail: t('deadPage.textIsKept'),
      buttons: [t('dialog.close'), t('deadPage.reload'), t('deadPage.keep')],
      defaultButton: 1,
      cancelButton: 2,
    })
    .finally(() => asking.delete(window))
  return (['close', 'reload', 'keep'] as const)[button] ?? 'keep'
}
