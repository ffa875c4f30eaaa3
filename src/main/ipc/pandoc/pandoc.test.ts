import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Desktop, Page } from 'shell'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { PandocExportRequest } from '../../../common/exports'
import { mainEvents } from '../../events'
import {
  getPandocLanguage,
  handlePandocExport,
  shouldMirrorMedia,
  summarizePandocWarnings,
} from '../exports/pandocExport'
import { getReaderExtensions, listLinkedMedia, pandoc, resolvePandocCommand, toFile } from '.'
import { openPandocFile } from './import'
import { getPandocReader, type ReaderExtensions } from './reader'

vi.mock('../../i18n', () => ({
  getCurrentLanguage: () => 'en',
  t: (key: string, values: object = {}) => [key, ...Object.values(values)].join(' '),
}))
vi.mock('../../utils/logger', () => ({ log: { error: () => {}, warn: () => {} } }))

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

describe('the reader', () => {
  const known: ReaderExtensions = {
    gfm: new Map([
      ['alerts', true],
      ['footnotes', true],
      ['tex_math_gfm', true],
      ['strikeout', true],
    ]),
    markdown: new Map([
      ['smart', true],
      ['fenced_divs', true],
      ['strikeout', true],
      ['footnotes', true],
      ['startnum', false],
      ['tex_math_single_backslash', false],
    ]),
  }
  test.each([
    [{}, null, 'gfm'],
    [{ texMathGfm: true }, null, 'gfm'],
    [{ fancyLists: true }, null, 'markdown'],
    [
      { texMathSingleBackslash: true, texMathDollars: false },
      null,
      'markdown-tex_math_dollars+tex_math_single_backslash',
    ],
    [
      { superSubScript: true, footnotes: false },
      known,
      'gfm-alerts+superscript+subscript-footnotes-tex_math_gfm',
    ],
    [
      { texMathSingleBackslash: true },
      known,
      'markdown-smart-fenced_divs+startnum+tex_math_single_backslash',
    ],
  ])('for %j', (switches, extensions, expected) => {
    expect(getPandocReader(switches, extensions)).toBe(expected)
  })
})

test('small rules of exports', () => {
  expect(['zh-TW', 'zh_hk', 'zh-CN', 'de-AT'].map(getPandocLanguage)).toEqual([
    'zh-Hant',
    'zh-Hant',
    'zh-Hans',
    'de-AT',
  ])
  expect(summarizePandocWarnings('1\n 2\n\n3\n<4>\n5\n6\n7\n')).toBe(
    '1\n2\n3\n<4>\n5\ndialog.exportWarningMore 2',
  )
  expect(shouldMirrorMedia(['a.png'], '/notes', '/out')).toBe(true)
  expect(shouldMirrorMedia(['a.png'], '/notes', '/notes/')).toBe(false)
  expect(shouldMirrorMedia(['a.png', '//example.org/b.png'], '/notes', '/out')).toBe(false)
  expect(shouldMirrorMedia(['a.png'], undefined, '/out')).toBe(false)
})

describe('the installed pandoc', () => {
  test('is found and tells what it reads', async () => {
    expect((await resolvePandocCommand()).command).toMatch(/pandoc/)
    expect((await getReaderExtensions())?.gfm.get('footnotes')).toBe(true)
  })

  test('converts both ways and lists images', async () => {
    const html = join(folder, "it's $(a) page.html")
    await toFile('html', html, '# Über\n', { metadata: { title: 'T', empty: '' } })
    expect(await pandoc(html, 'markdown')).toContain('Über')
    expect(await listLinkedMedia('![a](b.png "t") *![c](<d e.png>)*', 'gfm')).toEqual(['b.png', 'd e.png'])
    expect(await listLinkedMedia('x', 'no-such-reader')).toEqual([])
  })

  test('opens an imported file, or says what is wrong with it', async () => {
    const window = { id: 3, page: { push: vi.fn() } } as unknown as Page['window']
    const opened: unknown[] = []
    const stop = mainEvents.on('app-open-markdown-by-id', (...values) => opened.push(values))
    writeFileSync(join(folder, 'a.html'), '<h1>A</h1>')
    writeFileSync(join(folder, 'a.docx'), 'no document')
    await openPandocFile(window, join(folder, 'a.html'))
    await openPandocFile(window, join(folder, 'a.docx'))
    stop()
    expect(opened).toEqual([[3, expect.stringContaining('A\n')]])
    expect(window.page.push).toHaveBeenCalledTimes(1)
    const notice = { title: 'dialog.importWarning', type: 'error', message: expect.stringContaining('docx') }
    expect(window.page.push).toHaveBeenCalledWith('lv::show-notification', notice)
  })
})

describe('an export with pandoc', () => {
  async function exportAs(target: string, chosen: string, convert = handlePandocExport) {
    const source = join(folder, 'notes')
    mkdirSync(source)
    writeFileSync(join(source, 'a.png'), 'image')
    const pushed: unknown[][] = []
    const dialogs = { showSave: async () => join(folder, chosen) }
    const page = { window: {}, push: (...message: unknown[]) => void pushed.push(message) } as unknown as Page
    const request = { target, markdown: '![a](a.png)', title: 'T', pathname: join(source, 'n.md') }
    await convert({ dialogs } as unknown as Desktop, page, request as PandocExportRequest)
    return pushed
  }

  test('takes linked images along', async () => {
    mkdirSync(join(folder, 'out'))
    const filePath = join(folder, 'out', 'n.tex')
    expect(await exportAs('latex', 'out/n.tex')).toEqual([
      ['lv::export-success', { type: 'latex', filePath, linksMedia: true }],
    ])
    expect(readdirSync(join(folder, 'out')).sort()).toEqual(['a.png', 'n.tex'])
  })

  test.skipIf(process.platform === 'win32')('that fails says why and leaves the old file', async () => {
    const program = join(folder, 'pandoc')
    writeFileSync(
      program,
      '#!/bin/sh\nfor last; do :; done\ncase $last in /*) echo half > "$last";; esac\necho "<b> is bad" >&2\nexit 3\n',
      { mode: 0o755 },
    )
    writeFileSync(join(folder, 'old.docx'), 'old')
    vi.stubEnv('QUIRELLE_PANDOC', program)
    vi.resetModules()
    const { handlePandocExport: convert } = await import('../exports/pandocExport')
    const notice = { title: 'editor.export.failed Word (.docx)', type: 'error', message: '<b> is bad' }
    expect(await exportAs('docx', 'old.docx', convert)).toEqual([['lv::show-notification', notice]])
    vi.unstubAllEnvs()
    expect(readFileSync(join(folder, 'old.docx'), 'utf8')).toBe('old')
    expect(readdirSync(folder).sort()).toEqual(['notes', 'old.docx', 'pandoc'])
  })
})
