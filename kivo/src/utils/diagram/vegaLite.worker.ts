import * as vega from 'vega'
import { expressionInterpreter } from 'vega-interpreter'
import { compile, type TopLevelSpec } from 'vega-lite'
import { dark, latimes } from 'vega-themes'
import { serveDrawings } from './drawingWorker'

/** What the library exports without declaring it. */
declare module 'vega' {
  const textMetrics: { width(item: { readonly limit?: number }, text: unknown): number }
  function font(item: object): string
}

export interface ChartJob {
  readonly source: string
  readonly theme: string
}

/** The application asks for one of these; any other name draws in the library's own colours. */
const THEMES = new Map<string, object>(Object.entries({ latimes, dark }))

/** In pixels. A worker has no container to measure; the drawing is scaled to its place. */
const CONTAINER_WIDTH = 800

measureTexts()

serveDrawings(async ({ source, theme }: ChartJob) => {
  const chart: unknown = JSON.parse(source)
  if (!isChart(chart)) throw new Error('The source of a chart is an object')
  const logger = vega.logger(vega.None)
  const { spec } = compile(withWidth(chart), { config: THEMES.get(theme), logger })
  if (hasMadeUpAddress(spec)) throw new Error('The address of data cannot be made of data')
  const loader = new WebLoader()
  // Expressions are interpreted: compiled, they would be script of the document's.
  const view = new vega.View(vega.parse(spec, {}, { ast: true }), {
    expr: expressionInterpreter,
    loader: loader.loader,
    logger,
    renderer: 'none',
  })
  const svg = await view.toSVG().finally(() => view.finalize())
  // The library would draw the chart without its data.
  if (loader.failure) throw loader.failure
  return svg
})

/** The compiler says what else is wrong with it. */
const isChart = (value: unknown): value is TopLevelSpec =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Whether an expression says where data comes from, here or in a part of the chart. */
const hasMadeUpAddress = ({ data = [], marks = [] }: vega.Spec): boolean =>
  data.some((source) => 'url' in source && typeof source.url !== 'string') ||
  marks.some((mark) => mark.type === 'group' && hasMadeUpAddress(mark))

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

/**
 * Loads what a chart refers to, from the web and from nowhere else. Data can come from a server that only this machine
 * reaches: after that there is no address that could pass it on, neither of a picture nor of a link.
 */
class WebLoader {
  readonly loader = vega.loader()
  failure: unknown = null
  private hasData = false

  constructor() {
    const { loader } = this
    const sanitize = loader.sanitize.bind(loader)
    const load = loader.load.bind(loader)
    loader.sanitize = async (uri, options) => {
      if (this.hasData && options.context === 'image')
        throw new Error('A chart with loaded data has no pictures')
      if (this.hasData && options.context === 'href') return { href: '' }
      if (!/^https?:\/\//i.test(uri)) throw new Error(`Charts load from the web only, not ${uri}`)
      return sanitize(uri, options)
    }
    loader.load = async (uri, options) => {
      this.hasData = true
      try {
        return await load(uri, options)
      } catch (error) {
        this.failure ??= error
        throw error
      }
    }
  }
}
