/*
 * Builds small random documents from block records, turns each into Markdown and opens it in an
 * editor, then makes six random changes to it. After each change the document is compared with
 * what is read from it, unless something is still undecided, and at the end everything is undone
 * and must equal the state right after opening. One seeded generator feeds every choice, so a seed
 * replays the same run as long as the order and number of draws stay the same. What was done is
 * logged on the way and becomes the message of a failure.
 */
import { expect } from 'vitest'
import type { Content } from '../block/base/content'
import type { ParagraphAction } from '../config/actions'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import type { Kivo } from '../kivo'
import type { BlockState } from '../state/blockState'
import { ExportMarkdown } from '../state/exportMarkdown'
import { openEditor } from '../testing/editor'
import { offer } from '../testing/paste'
import { testRandomly } from '../testing/randomTest'
import { expectReadAsShown, isUndecided } from '../testing/readAsShown'
import { seededRandom } from '../testing/seededRandom'

const TEXTS = [
  ...['', 'x', 'x y', 'x\ny', '`x`', '**x**', '- x', '1. x', '# x', '> x', '[ ] x', '[ ] ', '---', '***'],
  ...['x\n- y', '- x\ny', '| a |\n|---|', 'a | b', '```', '=', '+', '$$', '$$\nx\n$$', '[a]: b', '[^1]: x'],
]
/** Sources that hold empty lines, what looks like Markdown, or HTML without its end. */
const HTML = [
  ...['<!-- x -->', '<!-- x\n\n# y -->', '<!-- x\n\n- y\n\n  z -->', '<!-- x\n\n<!-- y -->', '<!-- x --> y'],
  ...['<br>', '<script>\nx\n\n- y\n</script>', '<pre>\nx\n\n    y\n</pre>'],
  ...['<style>\na {}\n\n[a]: b\n</style>', '<?x\n\ny?>', '<div>\nx\n</div>', '<p>x</p>'],
  ...['<div>', '</div>', '<b>', '<!-- a\n\n```\nb -->'],
]
/**
 * No text here holds a backtick, so none can close the fence of the code block it is put in.
 */
const CODE = [
  ...['x', 'x\n\ny', '- x\n\n  y', '<!--\n\nx', '# x\ny', '$$\n\nx'],
  ...['| a |\n|---|\n\nx', '> x\n\n[a]: b', ''],
]
/**
 * Fragments that get their meaning from what stands around them. The empty one deletes the
 * selection when written, and is replaced by "x" when pasted.
 */
const BITS = [
  ...['', ' ', '  ', '    ', '\t', '\n', '\n\n', 'x', '#', '# ', '-', '- ', '--', '*', '1', '. ', '>', '> '],
  ...['|', '`', '```', '=', '$$', '[ ] ', '<', '</', ':', '\\', '[', ']: ', '&'],
]
const TYPES: readonly ParagraphAction[] = [
  ...(['paragraph', 'heading 1', 'heading 3', 'upgrade heading', 'degrade heading', 'blockquote'] as const),
  ...(['pre', 'hr', 'html', 'mathblock', 'ul-bullet', 'ol-order', 'ul-task', 'loose-list-item'] as const),
  'reset-to-paragraph',
]

// With no other blocks, a leaf is one of five entries, two of which are plain paragraphs.
testRandomly(
  'whatever changes in a small document is read as it is shown, and all can be undone',
  [1, 2, 550386785, 447151497, 356655826, 1071383251, 463709171],
  (seed) => changeSmallDocuments(seededRandom(seed), () => []),
)

testRandomly(
  'whatever changes beside HTML and code is read as it is shown, and all can be undone',
  [1, 2, 1035173298],
  (seed) => {
    const random = seededRandom(seed)
    const pick = picker(random)
    // Called anew for each leaf. The four HTML entries share one record and serve as weight: with
    // the code block they make five of ten entries, so that about half of the leaves are HTML or
    // code.
    changeSmallDocuments(random, () => [
      ...Array<BlockState>(4).fill({ name: 'html-block', text: pick(HTML) }),
      { name: 'code-block', meta: { type: 'fenced', lang: '', fenceChar: '`' }, text: pick(CODE) },
    ])
  },
)

/** Small documents, which soon hold what stands together rarely, and a few changes to each. */
function changeSmallDocuments(random: () => number, others: () => readonly BlockState[]): void {
  for (let count = 0; count < 20; count++) {
    // The closing paragraph is the text that changeAnything leaves alone, which gives the caret a
    // place to go to outside of what was changed.
    const records = [...anyBlocks(random, others), { name: 'paragraph', text: 'end' } as const]
    const markdown = new ExportMarkdown(KIVO_DEFAULT_OPTIONS).generate(records)
    const kivo = openEditor(markdown)
    // Taken after opening and not from the records, as Markdown may be read as other blocks than
    // those it was generated from.
    const start = kivo.getState()
    const done = [JSON.stringify(markdown)]
    try {
      for (let change = 0; change < 6; change++) {
        done.push(changeAnything(kivo, random))
        kivo.flush()
        // What waits for its author is decided when the caret is elsewhere.
        if (random() < 0.5) textsIn(kivo).at(-1)?.setCursor(0, 0, true)
        kivo.flush()
        if (!isUndecided(kivo)) expectReadAsShown(kivo)
      }
      // Undo is also one of the random changes, so there may be fewer steps left than changes
      // made.
      while (kivo.editor.history.canUndo()) kivo.undo()
      expect(kivo.getState()).toEqual(start)
    } catch (error) {
      throw new Error(`After ${done.join('; ')}: ${error}`, { cause: error })
    } finally {
      kivo.destroy()
    }
  }
}

/**
 * Entries that are repeated in a list are drawn more often. An empty list gives undefined in spite
 * of the type, which changeAnything relies on when no text is left to change.
 */
const picker =
  (random: () => number) =>
  <T>(values: readonly T[]): T =>
    values[Math.floor(random() * values.length)] as T

/**
 * Nests itself through `inside`, by a chance of one in five. The five shapes call `inside` six
 * times in all, so a level brings 6 / 5 * 0.2 = 0.24 further ones on average, and the nesting soon
 * ends.
 */
function anyBlocks(random: () => number, others: () => readonly BlockState[]): BlockState[] {
  const pick = picker(random)
  const text = (): BlockState => ({ name: 'paragraph', text: pick(TEXTS) })
  const leaf = (): BlockState =>
    pick<() => BlockState>([
      text,
      text,
      () => ({ name: 'atx-heading', meta: { level: 2 }, text: `## ${pick(TEXTS).replace(/\n/g, ' ')}` }),
      () => ({ name: 'setext-heading', meta: { level: 2 }, syntax: { underline: '---' }, text: 'x' }),
      () => ({ name: 'thematic-break', text: pick(['---', '* * *', ' ___', '- - -']) }),
      ...others().map((state) => () => state),
    ])()
  const inside = (): BlockState[] => [
    ...Array.from({ length: pick([1, 1, 2]) }, leaf),
    ...(random() < 0.2 ? anyBlocks(random, others) : []),
  ]
  const loose = random() < 0.5
  const item = (): BlockState & { name: 'list-item' } => ({ name: 'list-item', children: inside() })
  // The choices are functions, so that only the chosen shape is built and draws from the
  // generator.
  return pick<() => BlockState[]>([
    inside,
    () => [{ name: 'block-quote', children: inside() }],
    () => [{ name: 'bullet-list', meta: { marker: '-', loose }, children: [item(), item()] }],
    () => [{ name: 'order-list', meta: { start: 1, delimiter: '.', loose }, children: [item()] }],
    () => [
      {
        name: 'task-list',
        meta: { marker: '-', loose },
        children: [{ name: 'task-list-item', meta: { checked: false }, children: inside() }],
      },
    ],
  ])()
}

/**
 * Collected afresh for each use, since a change may replace the blocks.
 */
function textsIn(kivo: Kivo): Content[] {
  const texts: Content[] = []
  for (
    let text = kivo.editor.scrollPage?.firstContentInDescendant();
    text;
    text = text.nextContentInContext()
  )
    texts.push(text)
  return texts
}

/** Writes, pastes, converts or moves something, and tells what. The last text stays as it is. */
function changeAnything(kivo: Kivo, random: () => number): string {
  const pick = picker(random)
  const texts = textsIn(kivo).slice(0, -1)
  const first = pick(texts)
  if (!first) return 'nothing'
  // Half of the selections stay in one text, a third reach into the next and a sixth into the one
  // after it. Beyond the end of the list, it is the first text again.
  const last = texts[texts.indexOf(first) + pick([0, 0, 0, 1, 1, 2])] ?? first
  // The limit keeps 1 and 2 within short texts: in "x", an offset of 2 becomes 1.
  const offsetIn = ({ text }: Content) =>
    Math.min(text.length, pick([0, 0, 1, 2, text.length, Math.floor(random() * text.length)]))
  const [from, to] = [offsetIn(first), offsetIn(last)]
  // The two offsets are drawn independently, so within one text 2 and 0 have to become 0 and 2.
  // Across texts, the first already comes earlier.
  const [start, end] = first === last && from > to ? [to, from] : [from, to]
  const point = ({ path }: Content, offset: number) => ({ path, offset })
  kivo.setSelection({ kind: 'text', anchor: point(first, start), focus: point(last, end) })
  // Written down before the change, which may alter or remove these texts.
  const selected = JSON.stringify([first.text, start, last.text, end])

  // Repeated entries are weights: of 16, four paste, four convert, three write, and the other five
  // stand once each.
  const changes: (() => string)[] = [
    ...Array<() => string>(4).fill(() => {
      const text = pick([...BITS, ...TEXTS]) || 'x'
      offer({ text })
      return `paste ${JSON.stringify(text)}`
    }),
    ...Array<() => string>(4).fill(() => {
      const type = pick(TYPES)
      kivo.updateParagraph(type)
      return type
    }),
    ...Array<() => string>(3).fill(() => write(kivo, pick(BITS))),
    () => {
      kivo.undo()
      return 'undo'
    },
    () => {
      kivo.duplicate()
      return 'duplicate'
    },
    () => {
      kivo.deleteParagraph()
      return 'delete the paragraph'
    },
    () => {
      kivo.insertParagraph(pick(['before', 'after']), pick(TEXTS))
      return 'insert a paragraph'
    },
    () => {
      kivo.format(pick(['strong', 'inline_code']))
      return 'format'
    },
  ]
  return `${pick(changes)()} at ${selected}`
}

/** Writes over what is selected in one text, as the find bar and the spell checker do. */
function write(kivo: Kivo, bit: string): string {
  const selection = kivo.editor.selection.getTextSelection()
  if (!selection?.isSelectionInSameBlock) return 'nothing'
  const { block } = selection.anchor
  // The focus may stand before the anchor, while the edit needs the smaller offset first.
  const [start = 0, end = start] = [selection.anchor.offset, selection.focus.offset].sort((a, b) => a - b)
  // Line breaks are written in paragraphs alone; elsewhere each becomes a space.
  const written = block.blockName === 'paragraph.content' ? bit : bit.replace(/\n/g, ' ')
  // The text and the caret change in one transaction. The caret ends behind what was written: "# "
  // at 2 puts it at 4.
  kivo.transact(() => {
    block.edit({ start, end, insert: written })
    block.setCursor(start + written.length, start + written.length, true)
  })
  return `write ${JSON.stringify(written)}`
}
