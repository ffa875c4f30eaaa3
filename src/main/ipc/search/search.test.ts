/*
 * Runs real searches over a temporary folder that is made once and shared, so a test that adds a
 * note to it has to take it away again: others count the files found. `search` waits for the end
 * of a search, and `find` shortens its matches to strings. The test with links builds its own
 * folder, and the last group also puts shell scripts in the place of the search program.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import type { FileMatches, SearchOptions, SearchRequest } from '#common/filesystem/search'
import { type FolderTraps, FolderWatch } from '../../diskProgram/folderWatch'
import { inclusionTest } from './inclusions'
import { Search, type SearchEnd } from './search'

let root: string
beforeAll(() => {
  root = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  mkdirSync(join(root, 'notes', 'drafts'), { recursive: true })
  mkdirSync(join(root, '.hidden'))
  const files = {
    'accents.md': 'é😀 word and word\nnext line\n',
    'notes/drafts/a.md': 'a -- b\nC:\\x/y\n',
    'notes/hyphen.txt': 'no word here? words!\n',
    '.hidden/a.md': 'hidden\n',
    '.hidden.md': 'hidden\n',
    'ignored.md': 'ignored\n',
    '.ignore': 'ignored.md\n',
    'code.js': 'word\n',
    'odd "name"\n$(x).md': 'odd\n',
    'cities.md': 'İzmir, Iğdır\n15\\. May\\*\n',
    'long.md': 'needle '.repeat(50_000),
  }
  for (const [name, text] of Object.entries(files)) writeFileSync(join(root, name), text)
  // The byte E9 alone is not valid UTF-8. It still has to count as one column, which puts `word`
  // at 5 to 9 in the text search below.
  writeFileSync(join(root, 'latin.md'), Buffer.from('caf\xe9 word\n', 'latin1'))
})
afterAll(() => rmSync(root, { recursive: true, force: true }))
afterEach(() => {
  // Otherwise the script that `pretend` names here would answer the searches of later tests.
  delete process.env.QUIRELLE_RIPGREP_PATH
})

const MARKDOWN = { inclusions: ['*.md', '*.txt'] }

async function search(
  request: Partial<SearchRequest>,
  whenFound?: (running: Search) => void,
  traps: FolderTraps | null = { links: [], hasOrdinaryIgnoreFiles: true },
) {
  const results: (string | FileMatches)[] = []
  const end = await new Promise<SearchEnd>((resolve) => {
    // `request` replaces whole fields: a test that gives its own `options` loses the inclusions of
    // `MARKDOWN` unless it spreads them in.
    const whole = {
      searchId: '1',
      mode: 'text',
      directories: [root],
      pattern: '',
      options: MARKDOWN,
      ...request,
    } as const
    const running = new Search(
      whole,
      {
        onResult(result) {
          results.push(result)
          whenFound?.(running)
        },
        onEnd: resolve,
      },
      () => traps,
    )
    running.start()
  })
  return { results, end }
}

/** The matches by the names of their files, as "text@row:column-row:column". */
async function find(pattern: string, options: SearchOptions = {}) {
  const { results, end } = await search({ pattern, options: { ...MARKDOWN, ...options } })
  expect(end).toEqual({ outcome: 'done' })
  // A range is a pair of pairs, so [[0, 4], [0, 8]] joins to `0,4-0,8`. Files with the same base
  // name would share one key.
  const found = results.flatMap((file) =>
    typeof file === 'string'
      ? []
      : [
          [
            basename(file.filePath),
            file.matches.map(({ matchText, range }) => `${matchText}@${range.join('-')}`),
          ] as const,
        ],
  )
  return Object.fromEntries(found)
}

describe('a text search', () => {
  // Columns count UTF-16 units from 0, and the end is exclusive: in `é😀 word` the letter takes one
  // unit, the emoji two and the space one, so `word` is at 4 to 8. A pattern of dashes must not
  // pass for an option of the program. Plain text is found despite differences of writing: a
  // separate accent finds the composed letter, and `15. may*` finds the escaped `15\. May\*`.
  test.each<[string, SearchOptions, Record<string, string[]>]>([
    [
      'word',
      { isWholeWord: true },
      {
        'accents.md': ['word@0,4-0,8', 'word@0,13-0,17'],
        'hyphen.txt': ['word@0,3-0,7'],
        'latin.md': ['word@0,5-0,9'],
      },
    ],
    ['WORD', { isCaseSensitive: true }, {}],
    ['hidden', {}, {}],
    ['hidden', { includeHidden: true }, { 'a.md': ['hidden@0,0-0,6'], '.hidden.md': ['hidden@0,0-0,6'] }],
    ['ignored', {}, {}],
    ['ignored', { noIgnore: true }, { 'ignored.md': ['ignored@0,0-0,7'] }],
    ['--', { isRegexp: true }, { 'a.md': ['--@0,2-0,4'] }],
    ['--', {}, { 'a.md': ['--@0,2-0,4'] }],
    ['\\\\x\\/y', { isRegexp: true }, { 'a.md': ['\\x/y@1,2-1,6'] }],
    ['word$\\nnext', { isRegexp: true }, { 'accents.md': ['word\nnext@0,13-1,4'] }],
    ['E\u0301', {}, { 'accents.md': ['é@0,0-0,1'] }],
    ['odd', {}, { 'odd "name"\n$(x).md': ['odd@0,0-0,3'] }],
    ['15. may*', {}, { 'cities.md': ['15\\. May\\*@1,0-1,10'] }],
    ['izmir, ığdır', {}, { 'cities.md': ['İzmir, Iğdır@0,0-0,12'] }],
    ['a', { exclusions: ['drafts', '*.md'] }, {}],
  ])('for %j with %j', async (pattern, options, expected) => {
    expect(await find(pattern, options)).toEqual(expected)
  })

  test('gives the lines of a match, without context', async () => {
    const { results } = await search({ pattern: 'd\\nn', options: { isRegexp: true } })
    expect(results).toMatchObject([
      {
        matches: [
          { lineText: 'é😀 word and word\nnext line', leadingContextLines: [], trailingContextLines: [] },
        ],
      },
    ])
  })

  test('reports as many matches as are wanted, each with what is near it, and counts all', async () => {
    const options = { ...MARKDOWN, mostMatches: 100, file: join(root, 'long.md') }
    const { results } = await search({ pattern: 'needle', options })
    expect(results).toMatchObject([{ matchCount: 50_000, matches: { length: 100 } }])
    // Counted from 0, match 99 starts at 99 × 7 = 693. The excerpt runs from 300 characters before
    // that start to 300 after it, while `range` still counts from the beginning of the whole line.
    expect(results).toHaveProperty('0.matches.99', {
      matchText: 'needle',
      lineText: 'needle '.repeat(150).slice(393, 993),
      lineTextStart: 393,
      range: [
        [0, 693],
        [0, 699],
      ],
      leadingContextLines: [],
      trailingContextLines: [],
    })
  })
})

// Case and the way an accent is composed make no difference, and parentheses stand for themselves.
// A bare folder name takes in what lies below it, and a glob may begin with the name of the
// searched folder, here `library`. `*a*a.md` needs two letters a, so `a.md` does not fit.
test.each([
  ['*.md', ['a.md', 'notes/B.MD', 'My notes (1).md', 'Ku\u0308che.md', 'izmir.md']],
  ['*kü*.md', ['Ku\u0308che.md']],
  ['*notes (1)*.md', ['My notes (1).md']],
  ['*İz*.md', ['izmir.md']],
  ['*es/b*.md', ['notes/B.MD']],
  ['notes', ['notes/B.MD', 'notes/deep/c.txt']],
  ['notes/**/*.txt', ['notes/deep/c.txt']],
  ['library/', ['a.md', 'notes/B.MD', 'notes/deep/c.txt', 'My notes (1).md', 'Ku\u0308che.md', 'izmir.md']],
  ['library/notes/*.md', ['notes/B.MD']],
  ['*a*a.md', []],
])('the inclusion %j', (glob, expected) => {
  const isIncluded = inclusionTest(join('/', 'library'), [glob])
  const files = ['a.md', 'notes/B.MD', 'notes/deep/c.txt', 'My notes (1).md', 'Ku\u0308che.md', 'izmir.md']
  expect(files.filter((file) => isIncluded(join('/', 'library', file)))).toEqual(expected)
})

// Whoever reads a pipe waits until someone writes, so a search that opened this one as an ignore
// file would hang. The pipes lie in the folder, in a part that the watch ignores, and above the
// folder.
test
  .skipIf(process.platform === 'win32')
  .each(['f3/.gitignore', 'node_modules/a/.ignore', '../.rgignore', '../.git/info/exclude'])(
  'links to one another and a pipe at %s do not hold up a search',
  async (pipe) => {
    const outside = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
    onTestFinished(() => rmSync(outside, { recursive: true }))
    const folder = join(outside, 'notes')
    // Twelve folders with a link to each of the twelve: following them without noticing the
    // circles would multiply the paths by twelve at each step. Square brackets have a meaning of
    // their own in globs.
    for (let at = 0; at < 12; at += 1) {
      mkdirSync(join(folder, `f${at}`), { recursive: true })
      for (let other = 0; other < 12; other += 1)
        symlinkSync(join('..', `f${other}`), join(folder, `f${at}`, `to [${other}]`))
    }
    symlinkSync('/proc/self', join(folder, 'status'))
    writeFileSync(join(folder, 'f0', 'a.md'), 'word\n')
    mkdirSync(dirname(join(folder, pipe)), { recursive: true })
    execFileSync('mkfifo', [join(folder, pipe)])
    // The links and the pipe have to exist by now, for the search gets its traps from this watch
    // once it is ready.
    const watch = await new Promise<FolderWatch>((resolve) => {
      const watching: FolderWatch = new FolderWatch(folder, {
        polling: false,
        ignores: (path) => basename(path) === 'node_modules',
        onEvents() {},
        onLostName() {},
        onReady: () => resolve(watching),
        onRootRemoved() {},
        onError() {},
      })
    })
    const { traps } = watch
    watch.close()
    const request = { directories: [folder], pattern: 'word', options: { followSymlinks: true } }
    const { results, end } = await search(request, undefined, traps)
    // The note can be reached through many links, but is reported once, by its path without links.
    expect(results).toMatchObject([{ filePath: join(folder, 'f0', 'a.md') }])
    expect(end).toEqual({ outcome: 'done' })
  },
)

test('a file search lists paths, whatever characters they have', async () => {
  const { results, end } = await search({ mode: 'files' })
  expect(end).toEqual({ outcome: 'done' })
  expect(results).toContain(join(root, 'odd "name"\n$(x).md'))
  // `code.js` is not among the inclusions, and the hidden and ignored files are left out, which
  // leaves seven.
  expect(results).toHaveLength(7)
})

describe('a search that does not reach its end', () => {
  test('no folders', async () => {
    expect((await search({ directories: [] })).end).toEqual({ outcome: 'done' })
  })

  // One bad folder does not stop the others: its error is kept until every folder is finished.
  test('a missing folder beside a good one', async () => {
    const missing = join(root, 'missing')
    const { results, end } = await search({ directories: [missing, root], pattern: 'odd' })
    expect(results).toHaveLength(1)
    expect(end).toEqual({ outcome: 'error', error: expect.stringContaining(missing) })
  })

  test('a file in the place of a folder', async () => {
    const file = join(root, 'code.js')
    const { results, end } = await search({ directories: [file, root], pattern: 'odd' })
    expect(results).toHaveLength(1)
    expect(end).toEqual({ outcome: 'error', error: expect.stringContaining(file) })
  })

  test('a pattern that is none', async () => {
    const { end } = await search({ pattern: '(', options: { isRegexp: true } })
    expect(end).toEqual({ outcome: 'error', error: expect.stringContaining('unclosed group') })
  })

  // `missingPart` drops complaints about circles of links and about targets that do not exist, so
  // the outcome stays `done`, even where nothing was found.
  test.skipIf(process.platform === 'win32').each([
    ['missing', 'word', 3],
    ['missing', 'unicorn', 0],
    ['.', 'unicorn', 0],
  ])('a link to "%s" beside a search for "%s" hides nothing', async (target, pattern, count) => {
    const link = join(root, 'link.md')
    symlinkSync(target, link)
    onTestFinished(() => rmSync(link))
    const { results, end } = await search({ pattern, options: { ...MARKDOWN, followSymlinks: true } })
    expect(results).toHaveLength(count)
    expect(end).toEqual({ outcome: 'done' })
  })

  /** A search program that reports one file and then goes on as `ending` says. */
  function pretend(ending: string) {
    const program = join(root, 'program')
    const output =
      '{"type":"begin","data":{"path":{"text":"a.md"}}}\n{"type":"end","data":{"stats":{"matches":1}}}'
    writeFileSync(program, `#!/bin/sh\necho '${output}'\n${ending}\n`)
    chmodSync(program, 0o755)
    process.env.QUIRELLE_RIPGREP_PATH = program
  }

  // The result printed before the end is kept in all three cases. Exit code 2 after some output
  // means a partial search, 101 is named in the error, and a killed process has a signal in place
  // of a code.
  test.skipIf(process.platform === 'win32').each([
    [
      'a folder that cannot be read',
      'echo "rg: b: Permission denied (os error 13)" >&2; exit 2',
      { outcome: 'error', error: 'Some folders could not be searched.' },
    ],
    ['a program that crashes', 'exit 101', { outcome: 'error', error: 'Ripgrep exited with code 101' }],
    ['a program that is killed', 'kill -9 $$', { outcome: 'error', error: 'Ripgrep was ended by SIGKILL' }],
  ])('%s', async (_, ending, expected) => {
    pretend(ending)
    const { results, end } = await search({ pattern: 'x' })
    expect(results).toHaveLength(1)
    expect(end).toEqual(expected)
  })

  test.skipIf(process.platform === 'win32')('a cancelled search', async () => {
    // `exec` puts `sleep` in the place of the shell, so the kill reaches it and nothing is left
    // running.
    pretend('exec sleep 60')
    expect((await search({ pattern: 'x' }, (running) => running.cancel())).end).toEqual({
      outcome: 'cancelled',
    })
  })
})
