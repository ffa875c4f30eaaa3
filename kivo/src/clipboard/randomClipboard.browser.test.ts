/*
 * Drives cut, copy and paste in an open editor with random selections and checks three things:
 * tree, page and text keep agreeing through a mixed run of edits, a cut pasted elsewhere loses no
 * letters, and a copy pasted over itself changes nothing. Selections and edits are drawn from
 * generators made from the seed of a run. The first test lets its edits pile up on one page, the
 * second opens a new page each round, and the third compares with the same source after each
 * round.
 */
import { expect } from 'vitest'
import { Block } from '../block/base/block'
import type { Content } from '../block/base/content'
import { isReadAsWhole } from '../block/typed/leftText'
import type { Kivo } from '../kivo'
import { createTextSelectionState } from '../selection/state'
import { openEditor, sourceOf } from '../testing/editor'
import { foreignProse } from '../testing/foreignText'
import { textsOf } from '../testing/mouse'
import { offer, take } from '../testing/paste'
import { TestPage } from '../testing/press'
import { testRandomly } from '../testing/randomTest'
import { expectReadAsShown } from '../testing/readAsShown'
import { seededNumbers, seededRandom } from '../testing/seededRandom'

/**
 * Unlike blocks stand close together here, so that a range over a few texts often crosses from one
 * kind into another or ends deep inside a nested list.
 */
const START = `---
title: a
---

# Heading one #

Para **bold** [link](http://a.b/c)
second line¦

Heading two
===

- one

  more
  - nested
    - deeper
  - last
- two

1. first
2. second

- [ ] open
  - [x] done

> quote
>
> - in it

> [!NOTE]
> alert

\`\`\`js
let a
let b
\`\`\`

    indented

$$
x^2
$$

| a | b |
| --- | --- |
| c | d |

<div>

html</div>

---

[^1]: note

    goes on

    [a]: /b

[a]: /c
[d]: <e f> "g"
h [a] [i][d]

end`

/**
 * Some of these stay within a line, others bring blocks of their own, and the last is only blanks.
 * Two define [d] again, a label that the document above both defines and uses.
 */
const SNIPPETS = [
  'word',
  'two\nlines',
  'one\n\ntwo',
  '# Title',
  '- x\n  - y\n- z',
  '1. x\n2. y',
  '- [x] task',
  '> quoted\n>\n> twice',
  '```\ncode\n```',
  '---',
  '| x | y |\n| --- | --- |\n| z | w |',
  '$$\ny\n$$',
  'http://a.b/c',
  '[d]: /j',
  '[k]: /l\n[d]: /m\nn',
  '  ',
]

// The computed seeds run from 5 to 856 in steps of 37.
testRandomly(
  'random cuts and pastes leave tree, page and stored text equal, and all can be undone',
  [
    ...Array.from({ length: 24 }, (_, index) => index * 37 + 5),
    926678668,
    598232487,
    602418658,
    139276445,
    183113059,
    643046453,
    1031482948,
    228399750,
    871677657,
  ],
  (seed) => {
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    const options = { githubAlerts: true, footnote: true }
    const page = new TestPage(START, options)
    const { kivo } = page
    const { selection, clipboard } = kivo.editor
    const done: string[] = []
    /** Two places near each other, as what lies between them may go. */
    const places = (): readonly { block: Content; offset: number }[] => {
      // The texts are read anew on each call, because the edits of earlier rounds add and remove
      // blocks.
      const texts = [...(kivo.editor.scrollPage?.descendants() ?? [])].filter((node) => node.isContent())
      const near = Math.floor(random() * texts.length)
      return [0, 1].map(() => {
        const block = pick(texts.slice(near, near + 6))
        // Both edges of a text are drawn as often as a place within it, since cuts and pastes
        // differ most there. The second place may lie before the first, so selections also run
        // backwards.
        return { block, offset: pick([0, Math.floor(random() * block.text.length), block.text.length]) }
      })
    }
    // Stands in until a cut has delivered some text of its own.
    let copied = 'copied'
    try {
      for (let round = 0; round < 60; round++) {
        const [anchor, focus] = places()
        if (!anchor || !focus) throw new Error('The document has no text')
        const isRange = random() < 0.7
        selection.setSelection(createTextSelectionState(anchor, isRange ? focus : anchor))
        // A single draw decides the step: 35 of 100 are cuts, 55 pastes, 5 undo and 5 redo.
        const choice = random()
        const before = page.shown
        if (choice < 0.35) {
          // The text has to be read before the cut removes the selection. Where it is empty, the
          // one from an earlier cut stays.
          copied = clipboard.getClipboardData().text || copied
          clipboard.cutHandler()
          done.push(`cut ${JSON.stringify(before)}`)
        } else if (choice < 0.9) {
          const text = random() < 0.3 ? copied : pick(SNIPPETS)
          done.push(`paste ${JSON.stringify(text)} into ${JSON.stringify(before)}`)
          offer({ text })
        } else if (choice < 0.95) {
          done.push('undo')
          kivo.undo()
        } else {
          done.push('redo')
          kivo.redo()
        }
        // Checking after each step, not just at the end, lets the error name the step that broke
        // the document.
        page.expectTreeShowsDocument()
        expect(kivo.getState().length).toBeGreaterThan(0)
        expect(selection.getTextSelection()).not.toBe(null)
        // The caret has to leave the text it is in before the comparison. Without another suitable
        // text the comparison is left out for this round. The next round sets its own selection
        // anyway.
        if (leaveText(kivo)) expectReadAsShown(kivo)
      }
      page.expectAllCanBeUndone()
    } catch (error) {
      throw new Error(`After ${done.at(-1)}: ${error}`, { cause: error })
    } finally {
      page.close()
    }
  },
)

testRandomly('what is cut is what arrives elsewhere', [1, 2, 3, 4, 5, 6], (seed) => {
  const random = seededRandom(seed)
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  for (let round = 0; round < 10; round++) {
    // Behind open HTML, a quote is no alert.
    const page = new TestPage(START.replace(/<div>[\s\S]*$/, 'end'), { githubAlerts: true })
    const { kivo } = page
    const { selection } = kivo.editor
    const place = (near: readonly Content[]) => {
      const block = pick(near)
      // In the language of a code block every offset comes out as 0, so a selection never divides
      // a language.
      const { length } = block.blockName === 'language-input' ? '' : block.text
      return { block, offset: pick([0, Math.floor(random() * length), length]) }
    }
    // The last text waits for what is pasted.
    const texts = textsOf(kivo).slice(0, -1)
    const first = Math.floor(random() * texts.length)
    const near = texts.slice(first, first + 6)
    selection.setSelection(createTextSelectionState(place(near), place(near)))
    // A link that is cut in two has two addresses, and such code two languages.
    const lettersIn = (): string =>
      textsOf(kivo)
        .flatMap(({ blockName, text }) => (blockName === 'language-input' ? [] : text))
        .flatMap((text) => [...text.replace(/\]\([^)]*\)|[^a-z]/gi, '')])
        .sort()
        .join('')
    const [before, selected] = [lettersIn(), page.shown]
    const text = take('cut')
    const end = textsOf(kivo).at(-1)
    end?.setCursor(end.text.length, end.text.length)
    // The blank line in front keeps the pasted text from running on in the last paragraph.
    offer({ text: `\n\n${text}` })
    expect(lettersIn(), `${selected}\n${text}`).toBe(before)
    page.close()
  }
})

testRandomly(
  'what is copied and pasted over itself stays as it was',
  [1, 2, 3, 4, 5, 6, 7, 8, 524756854],
  async (seed) => {
    const draw = seededNumbers(seed)
    const lines = await foreignProse(seededRandom(seed))
    const start = draw(lines.length)
    const foreign = lines.slice(start, start + 60).join('\n')
    // About half of the runs use the sample document, the others up to 60 successive lines of
    // foreign prose.
    const kivo = openEditor(draw(2) === 0 ? START : foreign, { githubAlerts: true, footnote: true })
    const before = sourceOf(kivo)
    const texts = textsOf(kivo)
    for (let round = 0; round < 20; round++) {
      const first = draw(texts.length)
      const [anchor, focus] = [0, 1].map(() => {
        // Both ends lie within six successive texts; near the end of the document the index is
        // held at the last one.
        const block = texts[Math.min(first + draw(6), texts.length - 1)]
        return block && { block, offset: [0, draw(block.text.length + 1), block.text.length][draw(3)] ?? 0 }
      })
      if (!anchor || !focus) break
      kivo.editor.selection.setSelection(createTextSelectionState(anchor, focus))
      const text = take('copy')
      offer({ text })
      // The comparison is with the source from before the first round, so even small changes
      // cannot add up unnoticed.
      expect(sourceOf(kivo), text).toBe(before)
    }
    kivo.destroy()
  },
)

/** Takes the caret to another text, of which nobody has to decide what it is. */
function leaveText(kivo: Kivo): boolean {
  const { activeContentBlock, selection } = kivo.editor
  const other = textsOf(kivo).find(
    (text) =>
      text !== activeContentBlock && text.parent instanceof Block && !isReadAsWhole(text.parent.getState()),
  )
  // At offset 0 of the first text that fits, counted from the top of the document.
  other?.setCursor(0, 0)
  selection.flush()
  return other !== undefined
}
