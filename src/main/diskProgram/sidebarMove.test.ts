/*
 * Runs the confirmed move and the confirmed trashing against stubbed dialogs, and calls
 * `prepareSidebarMove` directly once. The moves work on real files in a temporary folder made anew
 * for each test. The `move` helper answers the question through a callback, so a test can change
 * the disk while the question is open. Tests then compare the result, the questions shown and what
 * is on the disk.
 */
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Desktop, DesktopWindow, MessageBox } from 'shell'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { confirmAndMoveSidebarItem } from '../filesystem/sidebarMove'
import { confirmAndTrashItem } from '../filesystem/trash'
import { prepareSidebarMove } from './sidebarMove'

const window = { id: 1 } as DesktopWindow
let root: string
beforeEach(() => {
  // Resolved first, because the system's temporary folder may be reached by a link, and the
  // destinations that come back are built from real paths.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'quirelle-test-')))
  mkdirSync(join(root, 'notes'))
  writeFileSync(join(root, 'draft.md'), 'draft')
})
afterEach(() => rmSync(root, { recursive: true, force: true }))

/** Moves `source` into `target`, while the question is answered by `answer`. */
async function move(
  source: string,
  target: string,
  answer: () => number = () => 0,
  checkAvailable = vi.fn(),
) {
  const shown: MessageBox[] = []
  const dialogs = {
    showMessage: async (_: unknown, box: MessageBox) => {
      shown.push(box)
      // `answer` runs here, after the first checks and before the move, so whatever it does to the
      // disk happens during the question.
      return { button: answer(), checked: false }
    },
  } as unknown as Desktop['dialogs']
  // Runs the write it is given, so files really move, and records whether the move got this far.
  const coordinated = vi.fn((_source: string, _destination: string, write: () => Promise<void>) => write())
  const request = { rootKey: root, source: join(root, source), targetDirectory: join(root, target) }
  const operations = { root, checkAvailable, move: coordinated }
  const result = await confirmAndMoveSidebarItem(dialogs, window, request, operations)
  return { result, shown, coordinated }
}

describe('moving in the side bar', () => {
  test('moves a file after the user agreed', async () => {
    const { result, shown, coordinated } = await move('draft.md', 'notes')
    expect(result).toEqual({ status: 'moved', destination: join(root, 'notes', 'draft.md') })
    expect(readFileSync(join(root, 'notes', 'draft.md'), 'utf8')).toBe('draft')
    expect(existsSync(join(root, 'draft.md'))).toBe(false)
    // Button 1 declines, so neither Enter nor Escape moves anything. The array has one element:
    // the user is asked once.
    expect(shown).toMatchObject([{ defaultButton: 1, cancelButton: 1 }])
    expect(coordinated).toHaveBeenCalledTimes(1)
  })

  test('moves a folder with all that is in it, links as links', async () => {
    mkdirSync(join(root, 'chapter', 'nested'), { recursive: true })
    // The name begins like that of the source but is no folder within it. A check that merely
    // compared the beginnings of the paths would refuse this move.
    mkdirSync(join(root, 'chapter2'))
    writeFileSync(join(root, 'chapter', '.hidden'), '')
    // Leads to the draft from here, but to chapter2/draft.md after the move, which does not exist.
    // Hence `lstatSync` below, which looks at the link itself.
    symlinkSync('../../draft.md', join(root, 'chapter', 'nested', 'link.md'))
    const { result } = await move('chapter', 'chapter2')
    expect(result.status).toBe('moved')
    expect(readdirSync(join(root, 'chapter2', 'chapter')).sort()).toEqual(['.hidden', 'nested'])
    expect(lstatSync(join(root, 'chapter2', 'chapter', 'nested', 'link.md')).isSymbolicLink()).toBe(true)
    expect(existsSync(join(root, 'chapter'))).toBe(false)
  })

  test('does nothing when the user declines', async () => {
    const { result, coordinated } = await move('draft.md', 'notes', () => 1)
    expect(result).toEqual({ status: 'canceled' })
    expect(coordinated).not.toHaveBeenCalled()
  })

  // A function, since `root` has no value yet while the tests are being collected.
  const source = () => join(root, 'draft.md')
  test.each([
    ['the destination was taken', () => writeFileSync(join(root, 'notes', 'draft.md'), 'other'), 'conflict'],
    ['the file was deleted', () => rmSync(source()), 'missing'],
    [
      'another file took its place',
      () => {
        // Renamed instead of deleted: the old file keeps its inode, so the new one under its name
        // is sure to have another.
        renameSync(source(), join(root, 'old.md'))
        writeFileSync(source(), 'new')
      },
      'invalidTarget',
    ],
  ])('moves nothing when, during the question, %s', async (_, meanwhile, text) => {
    const names = () => readdirSync(root, { recursive: true }).sort()
    let left: unknown
    const { result } = await move('draft.md', 'notes', () => {
      meanwhile()
      // Taken after the change and before the move goes on, so the comparison at the end also
      // catches a placeholder or temporary file left behind.
      left = names()
      return 0
    })
    expect(result).toEqual({ status: 'failed', message: expect.stringMatching(texts[text] ?? 'no text') })
    expect(names()).toEqual(left)
  })

  test('asks again whether the document is free', async () => {
    // The first check passes and later ones throw, so the failure proves a second check after the
    // first.
    const check = vi
      .fn()
      .mockImplementationOnce(() => {})
      .mockImplementation(() => {
        throw new Error('open elsewhere')
      })
    const { result } = await move('draft.md', 'notes', () => 0, check)
    expect(result).toEqual({ status: 'failed', message: 'open elsewhere' })
    expect(existsSync(source())).toBe(true)
  })

  test('refuses without a question what cannot go there', async () => {
    mkdirSync(join(root, 'chapter', 'child'), { recursive: true })
    mkdirSync(join(root, 'notes', 'chapter'))
    symlinkSync('notes', join(root, 'linked'))
    symlinkSync('draft.md', join(root, 'link.md'))
    // In order: the root itself, a target outside it, the folder the item is in already, a folder
    // into itself and into its child, a target that is a link or lies behind one, a source that is
    // a link, a target that is a link to a file, and a name already taken in the target.
    const refused = [
      ['.', 'notes'],
      ['draft.md', '..'],
      ['draft.md', '.'],
      ['chapter', 'chapter'],
      ['chapter', 'chapter/child'],
      ['draft.md', 'linked'],
      ['draft.md', 'linked/chapter'],
      ['link.md', 'notes'],
      ['draft.md', 'chapter/../link.md'],
      ['chapter', 'notes'],
    ] as const
    for (const [from, to] of refused) {
      const { result, shown } = await move(from, to)
      // The pair is part of the comparison so that a failure shows which one it was. The empty
      // list means that no question was asked.
      expect([from, to, result.status, shown]).toEqual([from, to, 'failed', []])
    }
  })

  test('a root that is itself a link can be a target', async () => {
    const link = `${root}-link`
    symlinkSync(root, link)
    writeFileSync(join(root, 'notes', 'a.md'), '')
    try {
      // Source and target are both given by way of the link, yet the destination comes back below
      // the real root.
      const request = { rootKey: root, source: join(link, 'notes', 'a.md'), targetDirectory: link }
      expect((await prepareSidebarMove(link, request)).destination).toBe(join(root, 'a.md'))
    } finally {
      // The link stands beside the root, so the cleanup after each test would not remove it.
      rmSync(link)
    }
  })
})

/**
 * Either the wording or the key of a message matches.
 */
const texts: Readonly<Record<string, RegExp>> = {
  conflict: /already contains|move\.conflict/,
  missing: /no longer exists|move\.missing/,
  invalidTarget: /another folder within|move\.invalidTarget/,
}

// Button 0 agrees and button 1 declines. The path need not exist, as the stub merely records it.
test.each([
  [0, true, ['/a/b.md']],
  [1, false, []],
])('the trash, with button %i', async (button, answer, expected) => {
  const trashed: string[] = []
  const showMessage = vi.fn(async () => ({ button, checked: false }))
  const desktop = {
    dialogs: { showMessage },
    system: { moveToTrash: async (path: string) => void trashed.push(path) },
  } as unknown as Desktop
  expect(await confirmAndTrashItem(desktop, null, '/a/b.md')).toBe(answer)
  expect(trashed).toEqual(expected)
  expect(showMessage).toHaveBeenCalledWith(
    null,
    expect.objectContaining({ defaultButton: 1, cancelButton: 1 }),
  )
})
