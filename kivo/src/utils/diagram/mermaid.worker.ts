import mermaid from 'mermaid'
import { serveDrawings } from './drawingWorker'

/** The themes that a document's diagrams can have. */
const THEMES = [
  'default',
  'forest',
  'neutral',
  'base',
  'dark',
  'neo',
  'neo-dark',
  'redux',
  'redux-dark',
  'redux-color',
  'redux-dark-color',
] as const

export interface MermaidJob {
  readonly code: string
  readonly theme?: string
}

const optionsOf = ({ theme }: MermaidJob) => ({
  config: {
    startOnLoad: false,
    securityLevel: 'strict',
    theme: THEMES.find((name) => name === theme) ?? 'default',
    // In pixels. A wider plan would be shrunk to the width of the text, with its words.
    gantt: { useWidth: 750 },
  } as const,
})

serveDrawings<MermaidJob>(
  async (job) => (await mermaid.render('drawing', job.code, optionsOf(job))).svg,
  (job) => mermaid.prepare(job.code, optionsOf(job)),
)
