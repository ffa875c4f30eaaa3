/*
 * Clicks links in a folder of real files and records each effect as a line of text, such as "open
 * /a.pdf" or "ask". A small fake desktop catches the listener that `registerLinkClicks` adds, and
 * its browser, system program and question only write to `effects`. The tests then compare the
 * whole list, so an effect too many fails as well.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Desktop, Page } from 'shell'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { mainEvents } from '../events'
import { registerLinkClicks } from './linkClicks'

let folder: string
/** What the click led to. */
let effects: string[]
/**
 * The button that the question returns: 0 cancels, 1 opens anyway.
 */
let answer = 0
let click: (sender: Page, click: unknown) => Promise<void>

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-links-'))
  mkdirSync(join(folder, 'images'))
  for (const name of ['my notes.md', 'C#.md', 'setup.run', 'a.pdf', 'a.deb', 'a.img.xz'])
    writeFileSync(join(folder, name), '')
  writeFileSync(join(folder, 'run.sh'), '', { mode: 0o755 })
  // The name says PDF but the content begins like a Debian package. The content counts, so the
  // click asks whether to install.
  writeFileSync(join(folder, 'a.deb.pdf'), '!<arch>\ndebian-binary')
  writeFileSync(join(folder, 'prices 2027'), 'MZ\x90\0')
  writeFileSync(join(folder, 'prices.v2'), 'L\0\0\0\x01\x14\x02\0\0\0\0\0\xc0', 'latin1')
  writeFileSync(join(folder, 'prices.dat'), '<?xml version="1.0"?>\n<jnlp spec="1.0+">')
  writeFileSync(join(folder, 'prices.url'), '[InternetShortcut]\nURL=file:///a.exe')
  // A ZIP entry begins with a header of 30 bytes, here the 4 of the signature and 26 zeros. The
  // name of the first entry follows directly, and it is what tells the next two files apart.
  const header = `PK\x03\x04${'\0'.repeat(26)}`
  // Written as latin1, each character is one byte; in UTF-8, \xfe would become two.
  writeFileSync(join(folder, 'prices.pdf'), `${header}META-INF/\xfe\xca\0\0`, 'latin1')
  writeFileSync(join(folder, 'a.docx'), `${header}[Content_Types].xml\x85\x52`, 'latin1')
  symlinkSync('setup.run', join(folder, 'step.pdf'))
  // A chain of two links, report.pdf to step.pdf to setup.run. Both links have harmless names, so
  // only following them to the end leads to the question.
  symlinkSync('step.pdf', join(folder, 'report.pdf'))
  // Reading this device never comes to an end, so a click that tried to read it whole would hang.
  symlinkSync('/dev/zero', join(folder, 'endless.md'))
  const record = (effect: string) => async (target: string) => {
    // Without the temporary folder's random name, the expected lines can be written out in the
    // table.
    effects.push(`${effect} ${target.replace(folder, '')}`)
  }
  const desktop = {
    messages: { on: (_name: string, listener: typeof click) => (click = listener) },
    system: { openAddress: record('browse'), openPath: record('open') },
    dialogs: {
      showMessage: async (_: unknown, { message }: { readonly message: string }) => {
        // The two questions differ only in their text, so the word "install" tells them apart.
        effects.push(message.includes('install') ? 'ask whether to install' : 'ask')
        return { button: answer }
      },
    },
  }
  registerLinkClicks(desktop as unknown as Desktop)
  mainEvents.on('app-open-file-by-id', (_, path, options) => {
    effects.push(`edit ${path.replace(folder, '')} ${JSON.stringify(options)}`)
  })
})
beforeEach(() => {
  // The listeners were made once for all tests but look these variables up on each call, so new
  // values reach them.
  effects = []
  answer = 0
})
afterAll(() => {
  mainEvents.unsubscribeAll()
  rmSync(folder, { recursive: true })
})

async function follow(href: string, readOnly?: boolean): Promise<string[]> {
  const push = (name: string) => effects.push(name)
  const page = { window: { id: 1, page: { push, holdKeys() {} } } } as unknown as Page
  // The listener returns the promise of the whole click, so the effects are complete after this
  // await.
  await click(page, { data: { href }, dirname: folder, readOnly })
  return effects
}

test.each([
  ['https://example.com/a?b#c', 'browse https://example.com/a?b#c'],
  ['https://münchen.de/a', 'browse https://münchen.de/a'],
  ['http://localhost:8080', 'browse http://localhost:8080'],
  ['my%20notes.md#%E4%B8%AD', 'edit /my notes.md {"anchor":"%E4%B8%AD"}'],
  ['<my notes.md>', 'edit /my notes.md {"anchor":""}'],
  ['C#.md', 'edit /C#.md {"anchor":""}'],
  ['my notes.md', 'lv::show-notification'],
  ['images', 'open /images'],
  ['a.pdf', 'open /a.pdf'],
  ['setup.run', 'ask'],
  ['run.sh', 'ask'],
  ['report.pdf', 'ask'],
  ['a.docx', 'open /a.docx'],
  ['<prices 2027>', 'ask'],
  ['prices.v2', 'ask'],
  ['prices.dat', 'ask'],
  ['prices.pdf', 'ask'],
  ['prices.url', 'ask'],
  ['a.deb', 'ask whether to install'],
  ['a.img.xz', 'ask whether to install'],
  ['a.deb.pdf', 'ask whether to install'],
  ['endless.md', undefined],
  ['file:///etc/passwd', undefined],
  ['', undefined],
])('a click on %j', async (href, effect) => {
  expect(await follow(href)).toEqual(effect ? [effect] : [])
})

test('a file that can run code opens only when the user says so', async () => {
  answer = 1
  expect(await follow('setup.run')).toEqual(['ask', 'open /setup.run'])
})

test('what a document for reading links to opens for reading', async () => {
  // "%23" is decoded to "#" as part of the name, so no anchor is split off.
  expect(await follow('C%23.md', true)).toEqual(['edit /C#.md {"anchor":"","readOnly":true}'])
})
