/*
 * Drives the file chooser in a browser by keyboard and checks which paths it resolves with. A disk
 * in memory answers the chooser's questions, box describes the dialog to open, and choose opens
 * it, types the keys in batches and returns the result. A table holds the cases that differ only
 * in dialog and keys; the tests after it need an unusual folder, disk or file name.
 */
import { describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { DrawnChooser, FolderEntry } from '../../overlay/drawn'
import { wordsFor } from '../../words/words'
import type { FileAccess } from './fileAccess'
import { FileChooser } from './fileChooser'

/**
 * The names are chosen for the cases below: a hidden file, one with accents, one with a line
 * break, and c.txt, which lies outside the Markdown filter and is reached by typing its path.
 */
const FOLDERS: Readonly<Record<string, readonly string[]>> = {
  '/notes': ['old/', 'garden/', 'b.md', 'a.md', 'c.txt', '.secret.md', 'two\nlines.md'],
  '/notes/old': ['1.md'],
  '/notes/garden': ['por 2.md', 'Pórek.md'],
  '/': ['notes/'],
}

/** A disk in memory. What ends in "/" is a folder. */
function simulateFiles(): FileAccess {
  const entries = (path: string): FolderEntry[] =>
    (FOLDERS[path] ?? []).map((name) => ({ name: name.replace('/', ''), isFolder: name.endsWith('/') }))
  return {
    open: async (path) => {
      if (!FOLDERS[path]) throw new Error(`“${path}” is no longer there.`)
      const prefix = path === '/' ? path : `${path}/`
      const names = path.split('/').filter(Boolean)
      // Each step carries the path up to itself: /notes/old gives /notes and /notes/old, and the
      // root is put in front of them below.
      const steps = names.map((name, index) => ({ name, path: `/${names.slice(0, index + 1).join('/')}` }))
      return {
        path,
        prefix,
        steps: [{ name: '/', path: '/' }, ...steps],
        entries: entries(path),
        isLast: true,
      }
    },
    next: async () => ({ entries: [], isLast: true }),
    details: async (_, names) => names.map(() => ({ size: 1, modified: 0 })),
    interpret: async (typed, folder) => {
      // A bare name is looked up in the opened folder: a.md in /notes becomes /notes/a.md. The
      // folder test has to come first when the kind is chosen, since folders are listed with a
      // slash and would not be found by their plain name.
      const path = typed.startsWith('/') ? typed : `${folder}/${typed}`
      const name = path.slice(path.lastIndexOf('/') + 1)
      const parent = path.slice(0, path.lastIndexOf('/'))
      const exists = FOLDERS[parent]?.includes(name) ?? false
      return {
        path,
        kind: FOLDERS[path] ? 'folder' : exists ? 'file' : 'missing',
        folderExists: parent in FOLDERS,
      }
    },
    complete: async () => [],
    createFolder: async (parent, name) => `${parent}/${name}`,
  }
}

/**
 * Every case starts in /notes with the Markdown filter on; a case that needs something else
 * spreads this object and overrides it.
 */
const box = (purpose: DrawnChooser['purpose'], name = ''): DrawnChooser => ({
  channel: '',
  purpose,
  title: 'Choose',
  buttonLabel: 'Choose',
  canCreateFolder: true,
  filters: [{ name: 'Markdown', extensions: ['md'] }],
  extension: '',
  places: [],
  start: { folder: '/notes', name },
  words: wordsFor('en'),
  locale: 'en',
  isAlone: false,
})

/** A hand types the next key sooner than a busy machine: only what is read lets time pass. */
let now = 0
// The clock that performance.now() reads stands still during the tests. Only a READING entry moves
// it, by 600 milliseconds, while timers such as the one in settled go on in real time.
vi.spyOn(performance, 'now').mockImplementation(() => now)
/** The folder is read by then. */
const settled = () => new Promise((resolve) => setTimeout(resolve, 40))
/** Stands among the keys where somebody reads a question before they answer. */
const READING = '{Shift}'

/**
 * Each string is typed in one go after a pause, so a step that depends on a folder being read or a
 * question being shown needs a string of its own.
 */
async function choose(chooser: DrawnChooser, ...keys: string[]): Promise<readonly string[]> {
  const chosen = FileChooser.show(chooser, simulateFiles())
  for (const some of keys) {
    if (some === READING) now += 600
    await settled()
    await userEvent.keyboard(some)
  }
  return (await chosen).paths
}

describe('the file chooser', () => {
  // A row holds the title, the dialog, the batches of keys and the expected paths. An empty list
  // of paths stands for a cancelled dialog.
  test.each([
    ['opens a file by its name', box('file'), ['b{Enter}'], ['/notes/b.md']],
    [
      'opens a file whose name has accents',
      box('file'),
      ['garden{Enter}', 'Pore{Enter}'],
      ['/notes/garden/Pórek.md'],
    ],
    [
      'opens a folder and a file in it',
      box('file'),
      ['old{Enter}', '{ArrowDown}{Enter}'],
      ['/notes/old/1.md'],
    ],
    [
      'goes to the parent folder',
      box('folder'),
      ['{Backspace}', '{ArrowDown}{Tab}{Tab}{Tab}{Enter}'],
      ['/notes'],
    ],
    [
      'opens several files',
      box('files'),
      ['a{Shift>}{ArrowDown}{/Shift}{Enter}'],
      ['/notes/a.md', '/notes/b.md'],
    ],
    ['shows hidden files when asked', box('file'), ['{Control>}h{/Control}.{Enter}'], ['/notes/.secret.md']],
    ['takes a typed path', box('file'), ['{Control>}l{/Control}/notes/c.txt{Enter}'], ['/notes/c.txt']],
    [
      'takes a typed folder at the second Enter',
      box('folder'),
      ['{Control>}l{/Control}/notes/old{Enter}', '{Enter}'],
      ['/notes/old'],
    ],
    ['takes the opened folder at the next Enter', box('folder'), ['old{Enter}', '{Enter}'], ['/notes/old']],
    [
      'saves into the opened folder at the next Enter',
      box('save', 'x.md'),
      ['{Shift>}{Tab}{Tab}{Tab}{Tab}{/Shift}', 'old{Enter}', '{Enter}'],
      ['/notes/old/x.md'],
    ],
    ['is cancelled by Escape', box('file'), ['{Escape}'], []],
    ['gives a new path as it was typed', box('save'), ['/notes/x .md {Enter}'], ['/notes/x .md ']],
    [
      'takes a name with its ending in place of the offered one',
      box('save', 'z.md'),
      ['/notes/new.md{Enter}'],
      ['/notes/new.md'],
    ],
    [
      'keeps the offered ending behind a name without one',
      box('save', 'z.md'),
      ['/notes/new{Enter}'],
      ['/notes/new.md'],
    ],
    [
      'gives a bare name the offered ending',
      box('save', 'z.md'),
      ['{Control>}a{/Control}Dr. No 1.2{Enter}'],
      ['/notes/Dr. No 1.2.md'],
    ],
    [
      'keeps another ending',
      box('save', 'z.md'),
      ['{Control>}a{/Control}new.tex{Enter}'],
      ['/notes/new.tex'],
    ],
    [
      'asks before it gives an existing file',
      box('save', 'a.md'),
      ['{Enter}', READING, '{ArrowRight}{Enter}'],
      ['/notes/a.md'],
    ],
    [
      'asks about the name with its extension',
      { ...box('save'), extension: '.md' },
      ['a{Enter}', READING, '{ArrowRight}{Enter}'],
      ['/notes/a.md'],
    ],
    [
      'offers another name after a refusal',
      box('save', 'a.md'),
      ['{Enter}', '{Escape}', 'z{Enter}'],
      ['/notes/z.md'],
    ],
    [
      'keeps a name that no field can hold',
      box('save', 'new\nname.md'),
      ['{Enter}'],
      ['/notes/new\nname.md'],
    ],
  ])('%s', async (_, chooser, keys, paths) => {
    expect(await choose(chooser, ...keys)).toEqual(paths)
  })

  // Opening the start folder fails, which leaves the chooser without a folder. The path bar must
  // still lead to /notes, where a file can then be chosen as usual.
  test('stays usable when its folder has gone', async () => {
    const gone = { ...box('file'), start: { folder: '/gone', name: '' } }
    expect(await choose(gone, '{Control>}l{/Control}/notes{Enter}', 'a{Enter}')).toEqual(['/notes/a.md'])
  })

  test('stays usable when a disk does not respond', async () => {
    const files = simulateFiles()
    // Only the first question fails. The first Enter therefore leaves the dialog open, and the
    // second asks again and saves. The call counts in the loop prove that no question is asked
    // before its Enter.
    const interpret = vi.fn(files.interpret).mockRejectedValueOnce(new Error('The disk does not answer.'))
    const chosen = FileChooser.show(box('save', 'new.md'), { ...files, interpret })
    for (const answered of [0, 1]) {
      await settled()
      expect(interpret).toHaveBeenCalledTimes(answered)
      await userEvent.keyboard('{Enter}')
    }
    expect((await chosen).paths).toEqual(['/notes/new.md'])
  })

  test('takes what was typed last, though the disk has not answered yet', async () => {
    // Completing /notes/ offers /notes/old/, and any other text waits forever. Enter must neither
    // wait for that answer nor fall back on the earlier suggestion.
    const complete = (typed: string): Promise<string[]> =>
      typed === '/notes/' ? Promise.resolve(['/notes/old/']) : new Promise(() => {})
    const chosen = FileChooser.show(box('file'), { ...simulateFiles(), complete })
    for (const keys of ['{Control>}l{/Control}/notes/', '{ArrowDown}c.txt{Enter}']) {
      await settled()
      await userEvent.keyboard(keys)
    }
    expect((await chosen).paths).toEqual(['/notes/c.txt'])
  })

  test('shows names as text', async () => {
    const spy = vi.fn()
    Object.assign(window, { spy })
    const files = simulateFiles()
    // Were the name parsed as HTML, the broken image would call spy on the parent window, as the
    // dialog lives in a frame. The name ends in .md to pass the filter.
    const hostile = { name: '<img src=x onerror="parent.spy()">.md', isFolder: false }
    const chosen = FileChooser.show(box('file'), {
      ...files,
      open: async (path) => ({ ...(await files.open(path)), entries: [hostile] }),
    })
    await settled()
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect((await chosen).paths).toEqual([`/notes/${hostile.name}`])
    expect(spy).not.toHaveBeenCalled()
  })
})
