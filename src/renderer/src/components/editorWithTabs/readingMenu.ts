/*
 * Answers the engine's request for a context menu with a popup at the pointer. The copy entries
 * depend on a selection, and the entries for a link or a picture are there only when the event
 * brings one. The caller gets back the function from `engine.on`.
 */
import { emitter } from '../../bus'
import { popupContextMenu } from '../../contextMenu/popupMenu'
import { t } from '../../i18n'
import type { RenderedEditor } from './renderedEditor'

/** The context menu of a document that is only read. */
export function offerReadingMenu({ engine }: RenderedEditor): () => void {
  return engine.on('reading-context-menu', ({ event, href, image }) => {
    // Settled when the menu opens; without a selection object the comparison gives false too.
    const enabled = getSelection()?.isCollapsed === false
    popupContextMenu(
      [
        { label: t('contextMenu.copy'), enabled, click: () => document.execCommand('copy') },
        { label: t('contextMenu.copyAsRich'), enabled, click: () => engine.copyAsRich() },
        { label: t('contextMenu.copyAsHtml'), enabled, click: () => engine.copyAsHtml() },
        { label: t('commands.edit.selectAll'), click: () => engine.selectAll() },
        href
          ? { label: t('readingMode.copyLink'), click: () => desktopBridge.clipboard.writeText(href) }
          : null,
        image
          ? {
              label: t('readingMode.viewImage'),
              click: () => emitter.emit('show-media', { kind: 'image', url: image }),
            }
          : null,
      ],
      { x: event.clientX, y: event.clientY },
    )
  })
}
