/*
 * Builds the two context menus of the side bar's tree and hands them to `popupContextMenu`. Most
 * items only emit a bus event without saying which entry is meant, so the listeners have to know
 * the selection themselves. A root's menu also has items that send the root's key to the main
 * process, and its first group depends on the root's status.
 */
import type { Point } from '#common/bridge/pageGlobals'
import type { ProjectRoot } from '#common/types/projectRoots'
import { emitter } from '../bus'
import { t } from '../i18n'
import { log } from '../log'
import { request } from '../messages'
import { type ContextMenuItem, popupContextMenu, SEPARATOR } from './popupMenu'

/** What each item does to the tree's selection, by the key of its label. */
const ACTIONS = {
  newFile: () => emitter.emit('SIDEBAR::new', 'file'),
  newDirectory: () => emitter.emit('SIDEBAR::new', 'directory'),
  copy: () => emitter.emit('SIDEBAR::copy-cut', 'copy'),
  cut: () => emitter.emit('SIDEBAR::copy-cut', 'cut'),
  paste: () => emitter.emit('SIDEBAR::paste'),
  rename: () => emitter.emit('SIDEBAR::rename'),
  moveToTrash: () => emitter.emit('SIDEBAR::remove'),
  copyPath: () => emitter.emit('SIDEBAR::copy-path'),
  showInFolder: () => emitter.emit('SIDEBAR::show-in-folder'),
}

/**
 * `more` is spread last, so it overrides the defaults: `moveToTrash` gets the id `deleteMenuItem`
 * instead of `moveToTrashMenuItem`, but keeps its label and action. The label is translated on
 * each call, so a menu opens in the language of that moment.
 */
function item(name: keyof typeof ACTIONS, more: ContextMenuItem = {}): ContextMenuItem {
  return { id: `${name}MenuItem`, label: t(`contextMenu.sideBar.${name}`), click: ACTIONS[name], ...more }
}

/** The menu of the selected file or folder. */
export function showContextMenu(position: Point, canPaste: boolean): void {
  popupContextMenu(
    [
      item('newFile'),
      item('newDirectory'),
      SEPARATOR,
      item('copy'),
      item('cut'),
      item('paste', { enabled: canPaste }),
      SEPARATOR,
      item('rename'),
      item('moveToTrash', { id: 'deleteMenuItem' }),
      SEPARATOR,
      item('copyPath'),
      item('showInFolder'),
    ],
    position,
  )
}

/** The menu of the selected root, which is never renamed, moved or deleted from here. */
export function showRootContextMenu(position: Point, canPaste: boolean, { key, status }: ProjectRoot): void {
  // The menu catches only what a click throws at once, so a rejected request has to be logged
  // here.
  const retry = () => request('lv::project-retry-root', key).catch(log.error)
  const remove = () => request('lv::project-remove-root', key).catch(log.error)
  // With any status but `ready`, the items that create or paste give way to one that tries the
  // folder again.
  popupContextMenu(
    [
      ...(status === 'ready'
        ? [item('newFile'), item('newDirectory'), item('paste', { enabled: canPaste })]
        : [{ label: t('sideBar.tree.retryFolder'), click: retry }]),
      SEPARATOR,
      item('copyPath'),
      item('showInFolder'),
      SEPARATOR,
      { label: t('sideBar.tree.removeFolder'), click: remove },
    ],
    position,
  )
}
