/*
 * Builds small documents around a random text of block-like lines and checks with
 * expectReadAsShown that they are read as they are shown. The text is a paragraph or a setext
 * heading, and stands at the top level, in an item of a bullet list or in a block quote. The
 * records are handed over as stored state, so no Markdown parser has decided beforehand what the
 * lines are.
 */
import { KIVO_DEFAULT_OPTIONS } from '../../config/options'
import type { BlockState } from '../../state/blockState'
import { anyOptions } from '../../testing/anyOptions'
import { testRandomly } from '../../testing/randomTest'
import { expectReadAsShown } from '../../testing/readAsShown'
import { seededRandom } from '../../testing/seededRandom'
import { isReadAsWhole } from '../typed/leftText'

/** Lines that begin, end or divide blocks where they stand alone. */
const LINES = [
  ...[
    'x',
    'x',
    'x  ',
    'x\\',
    '  x',
    '    x',
    '\tx',
    '\u3000x',
    '&nbsp;',
    '<b>x</b>',
    '<x@y.z>',
    '<br>',
    '[x] y',
  ],
  ...[
    '- x',
    '+ x',
    '* x',
    '- [ ] x',
    '[ ] x',
    '1. x',
    '2) x',
    '# x',
    '#',
    '> x',
    '>',
    '>>>',
    '---',
    '-',
    '===',
  ],
  ...[
    '```',
    '```js',
    '```math',
    '~~~',
    '$$',
    '$$ x',
    'x $$',
    '\\[',
    '\\]',
    '| a |',
    '|---|',
    'a | b',
    '-|-',
    '* * *',
  ],
  ...[
    '<div>',
    '</div>',
    '<div',
    'id="a">',
    '<!--',
    '-->',
    '<!-- a -->',
    '<pre>',
    '<script>',
    '</script>',
    '<?x',
    '?>',
  ],
  ...['[a]: b', '[a]: b "c"', '[a]:', '[^1]: x', '[^1]:', '+++', '{', '}', ':::', '\\', '\\\\'],
]

testRandomly('a text that is read as something else waits until its author has left it', [1, 2], (seed) => {
  const random = seededRandom(seed)
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  for (let count = 0; count < 1000; count++) {
    const options = { ...KIVO_DEFAULT_OPTIONS, ...anyOptions(random), githubAlerts: false }
    // Joins one to four lines, such as "- x" and "===" to "- x\n===". Lines are drawn with
    // repetition, so a fence can meet its own closing line.
    const text = Array.from({ length: pick([1, 2, 3, 4]) }, () => pick(LINES)).join('\n')
    const state: BlockState = pick([
      { name: 'paragraph', text },
      { name: 'setext-heading', meta: { level: 2 }, syntax: { underline: '---' }, text },
    ])
    // Such texts are left out but still counted, so a seed checks at most 1000 documents.
    if (isReadAsWhole(state)) continue
    const first: BlockState = { name: 'paragraph', text: 'first' }
    const item: BlockState = {
      name: 'bullet-list',
      meta: { marker: '-', loose: random() < 0.5 },
      children: [
        { name: 'list-item', children: [first] },
        { name: 'list-item', children: random() < 0.5 ? [state] : [first, state] },
      ],
    }
    // The item holds the text either alone or behind a first paragraph, since both places matter
    // for what a line can begin.
    const holder = pick([state, item, { name: 'block-quote', children: [state] } as const])
    expectReadAsShown({ options, editor: { storedState: [first, holder, first] } })
  }
})
