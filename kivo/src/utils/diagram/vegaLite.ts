import embed, { vega } from 'vega-embed'

/** The application asks for one of these; any other name draws in the library's own colours. */
const THEMES = ['latimes', 'dark'] as const

/** Draws a chart as a picture: a click on it is the editor's. */
export async function drawVegaLite(source: string, target: HTMLElement, theme = ''): Promise<void> {
  const chart: unknown = JSON.parse(source)
  if (!isRecord(chart)) throw new Error('The source of a chart is an object')
  // Here a chart could set the options of its embedding.
  const { usermeta: _, ...specification } = chart
  const loader = new WebLoader()
  const { finalize } = await embed(target, specification, {
    actions: false,
    tooltip: false,
    renderer: 'svg',
    theme: THEMES.find((name) => name === theme),
    ast: true,
    defaultStyle: false,
    bind: document.createElement('div'),
    logLevel: vega.Error,
    loader: loader.loader,
  })
  finalize()
  // The library would draw the chart without its data.
  if (loader.failure) throw loader.failure
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Loads what a chart refers to, from the web and from nowhere else. */
class WebLoader {
  readonly loader = vega.loader()
  failure: unknown = null

  constructor() {
    const { loader } = this
    const sanitize = loader.sanitize.bind(loader)
    const load = loader.load.bind(loader)
    loader.sanitize = async (uri, options) => {
      if (!/^https?:\/\//i.test(uri)) throw new Error(`Charts load from the web only, not ${uri}`)
      return sanitize(uri, options)
    }
    loader.load = async (uri, options) => {
      try {
        return await load(uri, options)
      } catch (error) {
        this.failure ??= error
        throw error
      }
    }
  }
}
