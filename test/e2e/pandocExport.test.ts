/*
 * Exports a document full of Markdown features through the editor's own menu, turns the results
 * back into HTML with pandoc or another program, and compares words and elements. All tests share
 * one application, page and folder. Their order counts: the first ones need a.md in front and
 * leave it set from right to left, while the last ones open new tabs. Programs that are not
 * installed cause their tests to be skipped.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { filesIn } from '../../src/main/ipc/pandoc/archive'
import { nestedBlocks } from './nestedBlocks'
import { chooseInMenu, runCommand, saveDialogField } from './shellControls'
import { Application, removeFolder } from './startApplication'

/** All that the editor can write. Pandoc cannot read the heads of tables in OpenDocument files: this one has no word. */
const DOCUMENT = `# Report

[TOC]

## Part & more

> [!NOTE]
> Mind the gap.

Two lines
of ==light== and {+new+} and [-old-] text. 他说**你好。**然后 [\`code\`](#part--more).

Water is H<sub>2</sub>O, *<u>under</u>* x^2^. <img src="logo.png" alt="small" width="48" data-align="inline" />

<img src="logo.png" alt="centred" data-align="center" />

- plain
- *list*[^1]

7) seven

- [x] done

| – |
|---|
| first<br/>second |
| wide | beyond |

<table><tr><td>cell</td></tr></table>

\`\`\`makefile
all:
	echo
\`\`\`

\`\`\`mermaid
graph LR; one --> two
\`\`\`

[^1]: a note
`

/** Elements that end a word. */
const BLOCK_TAG = /<\/?(?:br|div|h\d|li|ol|p|pre|section|table|t[dhr]|ul)\b[^>]*>/g
/**
 * Elements dropped together with their content, as their words are not part of the text. The lazy
 * match ends at the first closing tag of the same name, and the s flag lets it run over several
 * lines.
 */
const UNREAD = /<(style|svg|title)\b.*?<\/\1>|<p class="toc-title">.*?<\/p>/gs

/**
 * The order of the steps matters. Block tags become spaces, so "first<br/>second" gives two words,
 * while the remaining tags vanish, so a word that is partly bold stays whole. Only letters count:
 * H<sub>2</sub>O gives "H" and "O". Without any letters the result is null.
 */
const wordsOf = (html: string) =>
  html
    .replace(UNREAD, ' ')
    .replace(BLOCK_TAG, ' ')
    .replace(/<[^>]*>/g, '')
    .match(/\p{L}+/gu)

/** The words that name their places. The table of contents has some of them once more, before the others. */
const PLACE = /(?:item|step|quote|details)[A-Z][a-z]+/g
/**
 * Read from the Markdown itself, in reading order, for example "itemTexttext", then "itemTexta".
 * Each call of nestedBlocks starts its count anew, so this list agrees with the document that is
 * written below.
 */
const PLACES = nestedBlocks().match(PLACE) ?? []
/**
 * Taking as many from the end as there are places cuts off the earlier repeats from the table of
 * contents. If a word is lost, the lists differ.
 */
const placesIn = (html: string) => wordsOf(html)?.join(' ').match(PLACE)?.slice(-PLACES.length)

const logo = join(import.meta.dirname, '..', '..', 'static', 'logo-96px.png')

const root = mkdtempSync(join(tmpdir(), 'quirelle-pandoc-'))
const at = (name: string) => join(root, 'notes', name)
let application: Application
let page: Page

beforeAll(async () => {
  mkdirSync(join(root, 'notes'))
  mkdirSync(join(root, 'user'))
  // The document uses notes, alerts, marks, inline changes and raised text, so these are switched
  // on in the user folder before the application starts.
  const syntax = ['footnote', 'githubAlerts', 'highlightSyntax', 'inlineDiff', 'superSubScript']
  const preferences = Object.fromEntries([...syntax, 'showPandocConvert'].map((name) => [name, true]))
  writeFileSync(join(root, 'user', 'preferences.json'), JSON.stringify(preferences))
  // The document names its picture by a relative address, so the picture has to lie beside it.
  copyFileSync(logo, at('logo.png'))
  writeFileSync(at('a.md'), `${DOCUMENT}\n${nestedBlocks()}\n`)
  application = await Application.start(join(root, 'user'), [at('a.md')])
  const [first] = await application.pages()
  if (!first) throw new Error('There is no window')
  page = first
  await page.waitForSelector('[contenteditable=true]')
})
afterAll(async () => {
  await application.end()
  await removeFolder(root)
})

/**
 * Returns only when a notification names the file, since the callers read it at once. The exports
 * use different names, so that an earlier notification is not taken for the new one.
 */
async function save(name: string): Promise<void> {
  const field = await saveDialogField(page)
  await field.fill(at(name))
  await field.press('Enter')
  await page.locator('.lv-notification', { hasText: name }).waitFor()
}

async function exportAs(format: string, name: string): Promise<void> {
  await chooseInMenu(page, 'File', 'Convert with Pandoc', format)
  await save(name)
}

/**
 * Pandoc tells the input format from the extension of the name.
 */
const readBack = (name: string) => execFileSync('pandoc', [at(name), '-t', 'html'], { encoding: 'utf8' })

// The error is set when the program cannot be started, which is the case where it is not
// installed.
describe.skipIf(spawnSync('pandoc').error)('an export with pandoc', () => {
  test.each(['ltr', 'rtl'])('says what the exported page says, from %s', async (direction) => {
    const isTurned = direction === 'rtl'
    // Nothing turns the text back, so the tests below export a.md from right to left.
    if (isTurned) await runCommand(page, 'Text Direction', 'Right to Left')
    await page.waitForSelector(`.editor-wrapper[dir=${direction}]`)
    await runCommand(page, 'Export File')
    await page.getByRole('option', { name: 'HTML' }).click()
    await page.getByRole('button', { name: 'Export', exact: true }).click()
    await save(`${direction}.html`)
    const words = wordsOf(readFileSync(at(`${direction}.html`), 'utf8'))

    // These formats are zip archives. Each row has the menu entry, the extension, a file within
    // the archive and the text in it that marks the direction from right to left.
    for (const [format, extension, path, sign] of [
      ['Word (.docx)', 'docx', 'word/document.xml', '<w:bidiVisual />'],
      ['OpenDocument (.odt)', 'odt', 'styles.xml', 'writing-mode="rl-tb"'],
      ['EPUB (.epub)', 'epub', 'EPUB/text/ch001.xhtml', '<body dir="rtl"'],
    ] as const) {
      const name = `${direction}.${extension}`
      await exportAs(format, name)
      const html = readBack(name)
      expect(wordsOf(html)).toEqual(words)
      // The document has the logo twice; the diagram is the third picture.
      expect(html.match(/<img/g)).toHaveLength(3)
      // The sign must be there for one direction and absent for the other. A missing file in the
      // archive gives undefined, which fails in both cases.
      expect(
        filesIn(readFileSync(at(name)))
          .get(path)
          ?.read()
          ?.includes(sign),
      ).toBe(isTurned)
    }
  })

  test.each([
    ['RTF (.rtf)', 'a.rtf'],
    ['LaTeX (.tex)', 'a.tex'],
    ['reStructuredText (.rst)', 'a.rst'],
    ['Org mode (.org)', 'a.org'],
    ['Textile (.textile)', 'a.textile'],
    ['MediaWiki (.wiki)', 'a.wiki'],
  ])('to %s holds what the editor writes', async (format, name) => {
    await exportAs(format, name)
    const html = readBack(name)
    expect(placesIn(html)).toEqual(PLACES)
    // The word "beyond" stands in a cell to the right of a table head with a single column, so it
    // shows whether surplus cells survive.
    for (const part of ['Two lines', '<strong>Note</strong>', 'H<sub>2</sub>O', 'x<sup>2</sup>', 'beyond'])
      expect(html).toContain(part)
    // Markup that was not converted would appear here as plain text, and "firstsecond" would mean
    // that the line break within a cell was lost.
    expect(html).not.toMatch(/\[TOC]|\[!NOTE]|firstsecond|==light|\{\+/)
  })

  // Other programs show what pandoc alone does not: it reads back what they skip.
  test.skipIf(spawnSync('soffice', ['--version']).error).each([
    ['Word (.docx)', 'b.docx'],
    ['OpenDocument (.odt)', 'b.odt'],
  ])('to %s is shown whole by a word processor', async (format, name) => {
    await exportAs(format, name)
    // With a profile of its own, the word processor depends neither on the user's settings nor on
    // an instance that is already running.
    const profile = `-env:UserInstallation=${pathToFileURL(join(root, 'office'))}`
    execFileSync('soffice', [profile, '--headless', '--convert-to', 'html', '--outdir', root, at(name)])
    expect(placesIn(readFileSync(join(root, 'b.html'), 'utf8'))).toEqual(PLACES)
  })

  test.skipIf(spawnSync('rst2html5', ['--version']).error)(
    'to reStructuredText is read without a complaint',
    async () => {
      await exportAs('reStructuredText (.rst)', 'b.rst')
      const { stdout, stderr } = spawnSync('rst2html5', ['--syntax-highlight=none', at('b.rst')], {
        encoding: 'utf8',
      })
      // Warnings go to stderr while a page is still written, so the output alone would not reveal
      // them.
      expect(stderr).toBe('')
      expect(placesIn(stdout)).toEqual(PLACES)
    },
  )

  test('takes an untitled document', async () => {
    await page.keyboard.press('Control+t')
    await page.keyboard.type('New words')
    await page.getByText('New words').first().waitFor()
    await exportAs('Word (.docx)', 'new.docx')
    expect(readBack('new.docx')).toContain('New words')
  })

  test('has a drawing in a form that is shown there', async () => {
    // The space in the name is why the Markdown below puts the address in angle brackets.
    writeFileSync(at('a b.svg'), '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>')
    await page.keyboard.press('Control+t')
    await page.keyboard.press('Control+e')
    await page.waitForSelector('.cm-focused')
    await page.keyboard.insertText(`![](<${at('a b.svg')}>)`)
    for (const [format, name] of [
      ['Word (.docx)', 'drawing.docx'],
      ['OpenDocument (.odt)', 'drawing.odt'],
      ['LaTeX (.tex)', 'drawing.tex'],
    ] as const) {
      await exportAs(format, name)
      // The source is an SVG file, so the ending shows that the export holds a converted picture.
      const address = /<img src="([^"]*)"/.exec(readBack(name))?.[1]
      expect(address).toMatch(/\.png$/)
    }
  })
})
