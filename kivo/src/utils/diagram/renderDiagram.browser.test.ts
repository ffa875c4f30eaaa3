import { beforeEach, describe, expect, test } from 'vitest'
import type { DiagramType } from '../../config/blockKinds'
import { renderMermaid } from './mermaidQueue'
import { type DiagramRequest, renderDiagram, renderDiagramForExport } from './renderDiagram'

let target: HTMLElement
beforeEach(() => {
  target = document.body.appendChild(document.createElement('div'))
})

const draw = (type: DiagramType, code: string, options: Partial<DiagramRequest> = {}): Promise<void> =>
  renderDiagram({ type, code, target, ...options })

const BARS = {
  data: { values: [{ a: 'first bar', b: 2 }] },
  mark: 'bar',
  encoding: { x: { field: 'a' }, y: { field: 'b', type: 'quantitative' } },
}

describe('a drawing shows the texts of its source', () => {
  test.each<[DiagramType, string, string[]]>([
    ['mermaid', 'graph LR\n  A[first] --> B[second]', ['first', 'second']],
    ['vega-lite', JSON.stringify(BARS), ['first bar']],
    ['flowchart', 'a=>start: first\nb=>end: second\na->b', ['first', 'second']],
    ['sequence', 'first->second: third', ['first', 'second', 'third']],
  ])('%s', async (type, code, texts) => {
    await draw(type, code)
    for (const text of texts) expect(target.querySelector('svg')?.textContent).toContain(text)
  })

  test('plantuml, whose picture comes from the server', async () => {
    await draw('plantuml', '@startuml\na -> b\n@enduml', { plantumlServer: 'http://localhost:1' })
    expect(target.querySelector('img')?.src).toMatch(/^http:\/\/localhost:1\/svg\/[\w-]+$/)
  })
})

test.each<[string, DiagramType, string]>([
  ['no diagram', 'mermaid', 'nothing of the kind'],
  ['broken JSON', 'vega-lite', '{'],
  ['a chart that is an address', 'vega-lite', '"https://example.org/chart.json"'],
  ['a chart that is a list', 'vega-lite', '[]'],
  ['unconnected steps', 'flowchart', 'a=>start: a'],
  ['an unknown step', 'flowchart', 'a=>start: a\nb->a'],
  ['a line without meaning', 'sequence', 'a->b: c\nd'],
])('fails for %s', async (_, type, code) => {
  await expect(draw(type, code)).rejects.toThrow()
})

test('charts load their data from the web, and from nowhere else', async () => {
  const load = (url: string) => draw('vega-lite', JSON.stringify({ ...BARS, data: { url } }))
  await expect(load('file:///etc/passwd')).rejects.toThrow('/etc/passwd')
  await expect(load('notes.json')).rejects.toThrow('notes.json')
  await load(`${location.origin}/kivo/tsconfig.json`)
})

test('a chart passes on nothing of the data that it has loaded', async () => {
  const url = `${location.origin}/kivo/package.json`
  const picture = (data: object) => ({
    data,
    transform: [{ calculate: "'https://example.org/' + datum.name", as: 'address' }],
    mark: { type: 'image', width: 9, height: 9 },
    encoding: { url: { field: 'address' } },
  })
  await draw('vega-lite', JSON.stringify(picture({ values: [{ name: 'kivo' }] })))
  expect(target.querySelector('image')?.outerHTML).toContain('https://example.org/kivo')
  await draw('vega-lite', JSON.stringify(picture({ url })))
  expect(target.querySelector('image')?.getAttribute('xlink:href') ?? '').toBe('')
  const link = {
    data: { url },
    mark: { type: 'point', href: { expr: "'https://example.org/' + datum.name" } },
  }
  await draw('vega-lite', JSON.stringify(link))
  expect(target.innerHTML).not.toContain('example.org')
  const next = { signal: `'${location.origin}/missing/' + data('source_0')[0].name` }
  const chain = {
    layer: [
      { ...BARS, data: { url } },
      { ...BARS, data: { url: next } },
    ],
  }
  await expect(draw('vega-lite', JSON.stringify(chain))).rejects.toThrow('made of data')
})

test('the drawing of a chart refers to nothing outside itself', async () => {
  const computed = (text: string) => ({ expr: `'${text}'` })
  const address = computed('url(https://example.org/a#b)')
  const chart = {
    ...BARS,
    title: { text: 'Sales (a)', color: address },
    background: address,
    mark: {
      type: 'bar',
      fill: address,
      stroke: computed('u\\\\72l(https://example.org)'),
      blend: computed('multiply;mask-image:image-set("https://example.org" 1x)'),
    },
    config: {
      axis: { labelColor: address, domainColor: address, tickColor: address, gridColor: address },
      view: { fill: address },
    },
  }
  await draw('vega-lite', JSON.stringify(chart))
  expect(target.innerHTML).toContain('Sales (a)')
  expect(target.innerHTML).not.toContain('example.org')
})

test('each chart is clipped by its own frame', async () => {
  const clipped = JSON.stringify({ ...BARS, mark: { type: 'bar', clip: true } })
  const other = document.body.appendChild(document.createElement('div'))
  await draw('vega-lite', clipped, { target: other })
  await draw('vega-lite', clipped)
  const id =
    target
      .querySelector('[clip-path]')
      ?.getAttribute('clip-path')
      ?.match(/#(.+)\)/)?.[1] ?? ''
  expect(target.contains(document.getElementById(id))).toBe(true)
})

test('flowcharts link to the web only, call nothing, and have arrow heads of their own', async () => {
  const linked = (address: string) => `a=>start: a:>${address}\nb=>end: b:$alert\na->b`
  await draw('flowchart', linked('javascript:alert(1)'))
  expect(target.querySelectorAll('a').length).toBe(0)
  await draw('flowchart', linked('https://example.org'))
  expect(target.querySelectorAll('a').length).toBeGreaterThan(0)
  for (const shape of target.querySelectorAll('[marker-end]')) {
    const id = shape.getAttribute('marker-end')?.match(/#(.+)\)/)?.[1]
    expect(target.querySelector(`marker[id="${id}"] use`)).not.toBeNull()
  }
})

test('a failed Mermaid diagram does not stop the next ones, which are drawn one after the other', async () => {
  const others = [0, 1].map(() => document.body.appendChild(document.createElement('div')))
  const failing = renderMermaid({ target, code: 'nothing of the kind' })
  const drawings = others.map((other) => renderMermaid({ target: other, code: 'graph LR\n a-->b' }))
  await expect(failing).rejects.toThrow()
  await Promise.all(drawings)
  const [first = 0, second = 0] = others.map((other) =>
    Number(other.querySelector('svg')?.id.slice('pk-mermaid-'.length)),
  )
  expect(second).toBe(first + 1)
})

test('an export has no HTML in its labels, and keeps front matter', async () => {
  const code = '---\ntitle: Name\n---\ngraph LR\n  a["`**b**`"]'
  await renderDiagramForExport({ type: 'mermaid', code, target })
  expect(target.querySelector('foreignObject')).toBeNull()
  expect(target.textContent).toContain('Name')
})
