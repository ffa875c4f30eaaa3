/*
 * Builds the element that shows an image or a diagram, and turns either into PNG data or a diagram
 * into a file. A diagram is exported anew from its source each time, on the background colour of
 * the editor. A failure to save ends in a notification, while one in `readPng` is left to its
 * caller.
 */
import { errorMessage } from '@quirelle/primitives'
import type { MessageKey } from '#common/i18n'
import { t } from '../../i18n'
import { notification } from '../../notification'
import { notifyExported } from '../../notification/exportedNotice'
import {
  copySvg,
  type DiagramFormat,
  type DiagramSource,
  exportDiagram,
} from '../../services/export/diagramExport'
import { readImagePng } from '../../util/clipboard'

/** What the viewer shows. */
export type Media =
  | { readonly kind: 'image'; readonly url: string }
  | { readonly kind: 'diagram'; readonly source: DiagramSource; readonly label: string }

const FORMAT_NAMES = { svg: 'Scalable Vector Graphics', png: 'Portable Network Graphics' }

export function createContent(media: Media): HTMLElement {
  if (media.kind === 'image') return Object.assign(new Image(), { src: media.url, alt: '', draggable: false })
  const { preview } = media.source
  // A copy, because appending the preview itself would move it out of its place.
  const copy = document.importNode(preview, true)
  copy.role = null
  copy.ariaLabel = null
  const drawing = preview.querySelector('svg')
  // Both queries take the first svg, so the drawing put in stands for the same one in the copy.
  if (drawing) copy.querySelector('svg')?.replaceWith(copySvg(drawing))
  const figure = Object.assign(document.createElement('figure'), { className: 'pk-diagram-block' })
  figure.append(copy)
  return figure
}

/**
 * Read at each call, so that it follows a change of theme. A property that is not set reads as an
 * empty string, which gives white.
 */
const background = (): string =>
  getComputedStyle(document.documentElement).getPropertyValue('--editorBgColor').trim() || '#ffffff'

export async function readPng(media: Media): Promise<Uint8Array> {
  if (media.kind === 'image') return readImagePng(media.url)
  return (await exportDiagram(media.source, 'png', background())).data
}

export async function saveDiagram(source: DiagramSource, format: DiagramFormat): Promise<void> {
  try {
    // Exported before the dialog opens, since the extension is needed for the suggested name and
    // the filter.
    const { data, extension } = await exportDiagram(source, format, background())
    const file = await desktopBridge.dialog.showSave({
      title: t('editor.mediaViewer.saveTitle'),
      defaultPath: `${source.type}-diagram.${extension}`,
      filters: [{ name: FORMAT_NAMES[format], extensions: [extension] }],
    })
    if (!file) return
    await fileUtils.writeFile(file, data)
    notifyExported(file)
  } catch (error) {
    notifyFailure('editor.mediaViewer.saveFailed', error)
  }
}

export function notifyFailure(key: MessageKey, error: unknown): void {
  void notification.notify({ type: 'error', message: t(key, { error: errorMessage(error) }) })
}
