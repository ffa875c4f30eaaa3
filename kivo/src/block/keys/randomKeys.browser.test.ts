/*
 * Drives the editor with random keys, check box clicks and formats, and compares its views of the
 * document after a step, before the next one can hide a difference. The seed decides the starting
 * text, the options and the whole sequence. One draw picks the sort of step: below 0.9 a key,
 * below 0.93 a check box, above that a format or a colour. When the rounds are over, everything
 * done must be undoable.
 */
import { expect } from 'vitest'
import '../../assets/style.css'
import type { FormatType } from '../../config/actions'
import { anyOptions } from '../../testing/anyOptions'
import { textWithCaret } from '../../testing/editor'
import { TestPage } from '../../testing/press'
import { testRandomly } from '../../testing/randomTest'
import { expectNoEmptyEnds, expectReadAsShown, isUndecided } from '../../testing/readAsShown'
import { seededRandom } from '../../testing/seededRandom'
import { Format } from '../content/formattedText'

const TEXTS = `one **two** three\\
four

- five
  - six \`seven\`

    eight
    1. nine
- ten|

- [ ] eleven
- [x] twelve
  - [ ] thirteen

> fourteen
>
> - fifteen

> [!NOTE]
> sixteen

---

seventeen [a]

- [a]: /one
  two
- [b]: /three 'four'

> [a]: /five
> [c]: /six`

const SOURCES = `---
title: one
---

two **three** ![](four.png) five

| six | $x^2$ |
| --- | --- |
| seven¦ | **eight** |

Nine
===

$$
x + y
$$

- ten

  \`\`\`js
  let eleven = { a: 1 }

  f()
  \`\`\`

<div>
<b>twelve</b>
</div>

\`\`\`sequence
a->b: thirteen
\`\`\`

    indented
      code

## Fourteen ##

fifteen[^1] [a] [it][b]

[^1]: sixteen

    [a]: /one
    [b]: <two> "three"

[b]: /four (five)
[c]:
six`

/**
 * Repeated entries are weights: Enter and Backspace stand here three times among 48, so either
 * comes up once in 16 picks.
 */
const KEYS = [
  ...[
    '"a"',
    '" "',
    '"b c"',
    '"*"',
    '"**d**"',
    '"("',
    '"]"',
    '"$"',
    '"`"',
    '"- "',
    '"1. "',
    '"[ ] "',
    '"> "',
    '"---"',
  ],
  ...['Enter', 'Enter', 'Enter', 'Shift+Enter', 'Backspace', 'Backspace', 'Backspace', 'Delete', 'Delete'],
  ...['Tab', 'Shift+Tab', 'Tab', 'Shift+Tab', 'Control+]', 'Control+[', 'Control+Backspace'],
  ...[
    'ArrowLeft',
    'ArrowRight',
    'ArrowUp',
    'ArrowDown',
    'ArrowUp',
    'ArrowDown',
    'Home',
    'End',
    'Control+Home',
  ],
  ...['Shift+ArrowLeft', 'Shift+ArrowDown', 'Shift+ArrowUp', 'Shift+Home', '<n に 日>', '<k か>'],
  ...['Control+z', 'Control+z', 'Control+Shift+z'],
]
const FORMATS: readonly FormatType[] = ['strong', 'em', 'inline_code', 'u', 'link', 'mark', 'clear']

testRandomly(
  'random keys leave tree, page and document equal, and all can be undone',
  Array.from({ length: 12 }, (_, index) => index * 31 + 7).concat(528445787, 1064458332, 50119927),
  async (seed) => {
    // Options and steps draw from this one generator, so a seed repeats its run. An added or
    // removed draw changes everything that follows it.
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    // Odd seeds start from the first text and even ones from the second: 7 and 69 take TEXTS, 38
    // takes SOURCES.
    const page = new TestPage(seed % 2 ? TEXTS : SOURCES, {
      ...anyOptions(random),
      footnote: true,
      githubAlerts: true,
      autoCheck: true,
      autoMoveCheckedToEnd: true,
    })
    const { kivo } = page
    // Besides the failure message, this list tells whether something was deleted recently and, at
    // the end, whether the run did enough.
    const pressed: string[] = []
    try {
      for (let round = 0; round < 90; round++) {
        const choice = random()
        const content = kivo.editor.activeContentBlock
        if (choice < 0.9) {
          const keys = pick(KEYS)
          const isInOneText = kivo.editor.selection.getTextSelection()?.isSelectionInSameBlock
          // Entries in angle brackets need a selection within one block. Skipping them uses up the
          // round.
          if (keys.startsWith('<') && !isInOneText) continue
          pressed.push(keys)
          // In the place of what a format has just lost, a letter has that format. One that loses all its text goes with it.
          // Behind a box that Tab has set apart, it makes a task of the item. Before a heading's marks, it goes into the title.
          const caret = content?.getCursor()
          const isBeforeTitle = caret?.isCollapsed && caret.start.offset < (content?.firstPlace ?? 0)
          // The slice leaves out the key just pushed and looks at the five entries before it.
          const isPlain =
            !isBeforeTitle &&
            !pressed.slice(-6, -1).some((key) => /Backspace|Delete/.test(key)) &&
            !/\|[^|]*[`$*<>([\]][^|]*\||^\[[ x]\]\s+\|/.test(textWithCaret(kivo))
          // Worked out before the press, because the press changes the text. A caret moves on,
          // "fo|ur" to "foa|ur", and a selection is replaced, "f|ou|r" to "fa|r".
          const typed =
            keys === '"a"' && isInOneText && isPlain
              ? textWithCaret(kivo).replace(/\|([^|]*\|)?/, 'a|')
              : null
          await page.press(keys)
          if (typed) expect(textWithCaret(kivo)).toBe(typed)
        } else if (choice < 0.93) {
          const boxes = kivo.domNode.querySelectorAll('input')
          // Without any box the index finds nothing, and the round goes on to its checks.
          boxes[Math.floor(random() * boxes.length)]?.click()
        } else if (content instanceof Format) {
          const type = pick(FORMATS)
          pressed.push(type)
          if (choice < 0.97) content.format(type)
          else content.formatColor(pick(['color', 'bg_color']), pick(['red', 'blue', null]))
        }
        page.expectTreeShowsDocument()
        if (!isUndecided(kivo)) expectReadAsShown(kivo)
        expectNoEmptyEnds(kivo)
      }
      page.expectAllCanBeUndone()
    } catch (error) {
      throw new Error(`After ${pressed.slice(-12).join(' ')}: ${error}`, { cause: error })
    } finally {
      page.close()
    }
    // Skipped keys, box clicks and rounds outside formatted text add nothing here, so the bound
    // lies well below the 90 rounds.
    expect(pressed.length).toBeGreaterThan(60)
  },
)
