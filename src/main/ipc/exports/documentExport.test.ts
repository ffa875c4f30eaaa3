/*
 * Runs the exports of HTML and PDF against a real temporary folder, with a desktop and a page that
 * are plain objects. `run` plays one export through and returns the messages pushed to the page
 * together with the first save dialog asked for. The tests compare those messages in full and in
 * order, so an extra or a missing one fails them.
 */
import { linkSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Desktop, Page, SaveBox } from 'shell'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { sanitizeFilename } from './destination'
import { getPdfPageOptions, handleResponseForExport } from './documentExport'

// Messages come out as their keys, so the expectations hold in whatever language.
vi.mock('../../i18n', () => ({ t: (key: string) => key }))
vi.mock('../../utils/logger', () => ({ log: { error: () => {} } }))

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  writeFileSync(join(folder, 'note.md'), 'source')
  // A hard link is a second name for the same file, which comparing paths cannot reveal. It ends
  // in `.html` because the dialog below adds the extension to the chosen name `same`.
  linkSync(join(folder, 'note.md'), join(folder, 'same.html'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

interface Answers {
  readonly chosen?: string | null
  readonly printToPdf?: () => Promise<Uint8Array>
}

const HTML = { type: 'styledHtml', content: '<p>é' } as const
const PDF = { type: 'pdf', pageOptions: {} } as const

async function run(
  request: typeof HTML | typeof PDF,
  { chosen = 'out', printToPdf }: Answers = {},
  pathname = join(folder, 'note.md'),
) {
  const pushed: unknown[][] = []
  const boxes: SaveBox[] = []
  const desktop = {
    documents: join(folder, 'documents'),
    // Reads its folder through `this`, so the test fails if the code detaches the method from
    // `desktop` before calling it.
    folder(this: { documents: string }) {
      return this.documents
    },
    dialogs: {
      showSave: async (_: unknown, box: SaveBox) => {
        boxes.push(box)
        // Null passes through as a cancelled dialog; any other name gets the extension that the
        // export asked for, as `out` becomes `out.html`.
        return chosen && join(folder, chosen + box.extension)
      },
    },
  } as unknown as Desktop
  const page = {
    window: {},
    push: (...message: unknown[]) => void pushed.push(message),
    printToPdf: printToPdf ?? (async () => Buffer.from('%PDF')),
  } as unknown as Page
  await handleResponseForExport(desktop, page, { ...request, pathname, title: 'T' })
  return { pushed, box: boxes[0] }
}

const clearUp = ['lv::print-service-clearup']
const failure = (message: string) => [
  'lv::show-notification',
  { title: 'Export failure', type: 'error', message },
]

describe('an export', () => {
  test('has its extension and names the file that was written', async () => {
    const { pushed, box } = await run(HTML)
    expect(box?.defaultPath).toBe(join(folder, 'note.html'))
    expect(pushed).toEqual([
      ['lv::export-success', { type: 'styledHtml', filePath: join(folder, 'out.html') }],
    ])
    expect(readFileSync(join(folder, 'out.html'), 'utf8')).toBe('<p>é')
  })

  test('of an untitled document begins in the documents folder', async () => {
    const { box } = await run(HTML, {}, '')
    expect(box?.defaultPath).toBe(join(folder, 'documents', 'T.html'))
  })

  test.each([
    ['the document itself', { chosen: 'same' }, [failure('readingMode.exportSource')]],
    ['nothing', { chosen: null }, []],
  ])('onto %s writes nothing', async (_, answers, pushed) => {
    expect((await run(HTML, answers)).pushed).toEqual(pushed)
    expect(readFileSync(join(folder, 'note.md'), 'utf8')).toBe('source')
  })
})

// In each case the clear-up comes first, as it is pushed before the file is written and before a
// failure is reported. The refused path lies beneath `note.md`, which is a file and no folder, so
// nothing can be written there; the wording of that failure is left open.
test.each<[string, Answers, unknown[][]]>([
  [
    'written',
    {},
    [clearUp, ['lv::export-success', { type: 'pdf', filePath: expect.stringMatching(/out\.pdf$/) }]],
  ],
  ['cancelled', { chosen: null }, [clearUp]],
  ['refused', { chosen: 'note.md/x' }, [clearUp, expect.anything()]],
  ['not printed', { printToPdf: () => Promise.reject(new Error('no <b>')) }, [clearUp, failure('no <b>')]],
])('a PDF that is %s clears the print view once', async (_, answers, pushed) => {
  expect((await run(PDF, answers)).pushed).toEqual(pushed)
})

test('names and papers', () => {
  // Forbidden characters turn into hyphens one by one, and a name that is blank after trimming
  // falls back to `Untitled`.
  expect(['a/b: c?', ' ', ''].map(sanitizeFilename)).toEqual(['a-b- c-', 'Untitled', 'Untitled'])
  expect(
    getPdfPageOptions({ pageSize: 'custom', pageSizeWidth: 210, pageSizeHeight: 297, isLandscape: true }),
  ).toEqual({
    printBackground: true,
    landscape: true,
    paper: { width: 210, height: 297 },
  })
  expect(getPdfPageOptions({ pageSize: 'Legal' })).toMatchObject({ paper: 'Legal', landscape: false })
  // Without both measures a custom size is dropped, which leaves the paper to the printing side.
  expect(getPdfPageOptions({ pageSize: 'custom' })).not.toHaveProperty('paper')
})
