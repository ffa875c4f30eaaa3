import { renderDiagramForExport } from 'kivo'
import { fetched } from '../../util/clipboard'
import { canvasToPng, MAX_PIXELS } from '../../util/png'

type Diagram = Omit<Parameters<typeof renderDiagramForExport>[0], 'target'>

/** A diagram of the document, with the settings that it was drawn with. */
export interface DiagramSource extends Diagram {
  /** Where it stands in the document. */
  readonly preview: HTMLElement
}

export type DiagramFormat = 'svg' | 'png'

interface ExportDiagramResult {
  readonly data: Uint8Array
  readonly mime: string
  readonly extension: DiagramFormat
}

interface SerializedSvg {
  readonly markup: string
  readonly width: number
  readonly height: number
}

interface SvgOptions {
  readonly inlineStyles: boolean
  readonly background: string
}

const PNG_SCALE = 2
/** These get their colours from the page's style sheet. */
const NEEDS_INLINE_STYLES = ['flowchart', 'sequence']
const INLINED_PROPERTIES = [
  'fill',
  'fill-opacity',
  'stroke',
  'stroke-width',
  'stroke-opacity',
  'stroke-dasharray',
  'color',
  'font-family',
  'font-size',
  'font-weight',
  'font-style',
  'text-anchor',
]
const MAX_STYLED_ELEMENTS = 5000
const PLANTUML_SRC = /^(https?:\/\/.+?)\/(?:svg|png|txt)\/([\w-]+)$/
const SVG = 'http://www.w3.org/2000/svg'
const XMLNS = 'http://www.w3.org/2000/xmlns/'

/** The diagram as a file of its own. The background keeps the pale text of a dark theme readable wherever it is opened. */
export async function exportDiagram(
  source: DiagramSource,
  format: DiagramFormat,
  background: string,
): Promise<ExportDiagramResult> {
  if (source.type === 'plantuml') return exportPlantuml(source.preview, format)
  const live = source.preview.querySelector('svg')
  if (!live) throw new Error('The diagram has not rendered')
  const options = { inlineStyles: NEEDS_INLINE_STYLES.includes(source.type), background }
  const svg =
    source.type === 'mermaid'
      ? await withHiddenDrawing(source, (preview) => serializeDrawing(preview, options))
      : serializeSvg(live, options)
  return format === 'svg'
    ? { data: new TextEncoder().encode(svg.markup), mime: 'image/svg+xml', extension: format }
    : { data: await rasterize(svg, background), mime: 'image/png', extension: format }
}

async function exportPlantuml(preview: HTMLElement, format: DiagramFormat): Promise<ExportDiagramResult> {
  const [, server, encoded] = PLANTUML_SRC.exec(preview.querySelector('img')?.src ?? '') ?? []
  if (!server || !encoded) throw new Error('The PlantUML diagram has no render URL')
  const { data, mime } = fetched(await diagram.fetchPlantuml(server, encoded, format))
  return { data, mime, extension: format }
}

/** The size at which it was drawn, not the one that the column of text allows. */
function naturalSvgSize(svg: SVGSVGElement): { width: number; height: number } {
  const drawn = svg.viewBox.baseVal
  const laidOut = svg.getBoundingClientRect()
  return {
    width: pixels(drawn.width || laidOut.width),
    height: pixels(drawn.height || laidOut.height),
  }
}

const pixels = (length: number): number => Math.max(1, Math.round(length))

/** A diagram that stands in no document, as a PNG on white, with the width at which it was drawn. */
export async function drawPicture(wanted: Diagram): Promise<{ png: Uint8Array; width?: number }> {
  if (wanted.type === 'plantuml') {
    // Nothing is loaded in a document that is not shown: of this picture only the address is wanted.
    const target = document.implementation.createHTMLDocument('').createElement('div')
    await renderDiagramForExport({ ...wanted, target })
    return { png: (await exportPlantuml(target, 'png')).data }
  }
  return withHiddenDrawing(wanted, async (preview) => {
    const svg = serializeDrawing(preview, { inlineStyles: false, background: '#ffffff' })
    return { png: await rasterize(svg, '#ffffff'), width: svg.width }
  })
}

/** Draws it without the HTML labels of Mermaid, which other programs drop and a canvas refuses. */
async function withHiddenDrawing<Result>(
  wanted: Diagram,
  use: (preview: HTMLElement) => Result | Promise<Result>,
): Promise<Result> {
  const host = Object.assign(document.createElement('figure'), {
    className: 'pk-diagram-block',
    ariaHidden: 'true',
  })
  host.style.cssText = 'position: fixed; left: -99999px; top: 0; contain: paint'
  const target = Object.assign(document.createElement('div'), { className: 'pk-diagram-preview' })
  host.append(target)
  document.body.append(host)
  try {
    await renderDiagramForExport({ ...wanted, target })
    return await use(target)
  } finally {
    host.remove()
  }
}

function serializeDrawing(preview: HTMLElement, options: SvgOptions): SerializedSvg {
  const svg = preview.querySelector('svg')
  if (!svg) throw new Error('The diagram could not be re-rendered for export')
  return serializeSvg(svg, options)
}

/** A copy at its natural size. */
export function copySvg(svg: SVGSVGElement): SVGSVGElement {
  const { width, height } = naturalSvgSize(svg)
  const copy = document.importNode(svg, true)
  copy.setAttribute('width', String(width))
  copy.setAttribute('height', String(height))
  if (!copy.hasAttribute('viewBox')) copy.setAttribute('viewBox', `0 0 ${width} ${height}`)
  copy.style.removeProperty('max-width')
  return copy
}

function serializeSvg(svg: SVGSVGElement, { inlineStyles, background }: SvgOptions): SerializedSvg {
  const size = naturalSvgSize(svg)
  const copy = copySvg(svg)
  if (inlineStyles) inlineComputedStyles(svg, copy)
  // The serializer declares these itself, and would declare them twice beside attributes that only have their names.
  for (const name of ['xmlns', 'xmlns:xlink']) copy.removeAttribute(name)
  copy.setAttributeNS(XMLNS, 'xmlns:xlink', 'http://www.w3.org/1999/xlink')
  const { x, y } = copy.viewBox.baseVal
  const backdrop = document.createElementNS(SVG, 'rect')
  const attributes = { x: Math.floor(x), y: Math.floor(y), ...size, style: `fill:${background}` }
  for (const [name, value] of Object.entries(attributes)) backdrop.setAttribute(name, String(value))
  copy.prepend(backdrop)
  const markup = `<?xml version="1.0" encoding="UTF-8"?>\n${new XMLSerializer().serializeToString(copy)}`
  return { markup, ...size }
}

function inlineComputedStyles(live: SVGElement, copy: SVGElement): void {
  const originals = [live, ...live.querySelectorAll('*')]
  if (originals.length > MAX_STYLED_ELEMENTS) return
  const copies = [copy, ...copy.querySelectorAll('*')]
  for (const [index, original] of originals.entries()) {
    const computed = getComputedStyle(original)
    const own = original.getAttribute('style')?.trimEnd().replace(/;$/, '')
    const declarations = INLINED_PROPERTIES.map((name) => {
      const value = computed.getPropertyValue(name)
      return value && `${name}:${value}`
    })
    copies[index]?.setAttribute('style', [own, ...declarations].filter(Boolean).join(';'))
  }
}

async function rasterize({ markup, width, height }: SerializedSvg, background: string): Promise<Uint8Array> {
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`
  await image.decode().catch(() => {
    throw new Error('The diagram could not be read back as an image')
  })
  const scale = Math.min(PNG_SCALE, Math.sqrt(MAX_PIXELS / (width * height)))
  const size = [pixels(width * scale), pixels(height * scale)] as const
  const png = await canvasToPng(...size, (context) => {
    context.fillStyle = background
    context.fillRect(0, 0, ...size)
    context.drawImage(image, 0, 0, ...size)
  })
  if (!png) throw new Error('The diagram could not be rasterised')
  return png
}
