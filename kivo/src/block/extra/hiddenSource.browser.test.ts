import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../../assets/style.css'
import { openEditor } from '../../testing/editor'
import { press } from '../../testing/press'

test('up and down keep their column on the way through a source that shows itself only then', async () => {
  const kivo = openEditor('abcdefgh\n\n$$\nabcdefgh\nabcdefgh\n$$\n\nabcdefgh')
  const column = () => document.getSelection()?.getRangeAt(0).getBoundingClientRect().x ?? 0
  const line = () => {
    const { block, offset } = kivo.editor.selection.getTextSelection()?.anchor ?? {}
    return [block?.outMostBlock?.path[0], block?.text.slice(0, offset).split('\n').length]
  }
  kivo.editor.scrollPage?.lastChild?.content?.setCursor(5, 5)
  const start = column()
  for (const [key, expected] of [
    ['ArrowUp', [1, 2]],
    ['ArrowUp', [1, 1]],
    ['ArrowUp', [0, 1]],
    ['ArrowDown', [1, 1]],
  ] as const) {
    await userEvent.keyboard(`{${key}}`)
    expect(line()).toEqual(expected)
    expect(Math.abs(column() - start)).toBeLessThan(10)
  }
  kivo.destroy()
})

test('a selection grows line by line from a source that hides itself meanwhile', async () => {
  const kivo = openEditor('one\n\ntwo\n\nthree\n\n```sequence\na->b: four\n```')
  const source = kivo.editor.scrollPage?.lastChild?.content
  source?.setCursor(2, 2)
  for (const expected of [2, 1, 0]) {
    await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}')
    const { anchor, focus } = kivo.editor.selection.getTextSelection() ?? {}
    expect([focus?.path[0], anchor?.block, anchor?.offset]).toEqual([expected, source, 2])
  }
  kivo.destroy()
})

test('an input method writes where a selection has shrunk to a caret in a hidden source', async () => {
  const keys = 'Shift+End Alt+Shift+PageDown Shift+ArrowUp Shift+ArrowDown <n に>'
  expect(await press(keys, '```js\nab\ncd\n```\n\n$$\nef|\n$$\n\ng')).toBe(
    '```js\nab\ncd\n```\n\n$$\nに|ef\n$$\n\ng',
  )
})

test('an input method writes over a selection that begins in a hidden source', async () => {
  expect(await press('Shift+ArrowDown <n に>', '$$\nab|c\n$$\n\nd')).toBe('$$\nabに|\n$$')
  expect(await press('Shift+ArrowDown <n に>', '```sequence\na|b\n```\n\nc')).toBe('```sequence\naに|\n```')
})
