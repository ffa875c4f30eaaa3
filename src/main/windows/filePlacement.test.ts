/*
 * Pins down how well a file fits a window and how files are then shared out among windows, with
 * answers worked out by hand and no real window or disk.
 */
import { expect, test } from 'vitest'
import { groupByBestWindow, scoreFile } from './filePlacement'

test.each([
  ['/project/note.md', -1],
  ['/project/..drafts/todo.md', 1],
  ['/project/sub/todo.md', 1],
  ['/root/a/b.md', 5],
  ['/other/todo.md', 0],
])('%s scores %d', (file, score) => {
  expect(scoreFile(file, ['/project/note.md'], ['/root'])).toBe(score)
})

test('each file goes where it is open, else where it fits best, else to the window in use', () => {
  // Each row is a window's scores for a to e: b ties at 5 and goes to window 1, which is listed
  // first.
  const candidates = [
    [1, [0, 5, 1, 1, 0]],
    [2, [0, 5, 5, -1, 0]],
  ].map(([id, scores]) => [scores].flat().map((score) => ({ id: Number(id), score: Number(score) })))
  expect(groupByBestWindow(['a', 'b', 'c', 'd', 'e'], candidates, 2)).toEqual([
    { windowId: 2, fileList: ['a', 'c', 'd', 'e'] },
    { windowId: 1, fileList: ['b'] },
  ])
  expect(groupByBestWindow(['a'], [], null)).toEqual([{ windowId: null, fileList: ['a'] }])
  expect(groupByBestWindow([], candidates, 1)).toEqual([])
})
