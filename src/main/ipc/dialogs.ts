/*
 * Answers the questions that pages put to the user: where to save, whether to save before an image
 * is added, and whether a link may lead to a picture folder elsewhere. For the last,
 * `distantTarget` works out whether the link leaves the surroundings of the document, and the
 * targets agreed to are remembered for all windows until the application ends.
 */
import path from 'node:path'
import type { Desktop } from 'shell'
import type { SaveRequest } from '#common/bridge/pageGlobals'
import { containsPath } from '#common/filesystem/paths'
import { disk } from '../filesystem'
import { t } from '../i18n'
import { confirm } from '../utils/confirm'
import { log } from '../utils/logger'

export function registerDialogHandlers({ dialogs, messages }: Pick<Desktop, 'dialogs' | 'messages'>): void {
  messages.handle(
    'lv::dialog::show-save',
    async ({ window }, { title, defaultPath, filters }: SaveRequest) => {
      try {
        return await dialogs.showSave(window, { title, defaultPath, filters })
      } catch (error) {
        log.error('dialog.showSave failed:', error)
        // A dialog that fails looks to the page like one that was cancelled.
        return null
      }
    },
  )
  messages.handle('lv::dialog::save-before-image', async ({ window }) => {
    const { button } = await dialogs.showMessage(window, {
      type: 'question',
      message: t('editor.imageDrop.saveTitle'),
      detail: t('editor.imageDrop.saveMessage'),
      buttons: [t('dialog.save'), t('dialog.cancel')],
    })
    return button === 0
  })
  // Holds real targets, not link paths: a second link to an agreed folder raises no question,
  // while a link that has since been pointed elsewhere does.
  const allowed = new Set<string>()
  messages.handle('lv::dialog::follow-picture-folder', async ({ window }, folder, documentPath) => {
    const target = await distantTarget(folder, path.dirname(documentPath))
    if (!target || allowed.has(target)) return true
    const isAllowed = await confirm(dialogs, window, {
      type: 'question',
      message: t('editor.imageDrop.linkTitle'),
      detail: t('editor.imageDrop.linkMessage', { folder, target }),
      action: t('editor.imageDrop.followLink'),
    })
    if (isAllowed) allowed.add(target)
    return isAllowed
  })
}

/** Where a link takes a folder out of the one that holds both it and the documents; null when none does. */
async function distantTarget(folder: string, documentFolder: string): Promise<string | null> {
  // Climbs until one folder holds both, or stops at the root, which is its own parent. For
  // `/a/docs` and `/a/pics` it ends at `/a`; if `/a/pics` links to `/b`, the result is `/b`.
  let shared = documentFolder
  while (!containsPath(path, shared, folder) && shared !== path.dirname(shared)) shared = path.dirname(shared)
  const [{ canonicalPath: target }, { canonicalPath: home }] = await Promise.all([
    disk.locate(folder),
    disk.locate(shared),
  ])
  return containsPath(path, home, target) ? null : target
}
