/*
 * Draws diagrams of each kind in a real page and checks the elements that come out: the texts are
 * there, mistakes reject, and a drawing neither reaches outside itself nor changes the next one.
 * Most tests go through draw, which hands renderDiagram the element that beforeEach has just made.
 * Nothing removes these elements, so earlier drawings and their ids stay in the page while later
 * tests run.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import type { DiagramType } from '../../config/blockKinds'
import { renderMermaid } from './mermaidQueue'
import { type DiagramRequest, renderDiagram, renderDiagramForExport } from './renderDiagram'

let target: HTMLElement
// Attached to the page, since an element outside it has no layout to measure, and getElementById
// does not find its parts.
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

// A string and a list are valid JSON, so parsing alone does not refuse them. In the last row the
// first line is a good message, and d alone makes parseSequence throw.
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
  // In the source, :> gives a step a link and :$ names a function to call.
  const linked = (address: string) => `a=>start: a:>${address}\nb=>end: b:$alert\na->b`
  await draw('flowchart', linked('javascript:alert(1)'))
  expect(target.querySelectorAll('a').length).toBe(0)
  await draw('flowchart', linked('https://example.org'))
  expect(target.querySelectorAll('a').length).toBeGreaterThan(0)
  for (const shape of target.querySelectorAll('[marker-end]')) {
    const id = shape.getAttribute('marker-end')?.match(/#(.+)\)/)?.[1]
    expect(target.querySelector(`marker[id="${id}"] path`)).not.toBeNull()
  }
})

test('a flowchart changes nothing outside its own drawing', async () => {
  const plain = 'a=>start: a\nb=>end: b\na->b'
  const steps = `${plain}\nas=>operation: x\nstroke=>operation: x`
  await draw('flowchart', `${steps}\na(lineStyle,x)->__proto__\na@>stroke("#00ff00")\na@>as("script")`)
  // The in operator also sees inherited properties. Had one of the step names, or the line to
  // __proto__, written through to Object.prototype, even an empty object would now have stroke or
  // as.
  expect('stroke' in {} || 'as' in {}).toBe(false)
  await draw('flowchart', plain)
  expect(target.innerHTML).not.toContain('#00ff00')
})

test('the line of a flowchart loads no picture', async () => {
  // The library ends a style at the first bracket.
  const style = String.raw`{"fill":"url(https://example.org/a\u0029","stroke":"#00ff00"}`
  await draw('flowchart', `a=>start: a\nb=>end: b\na->b\na@>b(${style})`)
  expect(target.innerHTML).toContain('#00ff00')
  expect(target.innerHTML).not.toContain('example.org')
})

test('a failed Mermaid diagram does not stop the next ones, which are drawn one after the other', async () => {
  const others = [0, 1].map(() => document.body.appendChild(document.createElement('div')))
  // Not awaited yet, so that the other two are requested while this one is still pending.
  const failing = renderMermaid({ target, code: 'nothing of the kind' })
  const drawings = others.map((other) => renderMermaid({ target: other, code: 'graph LR\n a-->b' }))
  await expect(failing).rejects.toThrow()
  await Promise.all(drawings)
  const [first = 0, second = 0] = others.map((other) =>
    Number(other.querySelector('svg')?.id.slice('pk-mermaid-'.length)),
  )
  // Numbers that follow each other, such as pk-mermaid-4 and pk-mermaid-5, show that the drawings
  // were made in the order of the calls.
  expect(second).toBe(first + 1)
})

test('an export has no HTML in its labels, and keeps front matter', async () => {
  const code = '---\ntitle: Name\n---\ngraph LR\n  a["`**b**`"]'
  await renderDiagramForExport({ type: 'mermaid', code, target })
  expect(target.querySelector('foreignObject')).toBeNull()
  expect(target.textContent).toContain('Name')
})
