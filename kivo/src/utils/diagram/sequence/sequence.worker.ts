/*
 * Draws sequence diagrams as markup in a worker, apart from the page's thread.
 */
import { serveDrawings } from '../drawingWorker'
import { drawSequence } from './drawSequence'

export interface SequenceJob {
  readonly source: string
  readonly theme?: string
}

serveDrawings(async ({ source, theme }: SequenceJob) => drawSequence(source, theme))
