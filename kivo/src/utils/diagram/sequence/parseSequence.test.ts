/*
 * Tests the parser by itself, and then together with the layout, where a made-up width of 8 for
 * each character replaces a real font.
 */
import { expect, test } from 'vitest'
import { layoutSequence } from './layoutSequence'
import { parseSequence } from './parseSequence'

test('reads a diagram', () => {
  // C is declared first and so has position 0, though the note names it last. The doubled
  // backslash puts a written \n into the source, which the parser turns into a line break.
  const source = `Title: An order
# nobody sees this
participant "The customer" as C
C->The shop: one book
The shop-->>C: here\\nit is
C-C
note over The shop, C: happy
Note left of C: reads: a lot`
  expect(parseSequence(source)).toEqual({
    title: 'An order',
    participants: [
      { name: 'C', label: 'The customer' },
      { name: 'The shop', label: 'The shop' },
    ],
    steps: [
      { kind: 'message', from: 0, to: 1, text: 'one book', isDashed: false, head: 'filled' },
      { kind: 'message', from: 1, to: 0, text: 'here\nit is', isDashed: true, head: 'open' },
      { kind: 'message', from: 0, to: 0, text: '', isDashed: false, head: 'none' },
      { kind: 'note', place: 'over', from: 0, to: 1, text: 'happy' },
      { kind: 'note', place: 'left', from: 0, to: 0, text: 'reads: a lot' },
    ],
  })
})

test('names the line with a mistake', () => {
  // The empty line counts as well.
  expect(() => parseSequence('a->b: c\n\na b c')).toThrow('Line 3')
})

test('nothing overlaps or leaves the drawing', () => {
  const long = 'a text that takes more room than those who say it'
  const diagram = parseSequence(`a->b: ${long}
note left of a: ${long}
b->b: ${long}
note right of b: ${long}
note over a: ${long}
c->d: x`)
  const { participants, notes, arrows, width, height } = layoutSequence(diagram, (line) => 8 * line.length)
  for (const { x, y, width: boxWidth, height: boxHeight } of [...participants, ...notes]) {
    expect(Math.min(x, y)).toBeGreaterThanOrEqual(0)
    expect(x + boxWidth).toBeLessThanOrEqual(width)
    expect(y + boxHeight).toBeLessThanOrEqual(height)
  }
  // The upper row comes first in the list, so these are the boxes of a, b, c and d.
  const tops = participants.slice(0, 4)
  for (const [index, box] of tops.entries())
    expect(box.x + box.width).toBeLessThan(tops[index + 1]?.x ?? Number.POSITIVE_INFINITY)
  const columnOfC = (tops[2]?.x ?? 0) + (tops[2]?.width ?? 0) / 2
  // Notes are kept apart from arrows, so the second arrow is the loop at b; its text must end
  // before the line of c.
  const loop = arrows[1]?.label.x ?? 0
  expect(loop + (8 * long.length) / 2).toBeLessThan(columnOfC)
})

test('a declared participant may have a hyphen in its name', () => {
  // The second line also starts with the keyword, but its arrow and colon make it a message.
  expect(parseSequence('participant Web-Server as W\nParticipant A->W: hello').participants).toEqual([
    { name: 'W', label: 'Web-Server' },
    { name: 'Participant A', label: 'Participant A' },
  ])
})
