/*
 * Generates random documents out of awkward texts and hands each one, with random options, to
 * `expectReadAsShown`. Makers of leaves give single blocks, makers of holders wrap what `blocks`
 * returns, and `blocks` calls itself with a smaller depth. One seeded generator feeds every
 * choice, so adding or reordering a draw changes the documents that follow. `isFancy` is shared
 * with the makers, which read it when called, so it has to be set from the options before `blocks`
 * runs.
 */
import type { GithubAlertMeta } from '../config/blockKinds'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import { anyOptions } from '../testing/anyOptions'
import { testRandomly } from '../testing/randomTest'
import { expectReadAsShown } from '../testing/readAsShown'
import { seededRandom } from '../testing/seededRandom'
import { type BlockState, isAnyListState, type OrderListMeta, type TableRowState } from './blockState'

const INLINE = [
  '',
  'x',
  'x\ny',
  'x  ',
  'x\\',
  '$x$',
  '**x**',
  'x `y`',
  '![](a.png)',
  '<b>x</b>',
  '[a]: b "c"',
]
/** What was typed as text stays text. */
const MARKS = [
  ...['- x', '- [ ] x', '1. x', 'a. x', '# x', '> x', '    x', '\t- x', '[ ] x', '[ ] x\ny', ': x', '\\# x'],
  ...['---', '***', '* * *', '- - -', '+', '1.', '==', '=======', '#', '```', '~~~', '>>>', '|', '|-|', '\\'],
  ...['x\n- y', 'x\n1. y', 'x\n# y', 'x\n> y', 'x\n    y', 'x\n---', 'x\n=', 'x\n+', 'x\\\n- y', '`x\n- y`'],
  ...[
    '| a |\n|---|',
    'a | b\n--|--',
    'a\n-|-',
    '~~~\nx\n~~~',
    '```\nx\n```',
    '[a]:',
    '[a]: b\n"c"',
    'x <!--',
  ],
  ...['$', '$$', '$$x', '$\nx', '$$\ny', 'x\n$$\ny', 'x $$\ny', '$$\ny\n$$ z', '$$\n  y\n    $$ z\nx'],
  ...['$$\nx$$', 'x\n$$\ny $$ z', '$$\nx$$ y\n$$\nz', '$\nx$'],
  ...['{', '+++', ';;;', '{\nx\n}', '+++\na = 1\n+++', '---\na: b\n---'],
]
/** The same in documents with fancy lists. */
const FANCY_MARKS = [
  ...['q.', 'a. x', 'A.  x', 'J. Smith', 'p. 5', 'IV. x', 'a) x', '(1) x', '(a)', '#. x', '#)'],
  ...['x\na. y', 'x\n(1) y\n(2) z', 'x\nii. y', 'a. x\nb. y', 'a.\nx', 'x\na.'],
]
/**
 * An entry without a style leaves the field out of the list's meta. Lists that use these start at
 * 1.
 */
const FANCY_NUMBERS: readonly Pick<OrderListMeta, 'delimiter' | 'style'>[] = [
  { delimiter: '()' },
  { delimiter: '.', style: 'lower-alpha' },
  { delimiter: '.', style: 'upper-roman' },
  { delimiter: ')', style: 'default' },
]
/**
 * A pipe splits a cell even inside code unless it is escaped, and dashes could pass for the row
 * below the header.
 */
const CELLS = ['a', '', '---', ':-:', '- x', '`|`']
const RULES = ['---', '--- ', '***', '* * *', ' ---', '- - -', '_ _ _']
/**
 * Fences within the text can close a fenced block early, and empty lines at either end are easily
 * lost.
 */
const CODE = ['', 'x', '--', 'x\n', '\nx', 'x\n\ny', '```', '~~~', '    x', '# x', '\tx', '- x']
const FORMULAS = ['x', '', 'x\n\ny', 'x$$\ny', 'x\n$$y', '- x\n$$', '$x$']
/**
 * A `<div>` block ends at an empty line, whereas a comment or `<pre>` runs on to its closing mark
 * and may hold one.
 */
const HTML = [
  '<div>\nx\n</div>',
  '<div>x</div>\n',
  '<!-- x\n\ny -->',
  '<br>',
  '<pre>\n\nx\n</pre>',
  '\n<div>x</div>',
]

const SEEDS = [1, 2, 3, 274207378, 817222683]

testRandomly('whatever blocks stand together are read as they are shown', SEEDS, (seed) => {
  const random = seededRandom(seed)
  // An empty list gives undefined in spite of the cast, which the choice of `holder` below relies
  // on.
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  // Makes one to three values, a single one half of the time, and no empty list.
  const times = <T>(make: () => T): T[] => Array.from({ length: pick([1, 1, 2, 3]) }, make)
  let isFancy = false
  const marks = (): readonly string[] => (isFancy ? [...MARKS, ...FANCY_MARKS] : MARKS)
  const text = (): BlockState => ({ name: 'paragraph', text: pick([...INLINE, ...marks()]) })

  // Functions, so that each call draws anew. Plain text is listed three times to make it three of
  // eleven choices.
  const leaves: readonly (() => BlockState)[] = [
    text,
    text,
    text,
    () => ({
      name: 'atx-heading',
      meta: { level: 2 },
      text: pick(['## x', '## ', '##', '## x ##', '  ## x']),
    }),
    () => ({
      name: 'setext-heading',
      meta: { level: 2 },
      syntax: { underline: pick(['---', '-', '--- ']) },
      text: pick(marks()).trim(),
    }),
    () => ({ name: 'thematic-break', text: pick(RULES) }),
    () => ({
      name: 'code-block',
      meta: { type: 'fenced', lang: pick(['', 'js', '~x', '`']), fenceChar: pick(['`', '~']) },
      text: pick(CODE),
    }),
    () => ({ name: 'code-block', meta: { type: 'indented', lang: '' }, text: pick(CODE) }),
    () => ({ name: 'html-block', text: pick(HTML) }),
    () => ({ name: 'math-block', meta: { mathStyle: pick(['', 'gfm']) }, text: pick(FORMULAS) }),
    () => {
      // Drawn once per table, so that its rows have equally many cells. With the header there are
      // two to four rows.
      const columns = times(() => null)
      const row = (): TableRowState => ({
        name: 'table.row',
        children: columns.map(() => ({ name: 'table.cell', text: pick(CELLS), meta: { align: 'none' } })),
      })
      return { name: 'table', children: [row(), ...times(row)] }
    },
  ]
  // `inside` is a function so that each list item gets blocks of its own. A task item starts with
  // its own paragraph, which takes the place of the first block drawn.
  const holders: readonly ((inside: () => BlockState[]) => BlockState)[] = [
    (inside) => ({ name: 'block-quote', children: inside() }),
    (inside) => ({ name: 'block-quote', meta: { style: 'fenced' }, children: inside() }),
    (inside) => ({
      name: 'bullet-list',
      meta: { marker: pick(['-', '*', '+']), loose: random() < 0.5 },
      children: times(() => ({ name: 'list-item', children: inside() })),
    }),
    (inside) => ({
      name: 'order-list',
      meta: {
        ...(isFancy && random() < 0.7
          ? { start: 1, ...pick(FANCY_NUMBERS) }
          : { start: pick([0, 1, 9, 99]), delimiter: pick(['.', ')']) }),
        loose: random() < 0.5,
      },
      children: times(() => ({ name: 'list-item', children: inside() })),
    }),
    (inside) => ({
      name: 'task-list',
      meta: { marker: pick(['-', '*', '+']), loose: random() < 0.5 },
      children: times(() => ({
        name: 'task-list-item',
        meta: { checked: random() < 0.5 },
        children: [{ name: 'paragraph', text: pick(['x', '']) }, ...inside().slice(1)],
      })),
    }),
  ]

  // At depth 0 only leaves are made, so `blocks(2)` nests at most two holders. Above that, four in
  // ten blocks are holders. A list that isn't first gets a paragraph before it, whatever stands
  // there.
  function blocks(depth: number): BlockState[] {
    const made = times(() =>
      depth === 0 || random() < 0.6 ? pick(leaves)() : pick(holders)(() => blocks(depth - 1)),
    )
    // The editor joins lists that stand together.
    return made.flatMap((block, index) =>
      index > 0 && isAnyListState(block) ? [{ name: 'paragraph', text: 'between' }, block] : [block],
    )
  }

  for (let count = 0; count < 500; count++) {
    const syntax = { texMathDollars: true, texMathGfm: true, multilineBlockquote: true }
    // `syntax` comes last to override the random options: the makers produce math blocks and
    // fenced quotes regardless of them.
    const options = { ...KIVO_DEFAULT_OPTIONS, ...anyOptions(random), ...syntax }
    isFancy = options.fancyLists
    const inside = blocks(2)
    // Alerts and footnotes are made only where their option is on, and only for the top level of
    // the document.
    const whole: BlockState[] = []
    if (options.githubAlerts) {
      const isSeparate = random() < 0.5
      const meta: GithubAlertMeta = { type: 'TIP', ...(isSeparate && { blankLineAfterMarker: true }) }
      whole.push({ name: 'github-alert', meta, children: inside })
    }
    if (options.footnote) whole.push({ name: 'footnote', meta: { identifier: '1' }, children: inside })
    // With both options off `whole` is empty, the pick is undefined, and `inside` is shown without
    // a holder.
    const holder = random() < 0.3 ? pick(whole) : undefined
    const shown = holder ? [holder, ...blocks(1)] : inside
    // Something follows the last generated block, so a block that doesn't end where it should
    // would swallow this text.
    const below: BlockState = { name: 'paragraph', text: 'below' }
    expectReadAsShown({ options, editor: { storedState: [...shown, below] } })
  }
})
