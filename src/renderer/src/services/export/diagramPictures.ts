/// <reference lib="esnext.typedarrays" />
import { findDiagrams, type KivoOptions } from 'kivo'
import { log } from '../../log'
import { drawPicture } from './diagramExport'

/** Draws the diagrams of an article as pictures in the colours of paper. One with a mistake stays as its source. */
export async function drawDiagramPictures(
  article: Element,
  { sequenceTheme, plantumlServer }: Pick<KivoOptions, 'sequenceTheme' | 'plantumlServer'>,
): Promise<void> {
  const colours = { mermaidTheme: 'default', vegaTheme: 'latimes', sequenceTheme }
  const draw = ({ type, code }: ReturnType<typeof findDiagrams>[number]) =>
    drawPicture({ type, code, plantumlServer, ...colours }).catch((error) => {
      log.warn('A diagram is exported as its source:', error)
      return null
    })
  const diagrams = findDiagrams(article)
  // A server that does not answer costs its time limit once, not for each diagram.
  const fromServer = new Map<string, ReturnType<typeof draw>>()
  for (const diagram of diagrams)
    if (diagram.type === 'plantuml' && !fromServer.has(diagram.code))
      fromServer.set(diagram.code, draw(diagram))

  // Each drawing starts a worker of its own: one after the other, they would take many times as long.
  const insert = async (diagram: (typeof diagrams)[number]): Promise<void> => {
    const drawn = await (diagram.type === 'plantuml' ? fromServer.get(diagram.code) : draw(diagram))
    if (!drawn) return
    const picture = article.ownerDocument.createElement('img')
    picture.src = `data:image/png;base64,${drawn.png.toBase64()}`
    if (drawn.width) picture.width = drawn.width
    const paragraph = article.ownerDocument.createElement('p')
    paragraph.append(picture)
    diagram.element.replaceWith(paragraph)
  }
  await Promise.all(diagrams.map(insert))
}
