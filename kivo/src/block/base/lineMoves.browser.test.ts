/*
 * Presses keys in short texts, where `|` stands for the caret or an end of the selection, and
 * checks where moves by line lead. The tables give `press` the keys and the text before, and
 * compare what it returns with the text after. Tests that need the selection's focus or a scroll
 * position between keys hold a `TestPage` open and close it themselves. Where lines wrap depends
 * on the width, so the body gets the same one before each test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import '../../assets/style.css'
import { press, TestPage } from '../../testing/press'

beforeEach(() => {
  document.body.style.width = '30em'
})
afterEach(() => document.body.removeAttribute('style'))

/**
 * The four spaces are source, not a place for the caret: from `bc|d`, `Home` leads to just before
 * `b`.
 */
const BOX = '!!! tip\n    a\n    bc|d\n    efg'
const TOPIC = '## |Fair\n\nBooked.\n\n- Anna: hotel\n- Karl: train\n\n## Prices\n\nThey rise.'

// Deleting shows which range was selected. In `BOX`, `Home` and `Shift+ArrowDown` select from
// before `b` to before `e`, so `Delete` leaves `efg` on the second line.
test.each([
  ['ArrowDown', '- |Prices\n- [ ] Ilse', '- Prices\n- [ ] |Ilse'],
  ['ArrowUp', '- [ ] Ilse\n- |Prices', '- [ ] |Ilse\n- Prices'],
  ['ArrowDown ArrowDown', '- a\n  - |b\n- Ilse\n\nIris', '- a\n  - b\n- Ilse\n\n|Iris'],
  ['Shift+ArrowDown Delete', '- |Prices\n- [ ] Ilse', '- [ ] |Ilse'],
  ['Shift+ArrowDown Shift+ArrowDown Delete', '```\n|a\nb\n```\n\nIlse', '|Ilse'],
  ['Shift+ArrowDown ArrowDown', '- |a\n  - b\n- Ilse', '- a\n  - b\n- |Ilse'],
  [`Home${' Shift+ArrowDown'.repeat(4)} Delete`, TOPIC, '## |Prices\n\nThey rise.'],
  ['Shift+ArrowDown Shift+ArrowDown', '- |**Anna:** a\n  - b\n- Murat', '- |**Anna:** a\n  - b\n- |Murat'],
  ['Home Shift+ArrowDown Delete', BOX, '!!! tip\n    a\n    |efg'],
  ['Home Shift+ArrowUp Delete', BOX, '!!! tip\n    |bcd\n    efg'],
  ['Home ArrowDown Shift+ArrowDown Delete', `${BOX}\n\n## h`, '!!! tip\n    a\n    bcd\n    |\n\n## h'],
  ['Home Shift+ArrowUp Shift+ArrowUp', 'Karl\n\n- a\n  - `b` c|', '|Karl\n\n- a\n  - |`b` c'],
])('%s leads from the start of a line to that of another, in %j', async (keys, before, after) => {
  expect(await press(keys, before)).toBe(after)
})

/**
 * Long enough that a link can wrap its line while its source is shown around the caret, though its
 * label is short.
 */
const ADDRESS = 'https://hotel.example/lviv/rooms/double/2027-02-14/2027-02-16/theatre-group'

test.each([
  ['End "."', `- [x] [roo|ms](${ADDRESS}) booked`, `- [x] [rooms](${ADDRESS}) booked.|`],
  ['End "."', `see [roo|ms](${ADDRESS})\\\nb`, `see [rooms](${ADDRESS}).|\\\nb`],
  ['Home "Our "', `Hotel: [rooms](${ADDRESS})|`, `Our |Hotel: [rooms](${ADDRESS})`],
  ['Home "Our "', `Hotel: <a href="${ADDRESS}">rooms</a>|`, `Our |Hotel: <a href="${ADDRESS}">rooms</a>`],
  ['Shift+Home Delete', `Hotel: [rooms](${ADDRESS})|`, '|'],
  ['ArrowUp End ArrowDown "x"', BOX, '!!! tip\n    a\n    x|bcd\n    efg'],
  ['Home "x"', BOX, '!!! tip\n    a\n    x|bcd\n    efg'],
  ['Shift+Home "x"', BOX, '!!! tip\n    a\n    x|d\n    efg'],
])('%s leads past the source that is shown around the caret of %j', async (keys, before, after) => {
  expect(await press(keys, before)).toBe(after)
})

test.each([
  ['Home', 'ArrowDown'],
  ['End', 'ArrowDown'],
  ['Home', 'ArrowUp'],
  ['End', 'ArrowUp'],
])('from %s, %s leads to the same lines with Shift as without', async (start, key) => {
  const long = 'Some words that fill more than a line of it. '.repeat(4).trim()
  const text = `${long}\n\n- **One** item\n  - [ ] below it\n\n> ${long}\n\nLast words`
  const walk = async (keys: string): Promise<string[]> => {
    const page = new TestPage(key === 'ArrowDown' ? `|${text}` : `${text}|`)
    const places: string[] = []
    await page.press(start)
    while (places.length < 12) {
      await page.press(keys)
      // With Shift only the focus moves, so it is compared with the plain caret; the path tells
      // equal offsets in different blocks apart.
      const { path, offset } = page.kivo.editor.selection.getTextSelection()?.focus ?? {}
      places.push(`${path} ${offset}`)
    }
    page.close()
    return places
  }
  expect(await walk(`Shift+${key}`)).toEqual(await walk(key))
})

test.each(['ArrowDown', 'Shift+ArrowDown'])(
  '%s from the end of a long line of code shows the next',
  async (key) => {
    const page = new TestPage(`\`\`\`\n${'word '.repeat(60)}|\nshort\n\`\`\``)
    const scroller = page.kivo.domNode.querySelector('.pk-code')
    await page.press(`End ${key}`)
    expect(scroller?.scrollLeft).toBe(0)
    await page.press('ArrowUp')
    // The column of the long line's end is kept across `short`, so going back up must scroll there
    // again.
    expect(scroller?.scrollLeft).toBeGreaterThan(0)
    page.close()
  },
)
