import * as vega from 'vega'
import { expressionInterpreter } from 'vega-interpreter'
import { compile, type TopLevelSpec } from 'vega-lite'
import { dark, latimes } from 'vega-themes'
import { serveDrawings } from './drawingWorker'

/** What the library exports without declaring it. */
declare module 'vega' {
  const textMetrics: { width(item: { readonly limit?: number }, text: unknown): number }
  function font(item: object): string
  function formats(name: string, read: (text: string, format: TableFormat) => object[]): void
}

interface TableFormat {
  readonly delimiter: string
  /** The names of the columns, if they do not stand in the first row. */
  readonly header?: readonly string[]
}

export interface ChartJob {
  readonly source: string
  readonly theme: string
  /** What the page has fetched for the chart, by address. */
  readonly data: ReadonlyMap<string, Blob>
}

/** The application asks for one of these; any other name draws in the library's own colours. */
const THEMES = new Map<string, object>(Object.entries({ latimes, dark }))

/** In pixels. A worker has no container to measure; the drawing is scaled to its place. */
const CONTAINER_WIDTH = 800

measureTexts()
vega.formats('csv', (text, format) => readTable(text, { ...format, delimiter: ',' }))
vega.formats('tsv', (text, format) => readTable(text, { ...format, delimiter: '\t' }))
vega.formats('dsv', readTable)

serveDrawings(async ({ source, theme, data }: ChartJob) => {
  const chart: unknown = JSON.parse(source)
  if (!isChart(chart)) throw new Error('The source of a chart is an object')
  const logger = vega.logger(vega.None)
  const { spec } = compile(withWidth(chart), { config: THEMES.get(theme), logger })
  const missing: string[] = []
  const load = async (address: string): Promise<string> => {
    const file = data.get(address)
    if (!file) missing.push(address)
    return file?.text() ?? ''
  }
  const view = new vega.View(vega.parse(spec, {}, { ast: true }), {
    // The browser lets nothing be compiled here.
    expr: expressionInterpreter,
    loader: { ...vega.loader(), load },
    logger,
    renderer: 'none',
  })
  const svg = await view.toSVG().finally(() => view.finalize())
  // The library would draw the chart without its data.
  if (missing.length > 0)
    throw new Error(`Charts load from web addresses in their source only, not from ${missing.join(', ')}`)
  return svg
})

/** The compiler says what else is wrong with it. */
const isChart = (value: unknown): value is TopLevelSpec =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const withWidth = (chart: TopLevelSpec): TopLevelSpec =>
  'width' in chart && chart.width === 'container'
    ? { autosize: { type: 'fit-x', contains: 'padding' }, ...chart, width: CONTAINER_WIDTH }
    : chart

/** Without a page the library only estimates how wide a text is. */
function measureTexts(): void {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return
  vega.textMetrics.width = (item, text) => {
    context.font = vega.font(item)
    return Math.min(context.measureText(String(text ?? '').trim()).width, item.limit || Infinity)
  }
}

/** The library would compile a function for each table, which the browser refuses here. */
function readTable(text: string, { delimiter, header }: TableFormat): object[] {
  const mark = delimiter.replace(/\W/g, '\\$&')
  const cells = new RegExp(`(?:"((?:[^"]|"")*)"|([^${mark}\r\n]*))(${mark}|\r\n?|\n|$)`, 'gy')
  const rows: string[][] = []
  let row: string[] = []
  for (const [, quoted, plain = '', end] of text.replace(/\r?\n$/, '').matchAll(cells)) {
    row.push(quoted?.replaceAll('""', '"') ?? plain)
    if (end === delimiter) continue
    rows.push(row)
    row = []
    if (!end) break
  }
  const names = header ?? rows.shift() ?? []
  return rows.map((values) => Object.fromEntries(names.map((name, at) => [name, values[at] ?? ''])))
}
