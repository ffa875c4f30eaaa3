/*
 * Checks that edits reach the document as whole transactions: when they are committed, how they
 * are undone, and what remains after a failure. Blocks are edited directly, inside or outside a
 * transaction, while a listener collects the changes that get committed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Kivo } from '../kivo'
import type { ChangePayload } from '../state/changePayload'
import { openEditor, textWithCaret, treeState } from '../testing/editor'
import { textChange } from '../utils/textChange'

let kivo: Kivo
let changes: ChangePayload[]
beforeEach(() => {
  kivo = openEditor('one\n\ntwo')
  changes = []
  kivo.on('json-change', (change: ChangePayload) => changes.push(change))
})
// Whatever a test did, no edit may be left open or queued, and the tree must show exactly the
// committed state.
afterEach(() => {
  expect(kivo.editor.isUpdating || kivo.editor.transactions.isActive).toBe(false)
  expect(treeState(kivo)).toEqual(kivo.getState())
  kivo.destroy()
})

function write(text: string, block = 0): void {
  const content = kivo.editor.scrollPage?.find(block)?.content
  content?.edit(textChange(content.text, text))
}

const nextFrame = () => new Promise(requestAnimationFrame)

test('an inner failure fails the whole, even when it is caught', () => {
  const command = () => {
    write('changed')
    try {
      kivo.transact(() => {
        write('changed too', 1)
        throw new Error('inner')
      })
    } catch {
      write('carried on')
    }
  }
  // The command swallows the inner error, yet the outermost run throws it again and drops all
  // three edits, including the one made after the catch.
  expect(() => kivo.transact(command)).toThrow('inner')
  expect(kivo.getMarkdown()).toBe('one\n\ntwo\n')
  expect(changes).toEqual([])
  expect(textWithCaret(kivo)).toBe('|one')
})

test('edits outside a transaction wait for the frame and are committed before the next one', async () => {
  write('first')
  write('second', 1)
  expect(changes.length).toBe(0)
  // Opening a transaction first commits the two waiting edits as one change, so two changes are
  // reported, not three.
  kivo.transact(() => write('third'))
  expect(changes.map(({ doc }) => doc.map((state) => 'text' in state && state.text))).toEqual([
    ['first', 'second'],
    ['third', 'second'],
  ])
  write('fourth')
  // Frame callbacks run in the order of their requests, so the commit requested by the edit comes
  // before this one resolves.
  await nextFrame()
  expect(changes.length).toBe(3)
})

test('neither the history nor the document can be replaced inside a transaction', () => {
  for (const replace of [() => kivo.undo(), () => kivo.setContent('x'), () => kivo.replaceContent('x')]) {
    // This edit is committed when the transaction opens, so the refused replacement does not take
    // it along.
    write('changed')
    expect(() => kivo.transact(replace)).toThrow('cannot run inside an edit transaction')
    expect(kivo.getMarkdown()).toBe('changed\n\ntwo\n')
  }
})

test('a listener that throws keeps neither the others nor the document from the change', () => {
  const after = vi.fn()
  kivo.once('json-change', () => {
    throw new Error('listener')
  })
  kivo.on('json-change', after)
  // The error reaches the caller only after the commit, which is why the change is in the document
  // and can be undone.
  expect(() => kivo.transact(() => write('changed'))).toThrow('listener')
  expect(after).toHaveBeenCalledOnce()
  expect(kivo.getMarkdown()).toBe('changed\n\ntwo\n')
  kivo.undo()
  expect(kivo.getMarkdown()).toBe('one\n\ntwo\n')
})

test('a listener may edit; each change is a step that can be undone', () => {
  // Listening once matters, as the listener's own edit emits the same event again.
  kivo.once('json-change', () => kivo.transact(() => write('from the listener', 1)))
  kivo.transact(() => write('changed'))
  expect(kivo.getMarkdown()).toBe('changed\n\nfrom the listener\n')
  kivo.undo()
  expect(kivo.getMarkdown()).toBe('changed\n\ntwo\n')
  kivo.undo()
  expect(kivo.getMarkdown()).toBe('one\n\ntwo\n')
})

test('a document replaced while edits wait for the frame keeps or drops them as a whole', async () => {
  write('changed')
  kivo.replaceContent('new')
  kivo.undo()
  expect(kivo.getMarkdown()).toBe('changed\n\ntwo\n')
  // Loading a document drops the waiting edit, whereas the replacement above committed it first,
  // so undo could bring it back.
  write('lost')
  kivo.setContent('loaded')
  await nextFrame()
  expect(kivo.getMarkdown()).toBe('loaded\n')
})
