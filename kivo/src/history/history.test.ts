import { editOp, type JSONOp, removeOp } from 'ot-json1'
import { insert, remove } from 'ot-text-unicode'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ChangeSource } from '../config/constants'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import { EventCenter } from '../event/eventCenter'
import type { SelectionState } from '../selection/types'
import { createChangePayload } from '../state/changePayload'
import { JSONState } from '../state/jsonState'
import { type DEFAULT_OPTIONS, History } from './history'

/** A document with a history and a caret in its first paragraph, without a page. */
function openDocument(markdown = '', options?: Partial<typeof DEFAULT_OPTIONS>) {
  const jsonState = new JSONState({ options: KIVO_DEFAULT_OPTIONS }, markdown)
  const eventCenter = new EventCenter()
  // The caret is an offset in the first block. The length of the Markdown is its end only for a
  // single paragraph: `a\n\nb` gives 4, so tests with several blocks pass their own offsets.
  let caret = markdown.length

  const getSelectionState = (): SelectionState => {
    const point = { path: [0, 'text'], offset: caret }
    return { kind: 'text', anchor: point, focus: point }
  }
  const change = (
    operation: JSONOp,
    newCaret: number,
    source: ChangeSource = ChangeSource.User,
    isRecorded = true,
  ) => {
    // Both are read before the change is applied, since the payload has to carry the state and the
    // selection that it started from.
    const [before, selection] = [jsonState.rawState, getSelectionState()]
    jsonState.apply(operation)
    caret = newCaret
    const payload = createChangePayload(operation, source, before, jsonState.rawState, isRecorded, selection)
    eventCenter.emit('json-change', payload)
  }
  // Not being recorded keeps an undo from becoming a step of its own.
  const replayContents = (operation: JSONOp, selection: SelectionState | null) =>
    change(operation, selection?.kind === 'text' ? selection.anchor.offset : 0, ChangeSource.User, false)

  const history = new History(
    {
      canMutate: true,
      eventCenter,
      editor: {
        jsonState,
        selection: { getSelectionState },
        transactions: { assertStandalone: () => {}, flush: () => {} },
        replayContents,
        // Without an operation, nothing is added to what undo or redo has replayed.
        readAgain: (_, selection) => ({ operation: null, selection }),
      },
    },
    options,
  )
  return {
    history,
    jsonState,
    // A getter, so that it tells the text of now. Trimming also hides a space at the end: `one `
    // reads as `one`.
    get text() {
      return jsonState.getMarkdown().trimEnd()
    },
    get caret() {
      return caret
    },
    change,
    // No event tells of this. The history can notice it only by the selection that comes with the
    // next change.
    moveTo: (offset: number) => {
      caret = offset
    },
    // Unlike `type`, it announces no input, so no word or turn to deleting is seen.
    insert: (text: string, at = caret, source?: ChangeSource) =>
      change(editOp([0, 'text'], 'text-unicode', insert(at, text)), at + text.length, source),
    type: (text: string) => {
      for (const character of text) {
        // The boundary is marked before the change, so that the history can decide whether this
        // character begins a new step.
        history.markInputBoundary('insertText', character)
        change(editOp([0, 'text'], 'text-unicode', insert(caret, character)), caret + 1)
      }
    },
    // The operation holds the removed text and not just its length, which is what makes it
    // possible to invert.
    remove: (text: string) =>
      change(editOp([0, 'text'], 'text-unicode', remove(caret - text.length, text)), caret - text.length),
  }
}

beforeEach(() => {
  vi.useFakeTimers()
})

afterEach(() => {
  vi.useRealTimers()
})

describe('one step of undo', () => {
  test('is what was typed within a second of its first character', () => {
    const document = openDocument()
    for (const character of 'abcd') {
      document.type(character)
      // The characters come at 0, 400, 800 and 1200 milliseconds. Each is close to the one before,
      // but `d` is more than a second behind `a` and begins the second step.
      vi.advanceTimersByTime(400)
    }
    document.history.undo()
    expect(document.text).toBe('abc')
    document.history.undo()
    expect(document.text).toBe('')
    expect(document.history.canUndo()).toBe(false)
    document.history.redo()
    expect([document.text, document.caret]).toEqual(['abc', 3])
  })

  test('ends with a word, with a turn from typing to deleting, and when the caret is moved', () => {
    const document = openDocument()
    document.type('one two')
    document.history.markInputBoundary('deleteContentBackward', null)
    document.remove('o')
    document.moveTo(0)
    document.type('x')
    const texts = [document.text]
    while (document.history.canUndo()) {
      document.history.undo()
      texts.push(document.text)
    }
    // Four steps, from the last to the first: the `x` after the caret was moved, the deletion, the
    // second word and the first.
    expect(texts).toEqual(['xone tw', 'one tw', 'one two', 'one', ''])
  })

  // No time passes and no boundary is marked between the two, so they fall into one step, which is
  // dropped once nothing is left of it.
  test('is nothing when its changes cancel each other out', () => {
    const document = openDocument()
    document.insert('ab')
    document.remove('ab')
    expect(document.history.canUndo()).toBe(false)
  })

  test('brings back the very block that was changed and then removed', () => {
    const document = openDocument('a\n\nb')
    const [block] = document.jsonState.rawState
    document.insert('!', 1)
    document.change(removeOp([0], true), 0)
    document.history.undo()
    expect(document.history.canUndo()).toBe(false)
    // The record from before the edit is expected, although the removal took away the edited one.
    expect(document.jsonState.rawState[0]).toBe(block)
  })
})

// Each case ends the step with `cutoff` and then has to extend it all the same. Joining must not
// lose the removed record that the step holds.
test.each<[string, (history: History, type: (text: string) => void) => void]>([
  [
    'goes on although nothing was seen of what was typed last',
    (history, type) => {
      history.cutoff()
      history.continueStep()
      type('x')
    },
  ],
  [
    'takes in a later one',
    (history, type) => {
      // The step is remembered while it is still the last, as `joinLastStep` needs to know which
      // one takes in the newer.
      const step = history.lastStep
      history.cutoff()
      type('x')
      history.joinLastStep(step)
    },
  ],
  [
    'takes in one behind another',
    (history, type) => {
      const step = history.lastStep
      history.cutoff()
      type('x')
      history.cutoff()
      type('y')
      history.joinLastStep(step)
    },
  ],
])('a step that %s brings back the very blocks that it has removed', (_, goOn) => {
  const document = openDocument('a\n\nb\n\nc')
  const { history, jsonState } = document
  const blocks = jsonState.rawState
  document.change(removeOp([1], true), 0)
  goOn(history, (text) => document.insert(text, 0))
  // The number of steps differs between the cases, so all of them are undone.
  while (history.canUndo()) history.undo()
  expect(jsonState.rawState[1]).toBe(blocks[1])
})

test('a hundred steps are kept, and a new change ends what could be redone', () => {
  const document = openDocument()
  // This makes 101 steps, one more than are kept. The oldest is gone, and its `x` can no longer be
  // undone.
  for (let count = 0; count <= 100; count++) {
    document.insert('x')
    document.history.cutoff()
  }
  while (document.history.canUndo()) document.history.undo()
  expect(document.text).toBe('x')
  document.insert('y')
  expect(document.history.canRedo()).toBe(false)
})

test('a replaced document is one step that brings back the very same records', () => {
  const document = openDocument('a\n\nb')
  const { jsonState, history } = document
  const [, unchanged] = jsonState.rawState
  const before = jsonState.rawState
  const operation = jsonState.buildReplaceOp('changed\n\nb')
  // The replacement is handed to the history directly and applied without an event, so it is
  // recorded once.
  history.recordRebuild(operation, before, null)
  jsonState.apply(operation)
  // Offset 7 is the end of `changed`. This edit has to become a step of its own and not a part of
  // the replacement.
  document.insert('!', 7)

  history.undo()
  expect(document.text).toBe('changed\n\nb')
  expect(history.getHistory().stack.undo).toHaveLength(1)
  history.undo()
  expect(document.text).toBe('a\n\nb')
  expect(jsonState.rawState[1]).toBe(unchanged)
})

// The columns are the edit, what is written from outside after its undo, and what redo makes of
// it. In the first case a new block moves `a` from position 0 to 1, and the edit has to follow it.
// In the others `b` itself was rewritten, so there is nothing left to redo.
test.each<[string, JSONOp, string, string]>([
  [
    'an edit of another block',
    editOp([0, 'text'], 'text-unicode', insert(1, '!')),
    'new\n\na\n\nB',
    'new\n\na!\n\nB',
  ],
  ['no edit of the same block', editOp([1, 'text'], 'text-unicode', insert(1, '!')), 'a\n\nB', 'a\n\nB'],
  ['no removal of the same block', removeOp([1], true), 'a\n\nB', 'a\n\nB'],
])('redo brings back %s once the document is replaced', (_, edit, written, redone) => {
  const document = openDocument('a\n\nb')
  const { history, jsonState } = document
  const replace = (markdown: string) => {
    const operation = jsonState.buildReplaceOp(markdown)
    history.recordRebuild(operation, jsonState.rawState, null)
    jsonState.apply(operation)
  }
  document.change(edit, 0)
  history.undo()
  replace(written)
  history.redo()
  expect(document.text).toBe(redone)
  // The replacement is undone as well, which leads back to the text at the start.
  while (history.canUndo()) history.undo()
  expect(document.text).toBe('a\n\nb')
  // What another program wrote before is older than what it writes now.
  replace('A\n\nb')
  expect(history.canRedo()).toBe(false)
})

test('a history goes on in another editor with the same document', () => {
  const first = openDocument()
  first.type('one two')
  first.history.undo()
  const record = first.history.getHistory()

  const second = openDocument(first.text)
  // The steps refer to positions in the text, so the second editor must hold the same document
  // before it takes them over.
  second.history.setHistory(record)
  second.type('!')
  second.history.undo()
  expect(second.text).toBe('one')
  second.history.undo()
  expect(second.text).toBe('')
  // Reading a history costs the same however much its steps hold.
  expect(record.stack.undo[0]).toBe(first.history.getHistory().stack.undo[0])
})

test('with `userOnly`, undo leaves what a program changed since', () => {
  const document = openDocument('', { userOnly: true })
  document.insert('user')
  document.insert('program ', 0, ChangeSource.Api)
  // The program's 8 characters stand in front of the user's by now, so undo has to remove `user`
  // at offset 8 instead of 0.
  document.history.undo()
  expect(document.text).toBe('program')
})

test('what had to wait becomes a part of the step that it belongs to', () => {
  const document = openDocument('ab')
  const { history } = document
  document.insert('image', 1)
  const step = history.lastStep
  // The offsets count on the changes before: `x` makes it `xaimageb`, `y` goes to its end at 8,
  // and 7 is right behind `image`.
  for (const [text, at] of [
    ['x', 0],
    ['y', 8],
    ['.png', 7],
  ] as const) {
    // Two seconds are more than a step lasts, so each of the three becomes its own.
    vi.advanceTimersByTime(2000)
    document.insert(text, at)
  }
  expect(document.text).toBe('xaimage.pngby')
  history.joinLastStep(step)
  const texts = Array.from({ length: 3 }, () => {
    history.undo()
    return document.text
  })
  // The ending `.png` has moved into the step of the image, past `x` and `y`. These two are undone
  // first, and then the image goes with its ending at once.
  expect(texts).toEqual(['xaimage.pngb', 'aimage.pngb', 'ab'])
  while (history.canRedo()) history.redo()
  expect(document.text).toBe('xaimage.pngby')
})
