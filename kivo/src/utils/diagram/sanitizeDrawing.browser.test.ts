/*
 * Passes small drawings through sanitizeDrawing and compares the markup that is left. Each row of
 * the first test reaches for the same host in another way, and no trace of it may remain; the
 * second test holds what must survive.
 */
import { expect, test } from 'vitest'
import { sanitizeDrawing } from './sanitizeDrawing'

/**
 * Without a source, no address in the content counts as the document's own.
 */
const shown = (content: string, source = ''): string =>
  sanitizeDrawing(`<svg>${content}</svg>`, 'pk-drawing', (address) => source.includes(address)).outerHTML

test.each([
  '<rect fill="url(https://example.org/a#b)"/>',
  '<rect fill="u\\72l(https://example.org/a)"/>',
  '<rect mask="url(https://example.org/a#b)"/>',
  '<rect style="fill: url(https://example.org/a)"/>',
  '<g style="mask-image: image-set(&quot;https://example.org/a&quot; 1x)"/>',
  '<g style="--a: &quot;https://example.org/a&quot;; mask-image: image-set(var(--a) 1x)"/>',
  '<filter id="a"><feImage href="https://example.org/a"/></filter>',
  '<image href="https://example.org/a"/>',
  '<foreignObject><img src="https://example.org/a" srcset="#a, https://example.org/b 2x"/></foreignObject>',
  '<a href="https://example.org/a"><text>b</text></a>',
])('a drawing asks for nothing by %s', (content) => {
  expect(shown(content)).not.toContain('example.org')
})

test('it keeps its own parts, its colours, and the addresses of its source', () => {
  const content =
    '<defs><linearGradient id="a"></linearGradient></defs>' +
    '<rect fill="url(#a)" stroke="var(--b, color-mix(in srgb, red 50%, #fff))" transform="rotate(9)"></rect>' +
    '<a href="https://example.org/a"><image href="https://example.org/b"></image></a>'
  const drawing = shown(content, 'https://example.org/a https://example.org/b')
  // Only the ids differ from the input: a becomes pk-drawing-a where it is defined, and url(#a)
  // must follow, or the gradient would be lost.
  expect(drawing).toContain(
    content.replaceAll('a"></linear', 'pk-drawing-a"></linear').replace('#a', '#pk-drawing-a'),
  )
})
