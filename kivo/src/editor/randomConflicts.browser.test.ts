import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import { openEditor, treeState } from '../testing/editor'
import { textsOf } from '../testing/mouse'
import { take } from '../testing/paste'
import { testRandomly } from '../testing/randomTest'
import { expectReadAsShown, isUndecided } from '../testing/readAsShown'
import { seededNumbers } from '../testing/seededRandom'

const PARTS = [
  'a',
  'b\nc',
  '# d',
  '- e\n- f',
  '- g\n  1. h',
  '> i',
  '```js\nj\n```',
  '| k |\n| --- |\n| l |',
  '',
]

testRandomly(
  'whoever solves a merge conflict line by line loses no text and gets no other blocks',
  [1, 2, 3, 4],
  async (seed) => {
    const draw = seededNumbers(seed)
    const part = (): string => PARTS[draw(PARTS.length)] ?? ''
    for (let count = 0; count < 8; count++) {
      const marks = ['<<<<<<< HEAD', ...(draw(3) === 0 ? ['||||||| base', part()] : []), '=======']
      const markdown = [
        'm',
        part(),
        '',
        marks[0],
        part(),
        ...marks.slice(1),
        part(),
        '>>>>>>> main',
        'n\n',
      ].join('\n')
      const kivo = openEditor(markdown)
      const start = kivo.getState()
      const done = [markdown]
      try {
        for (let line = 0; line < 5; line++) {
          const texts = textsOf(kivo).filter(({ text }) => text)
          const block = texts[draw(texts.length)]
          if (!block) break
          const start = block.text.lastIndexOf('\n', draw(block.text.length + 1) - 1) + 1
          const end = block.text.indexOf('\n', start)
          block.setCursor(start, end < 0 ? block.text.length : end + draw(2), true)
          const key = ['{Delete}', '{Backspace}{Backspace}', 'cut', 'x'][draw(4)] ?? ''
          done.push(`${key} for ${JSON.stringify(block.text.slice(start, end < 0 ? undefined : end))}`)
          if (key === 'cut') take('cut')
          else await userEvent.keyboard(key)
          kivo.flush()
          expect(treeState(kivo)).toEqual(kivo.getState())
          if (!isUndecided(kivo)) expectReadAsShown(kivo)
        }
        while (kivo.editor.history.canUndo()) kivo.undo()
        expect(kivo.getState()).toEqual(start)
      } catch (error) {
        throw new Error(`After ${done.join('\n')}: ${error}`, { cause: error })
      } finally {
        kivo.destroy()
      }
    }
  },
)
