import { once } from 'node:events'
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Desktop, Page } from 'shell'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { PandocExportRequest } from '#common/exports'
import { mainEvents } from '../../events'
import { getPandocLanguage, handlePandocExport } from '../exports/pandocExport'
import { getReaderExtensions, pandoc, resolvePandocCommand, toFile } from '.'
import { openPandocFile } from './import'
import { getPandocReader, type ReaderExtensions } from './reader'
import { summarizePandocWarnings } from './warnings'

vi.mock('../../i18n', () => ({
  getCurrentLanguage: () => 'en',
  t: (key: string, values: object = {}) => [key, ...Object.values(values)].join(' '),
}))
vi.mock('../../utils/logger', () => ({ log: { error: () => {}, warn: () => {} } }))

const LOGO = join(import.meta.dirname, '..', '..', '..', '..', 'static', 'logo-96px.png')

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
})

describe('the installed pandoc', () => {
  test('is found and lists the formats that it reads', async () => {
    expect((await resolvePandocCommand()).command).toMatch(/pandoc/)
    expect((await getReaderExtensions())?.gfm.get('footnotes')).toBe(true)
  })

  test('converts both ways', async () => {
    const html = join(folder, "it's $(a) page.html")
    await toFile('html', html, '# Über\n', { metadata: { title: 'T', empty: '' } })
    expect((await pandoc(html, 'markdown')).output).toContain('Über')
  })

  test.each(['docx', 'odt'])('brings formulas, tables and pictures back from .%s', async (format) => {
    const line = 'A long line. '.repeat(10).trim()
    const reader = getPandocReader({}, await getReaderExtensions())
    const table = '| head | b |\n|---|---|\n| `c\\|d` | 1 |\n'
    const path = join(folder, `a.${format}`)
    await toFile(format, path, `${line} $x^2$ ![](<${LOGO}>)\n\n${table}`, { reader })
    let markdown = ''
    const stop = mainEvents.on('app-open-markdown-by-id', (_, text) => {
      markdown = text
    })
    await openPandocFile({ id: 3 } as Page['window'], path, join(folder, 'images'))
    stop()
    expect(markdown).toContain(`${line} $`)
    expect(markdown).toContain('$x^{2}$')
    expect(markdown).toMatch(/^\| head +\| b +\|\n(?:\|-+\|-+\|\n)?\| `c\\\|d` +\| 1 +\|$/m)
    const [picture = ''] = /(?<=["(])[^"(]+\.png/.exec(markdown) ?? []
    expect(readFileSync(picture)).toEqual(readFileSync(LOGO))
  })

  test.each([
    ['a.rest', 'Text\n\n.. include:: SECRET'],
    ['a.org', 'Text\n\n#+INCLUDE: "SECRET"'],
    ['a.tex', 'Text \\input{SECRET}'],
    ['a.html', 'Text<iframe src="SECRET"></iframe>'],
  ])('imports nothing but the chosen file: %s', async (name, content) => {
    writeFileSync(join(folder, 'secret.txt'), 'password')
    writeFileSync(join(folder, name), content.replace('SECRET', join(folder, 'secret.txt')))
    const push = vi.fn()
    const opened: string[] = []
    const stop = mainEvents.on('app-open-markdown-by-id', (_, text) => void opened.push(text))
    await openPandocFile({ id: 3, page: { push } } as unknown as Page['window'], join(folder, name), folder)
    stop()
    expect(opened).toEqual([expect.stringMatching(/^Text\s*$/)])
    const notice = {
      title: 'dialog.importWarning',
      type: 'warning',
      message: expect.stringContaining('secret.txt'),
    }
    expect(push).toHaveBeenCalledWith('lv::show-notification', notice)
  })

  test('opens an imported file, or says what is wrong with it', async () => {
    const window = { id: 3, page: { push: vi.fn() } } as unknown as Page['window']
    const opened: unknown[] = []
    const stop = mainEvents.on('app-open-markdown-by-id', (...values) => opened.push(values))
    writeFileSync(join(folder, 'a.html'), '<a href="b c.html">A</a>')
    writeFileSync(join(folder, 'a.docx'), 'no document')
    await openPandocFile(window, join(folder, 'a.html'), folder)
    await openPandocFile(window, join(folder, 'a.docx'), folder)
    stop()
    expect(opened).toEqual([[3, '[A](b%20c.html)\n']])
    expect(window.page.push).toHaveBeenCalledTimes(1)
    const notice = { title: 'dialog.importWarning', type: 'error', message: expect.stringContaining('docx') }
    expect(window.page.push).toHaveBeenCalledWith('lv::show-notification', notice)
  })
})

describe('an export with pandoc', () => {
  const WORKING = [true, false].map((isWorking) => ['lv::export-working', isWorking])

  async function exportAs(target: string, chosen: string, convert = handlePandocExport, more = {}) {
    const source = join(folder, 'notes')
    mkdirSync(source, { recursive: true })
    writeFileSync(join(source, 'a.png'), readFileSync(LOGO))
    const pushed: unknown[][] = []
    const page = { window: {}, push: (...message: unknown[]) => void pushed.push(message) } as unknown as Page
    const request = { target, markdown: '![a](a.png)', title: 'T', pathname: join(source, 'n.md'), ...more }
    const fetchFromWeb: Desktop['fetch'] = (address, options) =>
      address.startsWith('http') ? fetch(address, options) : Promise.reject(new Error('Unsupported scheme'))
    const desktop = {
      fetch: fetchFromWeb,
      folder: () => folder,
      dialogs: { showSave: async () => join(folder, chosen) },
    }
    await convert(desktop as unknown as Desktop, page, request as PandocExportRequest)
    return pushed
  }

  /** An archive lists the checksum of each file in it. */
  const isExported = (bytes: Buffer) =>
    readdirSync(join(folder, 'out'))
      .map((name) => readFileSync(join(folder, 'out', name)))
      .some((file) => file.equals(bytes) || file.includes(gzipSync(bytes).subarray(-8, -4)))

  test.each([
    ['an untitled document', ''],
    ['a document whose folder is gone', '/gone/n.md'],
  ])('takes %s, and names a picture that a format cannot hold', async (_, pathname) => {
    writeFileSync(join(folder, 'moving.gif'), 'GIF89a')
    const markdown = `Text ![](${join(folder, 'moving.gif')})`
    const pushed = await exportAs('rtf', 'n.rtf', handlePandocExport, { pathname, markdown })
    expect(pushed).toContainEqual(['lv::export-success', expect.anything()])
    const message = expect.stringContaining(join(folder, 'moving.gif'))
    expect(pushed).toContainEqual(['lv::show-notification', expect.objectContaining({ message })])
  })

  test('puts the pictures of diagrams in the place of their source', async () => {
    const markdown = '> ```mermaid\n> graph\tLR\n> ```\n\n```mermaid\nmistake\n```'
    const diagrams = [{ type: 'mermaid', code: 'graph\tLR', png: readFileSync(LOGO), width: 48 }]
    await exportAs('docx', 'n.docx', handlePandocExport, { markdown, diagrams })
    const { output: html } = await pandoc(join(folder, 'n.docx'), 'html')
    expect(html).toMatch(/<img [^>]*width:0\.5in[\s\S]*mistake/)
    expect(html).not.toMatch(/graph\s+LR/)
  })

  test.skipIf(process.platform === 'win32').each([
    ['docx', '![x](SECRET)'],
    ['odt', '![x](../link.png)'],
    ['docx', '![x](file://SECRET?a.png)'],
    ['odt', '![x](../secret.txt%00.png)'],
    ['epub', '![x](../%73ecret.txt#a.png)'],
    ['epub', '<img src=" lead.png">'],
    ['epub', '<video poster=SECRET></video> <img alt="src=\'" src="SECRET" title="\'">'],
    ['epub', '<img src="../&#115;ecret.txt">'],
    ['epub', '---\ncover-image: SECRET\ncss: SECRET\nstylesheet: SECRET\n---'],
    ['latex', '![x](SECRET)'],
  ])('to %s takes nothing but images from %j', async (target, source) => {
    const secret = join(folder, 'secret.txt')
    writeFileSync(secret, 'password')
    mkdirSync(join(folder, 'notes'))
    for (const link of ['link.png', 'notes/ lead.png']) symlinkSync(secret, join(folder, link))
    mkdirSync(join(folder, 'out'))
    const markdown = `${source.replaceAll('SECRET', secret)}\n\n![a](a.png)`
    await exportAs(target, `out/n.${target}`, handlePandocExport, { markdown })
    expect([readFileSync(LOGO), readFileSync(secret)].map(isExported)).toEqual([true, false])
  })

  test.for([
    ['docx', '![x](WEB/secret.png) ![a](WEB/once.png)'],
    ['epub', '<img src="WEB/secret.png"> <img src="WEB/once.png?a&amp;b">'],
    ['odt', '![x](data:image/png;base64,SECRET) ![a](data:image/png;base64,LOGO)'],
  ])('to %s loads nothing but images from %j, and names the rest', async ([target = '', source = '']) => {
    const secret = Buffer.from('<!DOCTYPE html><svg></svg> password')
    const answers = [readFileSync(LOGO)]
    const server = createServer(({ url }, response) => {
      response.setHeader('content-type', 'image/png').end((url?.includes('once') && answers.pop()) || secret)
    }).listen(0, '127.0.0.1')
    await once(server, 'listening')
    mkdirSync(join(folder, 'out'))
    const markdown = source
      .replaceAll('WEB', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
      .replace('SECRET', secret.toString('base64'))
      .replace('LOGO', readFileSync(LOGO, 'base64'))
    const pushed = await exportAs(target, `out/n.${target}`, handlePandocExport, { markdown })
    server.close()
    expect([readFileSync(LOGO), secret].map(isExported)).toEqual([true, false])
    const message = expect.stringMatching(/^dialog.exportNoImage (http|data):\S+$/)
    expect(pushed).toContainEqual(['lv::show-notification', expect.objectContaining({ message })])
  })

  test.each(['file:///', '%2f'])('asks no other machine for the file %s…', async (start) => {
    const pushed = await exportAs('docx', 'n.docx', handlePandocExport, { markdown: `![](${start}${LOGO})` })
    const message = expect.stringContaining(`dialog.exportNotLoaded ${start}`)
    expect(pushed).toContainEqual(['lv::show-notification', expect.objectContaining({ message })])
  })

  test.skipIf(process.platform === 'win32')('to a text takes linked images along', async () => {
    const [source, out] = [join(folder, 'notes'), join(folder, 'out')]
    const gif = Buffer.from('GIF89a\ntouch planted')
    for (const name of ['more', 'my pictures']) mkdirSync(join(source, name), { recursive: true })
    mkdirSync(out)
    symlinkSync(source, join(out, 'more'))
    writeFileSync(join(out, 'a.png'), 'another picture')
    for (const name of ['.profile', 'more/b 1.gif', 'my pictures/d.gif'])
      writeFileSync(join(source, name), gif)

    const markdown =
      '![](a.png) ![](.profile) ![](<more/b 1.gif>) ![](my%20pictures/d.gif) ![](https://example.org/c.png)'
    expect(await exportAs('rst', 'out/n.rst', handlePandocExport, { markdown })).toEqual([
      ...WORKING,
      ['lv::export-success', { type: 'rst', filePath: join(out, 'n.rst'), linksMedia: true }],
    ])
    const text = readFileSync(join(out, 'n.rst'), 'utf8')
    expect(Array.from(text.matchAll(/image:: (.*)/g), ([, address]) => address)).toEqual([
      'a-1.png',
      'profile.gif',
      'b-1.gif',
      'd.gif',
      'https://example.org/c.png',
    ])
    expect(readdirSync(out).sort()).toEqual([
      'a-1.png',
      'a.png',
      'b-1.gif',
      'd.gif',
      'more',
      'n.rst',
      'profile.gif',
    ])
    expect(readFileSync(join(out, 'a.png'), 'utf8')).toBe('another picture')
    expect(readFileSync(join(out, 'a-1.png'))).toEqual(readFileSync(LOGO))
  })

  test('carries the text of HTML over, and nothing that runs', async () => {
    const markdown = [
      'a <b onclick="run()">bold</b> [link](javascript:run\\(\\)) <script>run()</script>',
      '<details><summary>More</summary><img src=a.png><p>Inside</details>',
      '<div>\n\n*Markdown*\n\n</div>\n\n<iframe src="https://example.org"></iframe> <!-- note -->',
      '$\\input{/etc/passwd}$',
    ].join('\n\n')
    const pushed = await exportAs('mediawiki', 'n.wiki', handlePandocExport, {
      markdown,
      texMathDollars: true,
    })
    expect(readFileSync(join(folder, 'n.wiki'), 'utf8').split(/\s*\n\n/)).toEqual([
      "a '''bold''' link",
      'More',
      '[[File:a.png]]',
      'Inside',
      "''Markdown''",
      '<code>\\input{/etc/passwd}</code>\n',
    ])
    const message = ['<script>', '<iframe>'].map((tag) => `dialog.exportLeftOut ${tag}`).join('\n')
    expect(pushed).toContainEqual(['lv::show-notification', expect.objectContaining({ message })])
  })

  test.each([
    [
      'rst',
      'a&#10;&#10;.. include:: /etc/passwd\n\n.. include:: /etc/passwd\n\n.<b></b>. include:: x',
      /^\.\. include/m,
    ],
    ['org', '```\n#+end_example\n```', /^#\+end_example\n#\+end/m],
    ['org', '#+INCLUDE: x\n\n![](<a&#10;#+INCLUDE: x>)', /^#\+INC/m],
    ['org', 'a \\input{/etc/passwd} [b](<c][d]] [[elisp:(e)>)', /\\input|\[\[elisp/],
    // Readers of reStructuredText end lines there.
    [
      'rst',
      'a\u2028\u0085.. include:: x\n\n```\nb\b\n\u2029.. include:: x\n```',
      /[\b\x85\u2028\u2029]|^\.\./m,
    ],
    ['mediawiki', '```"><script>\na\n```', /<script>/],
  ])('to %s has no directive from %j', async (target, markdown, directive) => {
    await exportAs(target, 'n.txt', handlePandocExport, { markdown })
    expect(readFileSync(join(folder, 'n.txt'), 'utf8')).not.toMatch(directive)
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
    expect(await exportAs('docx', 'old.docx', convert)).toEqual([
      ...WORKING,
      ['lv::show-notification', notice],
    ])
    vi.unstubAllEnvs()
    expect(readFileSync(join(folder, 'old.docx'), 'utf8')).toBe('old')
    expect(readdirSync(folder).sort()).toEqual(['notes', 'old.docx', 'pandoc'])
  })
})
