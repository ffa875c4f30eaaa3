/*
 * Draws a view size and a document for each seed, then walks the caret down and back up through
 * it. The document is a piece of an installed package's Markdown or twelve samples joined by blank
 * lines. Nothing is asserted here: a run fails by what `walk` or the editor throws. As the
 * installed files are part of the draw, a seed can stand for another document once the packages
 * change.
 */
import { page } from 'vitest/browser'
import '../assets/style.css'
import { Kivo } from '../kivo'
import { frames } from '../testing/mouse'
import { testRandomly } from '../testing/randomTest'
import { seededRandom } from '../testing/seededRandom'
import { type WalkingKey, walk } from '../testing/walk'

/** What other people write: the installed packages bring hundreds of documents. */
const DOCUMENTS = Object.values(
  import.meta.glob<string>(
    ['/node_modules/*/*.md', '/node_modules/@*/*/*.md', '/node_modules/playwright-core/lib/**/*.md'],
    { query: '?raw', import: 'default' },
  ),
)

/**
 * The size is in the drawing itself and the data in the address, so the picture takes up known
 * room without any request.
 */
const picture = (width: number, height: number): string => {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`
  return `![picture](data:image/svg+xml;base64,${btoa(drawing)})`
}
/**
 * The address is over 120 characters long, far more than the text that is shown for it.
 */
const link = (text: string): string => `[${text}](https://example.com/${'a/long/address/'.repeat(8)})`

/** What a window may have no text beside, and what wraps or has other lines than prose. */
const SAMPLES = [
  'A line of prose.',
  'Prose that goes on for some lines. '.repeat(12),
  `Prose \`with a lot of code\` and **with** ${link('links')} that wrap. `.repeat(5),
  '长长的一行没有空格的文字'.repeat(20),
  `${'🎈'.repeat(9)}[a](b)`.repeat(20),
  'שורה ארוכה של טקסט '.repeat(20),
  `## ${link('1.2.3')} (2026-01-01)`,
  picture(200, 100),
  picture(500, 900),
  `${picture(60, 20)} ${picture(90, 20)}\n${picture(60, 20)}`,
  `[${picture(90, 20)}](https://example.com) [![badge](missing.png)](https://example.com)\n[![badge](missing.png)](https://example.com)`,
  `Text around ${picture(300, 200)} a picture, and a formula $\\frac{a}{b}$ in the line. `.repeat(3),
  `$$\n\\begin{matrix} ${'a \\\\ '.repeat(30)} b \\end{matrix}\n$$`,
  `$$\n${'a + '.repeat(60)} b\n$$`,
  `<ul>\n${'<li>an item</li>\n'.repeat(30)}</ul>`,
  '<!-- a comment -->',
  `\`\`\`vega-lite\n{ "height": 700, "data": { "values": [{ "a": 1 }] }, "mark": "bar", "encoding": { "y": { "field": "a" } } }\n\`\`\``,
  `\`\`\`js\n${`const a = '${'long '.repeat(30)}'\n\n`.repeat(20)}\`\`\``,
  '| a | b |\n| --- | --- |\n| one<br>two | `three` four |\n| five | |',
  `- one\n\n  two\n  - three\n    > four\n${'- [ ] five\n'.repeat(5)}`,
  '> [!NOTE]\n> one\n\n---',
  'one\\\ntwo\n\n\n\nthree  \nfour<br>five<br>',
]

/**
 * A longer document is cut down to a piece of at most this length; a shorter one is walked whole.
 */
const CHARACTERS = 5000

// As wide as the widest view drawn below and taller than the tallest.
await page.viewport(1000, 700)

testRandomly(
  'each key leads on, from end to end through any document',
  [1, 2, 3, 4, 5, 6, 7, 8, 976408456, 101294338, 24121103, 41],
  async (seed) => {
    // The order of the draws belongs to the seed: size, kind of document, its content, then the
    // keys.
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    const [width, height] = [pick([320, 520, 700, 1000]), pick([300, 600])]
    const markdown =
      random() < 0.5
        ? partOf(await pick(DOCUMENTS)(), random())
        : Array.from({ length: 12 }, () => pick(SAMPLES)).join('\n\n')

    // The outer element has the fixed size and scrolls; the editor gets an element of its own
    // inside.
    const view = document.body.appendChild(document.createElement('div'))
    Object.assign(view.style, { width: `${width}px`, height: `${height}px`, overflow: 'auto' })
    const kivo = new Kivo(view.appendChild(document.createElement('div')), {
      markdown,
      footnote: true,
      githubAlerts: true,
    })
    kivo.init()
    await frames()
    try {
      for (const [line, page] of [
        ['ArrowDown', 'PageDown'],
        ['ArrowUp', 'PageUp'],
      ] as const) {
        // The share of page keys on this way: none, about one in twenty, or nothing else. It is
        // drawn once for each direction.
        const pages = pick([0, 0.05, 1])
        const first = kivo.editor.activeContentBlock
        // An offset from 0 to 79, drawn without regard to how long the text is.
        const place = Math.floor(random() * 80)
        first?.setCursor(place, place, true)
        await walk(kivo, view, (): WalkingKey => (random() < pages ? page : line))
      }
    } catch (error) {
      // The size is drawn, not listed, so the message has to name it; the first error stays as the
      // cause.
      throw new Error(`${width} × ${height}: ${error}`, { cause: error })
    } finally {
      kivo.destroy()
      view.remove()
    }
  },
)

/** Some whole lines of a long document. */
function partOf(markdown: string, place: number): string {
  // With 9000 characters and a place of 0.5, the search starts at 2000 and the piece begins at the
  // next blank line, not within a paragraph.
  const start = markdown.indexOf('\n\n', Math.max(0, (markdown.length - CHARACTERS) * place))
  return markdown.length <= CHARACTERS ? markdown : markdown.slice(start, start + CHARACTERS)
}
