/// <reference lib="esnext.typedarrays" />
import { findDiagrams, type KivoOptions } from 'kivo'
import { log } from '../../log'
import { drawPicture } from './diagramExport'

/** Draws the diagrams of an article as pictures in the colours of paper. One with a mistake stays as its source. */
export async function drawDiagramPictures(
  article: Element,
  { sequenceTheme, plantumlServer }: Pick<KivoOptions, 'sequenceTheme' | 'plantumlServer'>,
): Promise<void> {
  for (const { type, code, element } of findDiagrams(article)) {
    try {
      const colours = { mermaidTheme: 'default', vegaTheme: 'latimes', sequenceTheme }
      const { png, width } = await drawPicture({ type, code, plantumlServer, ...colours })
      const picture = article.ownerDocument.createElement('img')
      picture.src = `data:image/png;base64,${png.toBase64()}`
      if (width) picture.width = width
      element.replaceWith(picture)
    } catch (error) {
      log.warn('A diagram is exported as its source:', error)
    }
  }
}
