import { type BlockState, type DiagramState, type KivoOptions, MarkdownToState } from 'kivo'
import type { DiagramPicture } from '#common/exports'
import { log } from '../../log'
import { drawPicture } from './diagramExport'

/** The diagrams of a document in the colours of paper, for programs that cannot draw them. One with a mistake is left out. */
export async function drawDiagramPictures(
  markdown: string,
  settings: Pick<KivoOptions, 'sequenceTheme' | 'plantumlServer'>,
): Promise<DiagramPicture[]> {
  const pictures: DiagramPicture[] = []
  for (const { meta, text: code } of diagramsIn(new MarkdownToState().generate(markdown))) {
    const diagram = { type: meta.type, code }
    try {
      const picture = await drawPicture({
        ...diagram,
        ...settings,
        mermaidTheme: 'default',
        vegaTheme: 'latimes',
      })
      pictures.push({ ...diagram, ...picture })
    } catch (error) {
      log.warn('A diagram is exported as its source:', error)
    }
  }
  return pictures
}

function diagramsIn(blocks: readonly BlockState[]): DiagramState[] {
  return blocks.flatMap((block) => {
    if (block.name === 'diagram') return [block]
    return 'children' in block ? diagramsIn(block.children) : []
  })
}
