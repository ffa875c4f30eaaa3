/// <reference lib="esnext.typedarrays" />
import { resolveLinkHref } from 'kivo'
import type { PandocExportFormat } from '#common/pandocFormats'
import { log } from '../../log'
import { drawAsPng, fetched } from '../../util/clipboard'

/**
 * The kinds of pictures that the programs for each format show. Null stands for all that a web page can have. Writer would load
 * the files to which an SVG refers, too.
 */
const SHOWN: Readonly<Record<PandocExportFormat['id'], string | null>> = {
  docx: 'png|jpe?g|gif',
  odt: 'png|jpe?g|gif',
  epub: 'png|jpe?g|gif|svg',
  rtf: 'png|jpe?g',
  latex: 'png|jpe?g',
  rst: null,
  org: null,
  mediawiki: null,
  textile: null,
}
/** On Windows, this leads to another machine, which asks for a login. */
const HOST = /^(?:file:)?[\\/]{2}(?!\/[^\\/])/i
/** Letters in a drawing stay sharp on paper. */
const DRAWING_SCALE = 2
const DRAWN_AT_ONCE = 6

type Redrawn = Awaited<ReturnType<typeof drawAsPng>> | null

/** Draws the pictures anew that would be missing in a format. One that cannot be read stays as it is. */
export async function redrawPictures(
  article: Element,
  { id }: PandocExportFormat,
  folder: string,
): Promise<void> {
  const kinds = SHOWN[id]
  if (!kinds) return
  const isShown = new RegExp(`\\.(?:${kinds})(?:[?#]|$)|^(?:data:)?image/(?:${kinds})\\b`, 'i')
  const redrawn = new Map<string, Redrawn>()
  const pictures = [...article.querySelectorAll('img')]
  const sources = new Set(pictures.map((picture) => picture.getAttribute('src') ?? ''))
  const waiting = [...sources]
    .filter((source) => source && !isShown.test(source) && !HOST.test(source))
    .values()
  const work = async () => {
    for (const source of waiting) redrawn.set(source, await redraw(resolveLinkHref(source, folder), isShown))
  }
  await Promise.all(Array.from({ length: DRAWN_AT_ONCE }, work))
  for (const picture of pictures) {
    const drawing = redrawn.get(picture.getAttribute('src') ?? '')
    if (!drawing) continue
    picture.src = `data:image/png;base64,${drawing.png.toBase64()}`
    if (!picture.matches('[width], [height], [style]')) picture.width = drawing.width
  }
}

async function redraw(address: string, isShown: RegExp): Promise<Redrawn> {
  try {
    const file = fetched(await desktopBridge.clipboard.readImageSource(address))
    if (isShown.test(file.mime)) return null
    return await drawAsPng(file, file.mime.startsWith('image/svg') ? DRAWING_SCALE : 1)
  } catch (error) {
    log.warn('A picture is exported as it is:', error)
    return null
  }
}
