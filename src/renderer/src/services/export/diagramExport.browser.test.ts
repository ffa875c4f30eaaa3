/*
 * Draws real diagrams in a browser, exports them and decodes the result again, so that the checks
 * see the finished SVG or PNG. `drawn` renders into a preview on the page and returns the source
 * that `exportDiagram` takes. The PlantUML tests put a stub in the place of the global `diagram`,
 * so the answers and their timing are in the test's hands.
 */
import 'kivo/style.css'
import { renderDiagramForExport } from 'kivo'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type DiagramSource, exportDiagram } from './diagramExport'
import { drawDiagramPictures } from './diagramPictures'

async function drawn(type: DiagramSource['type'], code: string): Promise<DiagramSource> {
  // It must be attached to the page: sizes and computed styles, which the export reads, come from
  // layout.
  const preview = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => preview.remove())
  preview.className = 'pk-diagram-preview'
  // Narrower than the drawings, so that a width taken from the column instead of the drawing fails
  // the check for more than 20.
  preview.style.width = '20px'
  await renderDiagramForExport({
    type,
    code,
    target: preview,
    htmlLabels: true,
    plantumlServer: 'http://localhost:1/uml',
  })
  return { type, code, preview }
}

test.each([
  ['mermaid', 'graph LR\n  A[label] --> B'],
  ['flowchart', 'a=>start: label\nb=>end: b\na->b'],
  ['sequence', 'a->b: label'],
  ['vega-lite', '{"data":{"values":[{"a":"label"}]},"mark":"bar","encoding":{"x":{"field":"a"}}}'],
] as const)('a %s diagram leaves at the size it was drawn, with its labels as text', async (type, code) => {
  const source = await drawn(type, code)
  const { data } = await exportDiagram(source, 'svg', '#123456')
  const svg = new DOMParser().parseFromString(new TextDecoder().decode(data), 'image/svg+xml').documentElement
  // Broken XML makes the parser return a `parsererror` element, not throw.
  expect(svg.querySelector('parsererror, foreignObject')).toBeNull()
  expect(svg.firstElementChild?.getAttribute('style')).toBe('fill:#123456')
  expect(Array.from(svg.querySelectorAll('text'), (text) => text.textContent)).toContain('label')
  const width = Number(svg.getAttribute('width'))
  expect(width).toBeGreaterThan(20)
  const png = await createImageBitmap(
    new Blob([(await exportDiagram(source, 'png', '#123456')).data.slice()]),
  )
  // A drawing 150 wide becomes a picture 300 wide. This holds as long as the pixel limit in
  // `rasterize` does not lower the scale.
  expect(png.width).toBe(2 * width)
})

test.each([
  ['flowchart', 'a=>start: a\nb=>end: b\na->b'],
  ['sequence', 'a->b: c\na-->>b: d'],
] as const)('nothing in the picture of a %s diagram is darker than its dark ground', async (type, code) => {
  const source = await drawn(type, code)
  // Set after drawing, because the styles of these two types are computed at the time of export.
  source.preview.style.cssText = '--editor-color: #fff; --editor-bg-color: #888'
  const { data } = await exportDiagram(source, 'png', '#888')
  const picture = await createImageBitmap(new Blob([data.slice()]))
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
  context?.drawImage(picture, 0, 0)
  const pixels = context?.getImageData(0, 0, picture.width, picture.height).data
  // The least of all bytes, alpha included. The ground is 0x88 (136) and the lowest value that
  // passes is 129, which leaves 7 steps for rounding.
  expect(pixels?.reduce((darkest, value) => Math.min(darkest, value))).toBeGreaterThan(0x80)
})

test('a PlantUML diagram comes from its server, in the wanted format', async () => {
  const fetchPlantuml = vi.fn(async () => ({ ok: false, error: 'No answer' }))
  vi.stubGlobal('diagram', { fetchPlantuml })
  await expect(exportDiagram(await drawn('plantuml', 'a -> b'), 'png', '')).rejects.toThrow('No answer')
  expect(fetchPlantuml).toHaveBeenCalledWith(
    'http://localhost:1/uml',
    expect.stringMatching(/^[\w-]+$/),
    'png',
  )
})

test('a PlantUML server is asked for all diagrams of a document at the same time, and once for each', async () => {
  // Nothing resolves until the test calls these, so two entries mean that the second request did
  // not wait for the first.
  const answers: (() => void)[] = []
  const fetchPlantuml = vi.fn(
    () =>
      new Promise((resolve) =>
        answers.push(() => resolve({ ok: true, mime: 'image/png', data: Uint8Array.of(1) })),
      ),
  )
  vi.stubGlobal('diagram', { fetchPlantuml })
  const article = document.createElement('article')
  for (const code of ['a -> b', 'c -> d', 'a -> b'])
    article.innerHTML += `<pre><code class="language-plantuml">${code.replace('>', '&gt;')}</code></pre>`
  const drawing = drawDiagramPictures(article, {
    sequenceTheme: 'simple',
    plantumlServer: 'http://localhost:1',
  })
  await expect.poll(() => answers.length).toBe(2)
  for (const answer of answers) answer()
  await drawing
  // Three pictures from two answers: both diagrams with the code `a -> b` share one.
  expect(article.querySelectorAll(':scope > p > img')).toHaveLength(3)
})
