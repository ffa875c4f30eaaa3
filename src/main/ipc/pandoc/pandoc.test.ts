import { spawnSync } from 'node:child_process'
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
import type { Element } from '#common/pandocTree'
import { mainEvents } from '../../events'
import { getPandocLanguage, handlePandocExport } from '../exports/pandocExport'
import { toTree as readTree, resolvePandocCommand, fromTree as writeTree } from '.'
import { filesIn, withRewritten } from './archive'
import { openPandocFile } from './import'
import { forTarget } from './targets'
import type { DocumentTree } from './tree'
import { findAll } from './tree'
import { summarizePandocWarnings } from './warnings'

// Translations become the key followed by the values, joined by blanks, so a count of 2 under the
// key dialog.exportWarningMore reads "dialog.exportWarningMore 2". The expected strings below rely
// on this form, and on the order in which the values were passed. Vitest moves these mock calls
// above the imports, so the modules under test get them from the start.
vi.mock('../../i18n', () => ({
  getCurrentLanguage: () => 'en',
  t: (key: string, values: object = {}) => [key, ...Object.values(values)].join(' '),
}))
// Only these two methods exist, so code under test that calls another method of the log gets a
// TypeError here.
vi.mock('../../utils/logger', () => ({ log: { error: () => {}, warn: () => {} } }))

/**
 * Four steps up lead from this folder to the root of the project. Many tests need a real picture,
 * because they compare its bytes or expect its content to be recognised as an image.
 */
const LOGO = join(import.meta.dirname, '..', '..', '..', '..', 'static', 'logo-96px.png')

/**
 * The reader returns JSON as text in its output. Parsing it here lets tests look at nodes and pass
 * single blocks on.
 */
const toTree = async (...input: Parameters<typeof readTree>): Promise<{ document: DocumentTree }> => ({
  document: JSON.parse((await readTree(...input)).output),
})
/**
 * The way back from a tree to a file. The optional string after the arguments is a folder in which
 * relative names are resolved: with it, "-o a.tex" writes into that folder, and a picture named
 * "a.gif" is found there.
 */
const fromTree = (document: DocumentTree, ...more: readonly [readonly string[], string?]) =>
  writeTree(JSON.stringify(document), ...more)

/** A tree such as a page sends. */
const read = (source: string) =>
  toTree(['-f', source.startsWith('<') ? 'html' : 'gfm+tex_math_dollars'], { text: source })

/**
 * Attributes as pandoc orders them: identifier, classes, pairs of keys and values. All are empty.
 */
const PLAIN = ['', [], []] as const
/**
 * Nodes built by hand can hold what a reader would split or drop, such as blanks and line breaks
 * inside one Str. The tests about directives depend on that.
 */
const text = (c: string): Element => ({ t: 'Str', c })
/**
 * Each argument becomes a Str of its own, with no Space between them. So paragraph('.', '.
 * include:: x') is written as ".. include:: x" although neither node contains that start of a
 * directive.
 */
const paragraph = (...words: readonly string[]): Element => ({ t: 'Para', c: words.map(text) })
/**
 * The language goes unchecked into the list of classes, so a test can also put markup there.
 */
const code = (c: string, language = 'js'): Element => ({ t: 'CodeBlock', c: [['', [language], []], c] })

/**
 * Holds a new path for each test. Code that runs while tests are still being collected, such as
 * the tables of cases, must not read it. That is why those tables hold marks like SECRET, which
 * are replaced inside the test.
 */
let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
})
// With force, the removal also succeeds when a folder or file is already gone.
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('small rules of exports', () => {
  // Both separators and both cases of the region are accepted: zh-TW and zh_hk give the
  // traditional script, zh-CN the simplified one. A language without such a rule comes back
  // unchanged, as de-AT does.
  expect(['zh-TW', 'zh_hk', 'zh-CN', 'de-AT'].map(getPandocLanguage)).toEqual([
    'zh-Hant',
    'zh-Hant',
    'zh-Hans',
    'de-AT',
  ])
  // Of the eight lines one is blank and is dropped, and " 2" loses its indent. Seven remain: five
  // are shown, and the last line counts the other two.
  expect(summarizePandocWarnings('1\n 2\n\n3\n<4>\n5\n6\n7\n')).toBe(
    '1\n2\n3\n<4>\n5\ndialog.exportWarningMore 2',
  )
})

/** Not every installation has the packages that know all signs. */
const hasLatex =
  !spawnSync('pdflatex', ['--version']).error &&
  spawnSync('kpsewhich', ['lmodern.sty', 'newunicodechar.sty', 'pmboxdraw.sty', 'unicode-math-table.tex'])
    .status === 0

describe('the installed pandoc', () => {
  test('is found', async () => {
    expect((await resolvePandocCommand()).command).toMatch(/pandoc/)
  })

  test.each(['docx', 'odt'])('brings formulas, lists, tables and pictures back from .%s', async (format) => {
    // The sentence gives 129 characters, more than the 72 at which pandoc wraps text by default.
    // Finding the line whole in the Markdown shows that the import adds no line breaks.
    const line = 'A long line. '.repeat(10).trim()
    // The bar inside the code is escaped, since a bare one would end the cell. It must come back
    // escaped as well.
    const table = '| head | b |\n|---|---|\n| `c\\|d` | 1 |\n'
    const path = join(folder, `a.${format}`)
    const { document } = await read(`${line} $x^2$ ![](<${LOGO}>)\n\n5. five\n\n${table}`)
    await fromTree(document, ['-t', format, '-o', path])
    let markdown = ''
    // The import hands its Markdown over through this event and not as a result. The listener has
    // to be there before the import starts and be removed afterwards, or it would also receive
    // what later imports open.
    const stop = mainEvents.on('app-open-markdown-by-id', (_, text) => {
      markdown = text
    })
    await openPandocFile({ id: 3 } as Page['window'], path, join(folder, 'images'))
    stop()
    expect(markdown).toContain(`${line} $`)
    // The braces are new: the formula went through the notation of the file format and was written
    // as LaTeX again, so the meaning is compared and not the original spelling.
    expect(markdown).toContain('$x^{2}$')
    expect(markdown).toMatch(/^5\. +five$/m)
    expect(markdown).toMatch(/^\| head +\| b +\|\n(?:\|-+\|-+\|\n)?\| `c\\\|d` +\| 1 +\|$/m)
    // Takes the path after a quotation mark or a bracket, so it works for a Markdown image and for
    // an img tag. If there is none, the empty name makes the next line fail.
    const [picture = ''] = /(?<=["(])[^"(]+\.png/.exec(markdown) ?? []
    expect(readFileSync(picture)).toEqual(readFileSync(LOGO))
  })

  /** Opens a file, and returns its Markdown and the warning beside it. */
  async function importFile(path: string): Promise<{ markdown: string; warning: string }> {
    // Records the notifications. Only the first one is returned, as its message, and an empty
    // string means that nothing was pushed. Expecting an empty warning therefore also checks that
    // the import stayed silent.
    const push = vi.fn()
    let markdown = ''
    const stop = mainEvents.on('app-open-markdown-by-id', (_, text) => {
      markdown = text
    })
    await openPandocFile({ id: 3, page: { push } } as unknown as Page['window'], path, join(folder, 'images'))
    stop()
    return { markdown, warning: push.mock.calls[0]?.[1].message ?? '' }
  }

  // The words go into the XML as they are, so a caller must pass text that needs no escaping.
  const run = (words: string) => `<w:r><w:t>${words}</w:t></w:r>`
  const box = (words: string) => `<w:txbxContent><w:p>${run(words)}</w:p></w:txbxContent>`

  // Each case names the format, the part of the archive to change, the place in it, the XML to add
  // and the Markdown expected. Two examples: a cell that spans three columns and two rows becomes
  // one filled cell with five empty ones, which keeps "b" and "c" in the fourth column. A text box
  // that Word stores twice, as a choice and as its fallback, must give "b" only once.
  test.each<[string, RegExp, string, string, string]>([
    [
      'odt',
      /^content\.xml$/,
      '</office:text>',
      '<text:section text:name="s"><text:p>In columns</text:p></text:section><text:p>a<draw:frame><draw:text-box><text:p>b</text:p></draw:text-box></draw:frame></text:p>',
      'Start\n\nIn columns\n\nab  \n',
    ],
    [
      'odt',
      /^content\.xml$/,
      '</office:text>',
      '<table:table><table:table-row><table:table-cell><text:list><text:list-item><text:p>a</text:p></text:list-item></text:list></table:table-cell><table:table-cell><text:h>b</text:h></table:table-cell></table:table-row></table:table>',
      'Start\n\n|     |     |\n|-----|-----|\n| • a | b   |\n',
    ],
    [
      'odt',
      /^content\.xml$/,
      '</office:text>',
      '<text:p>a <text:date>b</text:date> <text:ruby><text:ruby-base>c</text:ruby-base><text:ruby-text>d</text:ruby-text></text:ruby></text:p><text:bibliography><text:bibliography-source><text:index-title-template>e</text:index-title-template></text:bibliography-source><text:index-body><text:p>f</text:p></text:index-body></text:bibliography>',
      'Start\n\na b cd\n\nf\n',
    ],
    [
      'odt',
      /^content\.xml$/,
      '</office:text>',
      '<text:p>a <text:a xlink:href="b"><text:span>c<draw:frame><draw:image xlink:href="d"/></draw:frame></text:span>e</text:a></text:p><text:p><draw:a xlink:href="b"><draw:frame><draw:image xlink:href="d"/></draw:frame></draw:a></text:p>',
      'Start\n\na [c](b)![](d)[e](b)\n\n![](d)\n',
    ],
    [
      'odt',
      /^content\.xml$/,
      '</office:text>',
      '<table:table><table:table-row><table:table-cell table:number-columns-spanned="3" table:number-rows-spanned="2"><text:p>a</text:p></table:table-cell><table:covered-table-cell table:number-columns-repeated="2"/><table:table-cell><text:p>b</text:p></table:table-cell></table:table-row><table:table-row><table:covered-table-cell/><table:covered-table-cell/><table:covered-table-cell/><table:table-cell><text:p>c</text:p></table:table-cell></table:table-row></table:table>',
      'Start\n\n|     |     |     |     |\n|-----|-----|-----|-----|\n| a   |     |     | b   |\n|     |     |     | c   |\n',
    ],
    [
      'docx',
      /^word\/document\.xml$/,
      '<w:sectPr',
      `<w:p><w:r><w:t>a</w:t></w:r><w:r><mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"><mc:Choice>${box('b')}</mc:Choice><mc:Fallback>${box('b')}</mc:Fallback></mc:AlternateContent></w:r></w:p><w:sectPr`,
      'Start\n\na\n\nb\n',
    ],
    [
      'docx',
      /^word\/document\.xml$/,
      '<w:sectPr',
      `<w:p><w:fldSimple w:instr="SEQ">${run('1')}</w:fldSimple><w:r><w:ruby><w:rubyPr/><w:rt>${run('b')}</w:rt><w:rubyBase>${run('a')}</w:rubyBase></w:ruby></w:r></w:p><w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="9"/></w:tblGrid><w:tr><w:tc><w:p>${run('c')}</w:p></w:tc><w:tc><w:p>${run('d')}</w:p></w:tc></w:tr></w:tbl><w:sectPr`,
      'Start\n\n1ab\n\n|     |     |\n|-----|-----|\n| c   | d   |\n',
    ],
    [
      'docx',
      /^word\/document\.xml$/,
      '<w:sectPr',
      `<w:p>${run('a')}<w:r><w:sym w:font="Wingdings" w:char="F0E0"/></w:r>${run('b')}<w:r><w:sym w:char="f04a" w:font="Wingdings"/><w:sym w:font="Symbol" w:char="F061"/></w:r></w:p><w:sectPr`,
      'Start\n\na→b☺α\n',
    ],
    [
      'docx',
      /^word\/document\.xml$/,
      '<w:sectPr',
      `<w:p>${run('Table 1: a')}</w:p><w:tbl><w:tblPr><w:tblCaption w:val="a"/></w:tblPr><w:tr><w:tc><w:p>${run('b')}</w:p></w:tc></w:tr></w:tbl><w:sectPr`,
      'Start\n\nTable 1: a\n\n|     |\n|-----|\n| b   |\n',
    ],
  ])('brings everything from .%s %#', async (format, part, place, more, markdown) => {
    const path = join(folder, `a.${format}`)
    // Starting from a file that pandoc wrote itself keeps the rest of the archive valid, and the
    // paragraph "Start" shows that the text before the addition survives.
    await fromTree((await read('Start')).document, ['-t', format, '-o', path])
    // A closing tag that marks the place is put back after the added XML, while the cases for Word
    // end with "<w:sectPr" themselves. Without either, the part would no longer be well-formed.
    // The replacement is a function so that a dollar sign in the added text could not be read as a
    // pattern.
    writeFileSync(
      path,
      withRewritten(readFileSync(path), part, (xml) =>
        xml.replace(place, () => more + (place.startsWith('</') ? place : '')),
      ),
    )
    expect(await importFile(path)).toEqual({ markdown, warning: '' })
  })

  // The second case gives every numbering its own start at 1, as an override of the level. Taken
  // literally, each item would then begin a list of its own, but both cases must give the same
  // Markdown.
  test.each([
    '',
    '<w:lvlOverride w:ilvl="0"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:lvlOverride>',
  ])('brings the lists of a Word file as that shows them %#', async (levels) => {
    const path = join(folder, 'a.docx')
    const source = '1. a\n2. b\n   - > c\n\n   d\n   ```\n   e\n   ```\n3. f\n\n<!-- -->\n\n1. g\n'
    await fromTree((await read(source)).document, ['-t', 'docx', '-o', path])
    // Other programs give every item numbers of its own.
    const withNumbers = withRewritten(readFileSync(path), /^word\/numbering\.xml$/, (xml) => {
      // Finds which abstract definition the numbering 1001 uses, so that the new numberings look
      // the same. Without a match this is empty, and the new ones would refer to no definition.
      const [kind = ''] = /(?<=<w:num w:numId="1001">)<w:abstractNumId [^<>]*>/.exec(xml) ?? []
      // Three definitions serve the three items a, b and f. A source with more uses of 1001 would
      // need more of them, because the counter below goes on without a limit.
      const numbers = [1, 2, 3].map((id) => `<w:num w:numId="${id}">${kind}${levels}</w:num>`)
      return xml.replace('</w:numbering>', `${numbers.join('')}$&`)
    })
    // Every use of numbering 1001 gets the next number, so the items point to 1, 2 and 3 where
    // they shared one list before.
    let count = 0
    const file = withRewritten(withNumbers, /^word\/document\.xml$/, (xml) =>
      xml.replaceAll('w:numId w:val="1001"', () => `w:numId w:val="${++count}"`),
    )
    writeFileSync(path, file)
    // The three items are one list again, with the blocks of the second item still inside it. The
    // list after the comment is written as "1)" because another delimiter starts a new list in
    // Markdown, where "1." would have continued the list above.
    expect(await importFile(path)).toEqual({
      markdown:
        '1.  a\n\n2.  b\n\n    -   \n        > c\n\n    d\n\n    ```\n    e\n    ```\n\n3.  f\n\n1)  g\n',
      warning: '',
    })
  })

  // The first string only names the case. In the long table, the head for the first page and the
  // foot for the last page are the ones expected, while the repeated head and foot are not, so
  // "More" and "more" must vanish. The foot stands before the rows in LaTeX and after them in the
  // result. In the table with column rules, the text that a column adds, such as " Euro", has to
  // appear in every cell of that column.
  test.each([
    [
      'blocks at the beginning of items',
      '\\begin{enumerate}\\item\\begin{verbatim}\na * 2 *\nb\n\\end{verbatim}\\item\\begin{quote}c\\end{quote}\\end{enumerate}',
      '1.  ```\n    a * 2 *\n    b\n    ```\n\n2.  \n    > c\n',
    ],
    ['no empty title', '\\title{}\\author{}\\date{}a', 'a\n'],
    [
      'signs by their names',
      '\\texttt{a\\textbar{}b\\textquotesingle{}} 5 \\texteuro{} \\verb|\\texteuro|',
      "`a|b'` 5 € `\\texteuro`\n",
    ],
    [
      'words in boxes',
      '\\fbox{\\begin{minipage}{9em}a\\end{minipage}} \\makebox[1em][l]{b} \\raisebox{1pt}{c} \\scalebox{2}{d} \\resizebox{1em}{!}{e} \\rotatebox[x=1]{9}{f} \\glqq g\\grqq{} $\\fbox{h} \\makebox{i}$',
      'a\n\nb c d e f „g“ $\\fbox{h} \\text{i}$\n',
    ],
    [
      'the title of a table below a sentence that ends with it',
      'See b c.\\begin{table}\\caption{b c.}\\begin{tabular}{l}a\\end{tabular}\\end{table}',
      'See b c.\n\n|     |\n|:----|\n| a   |\n\nb c.\n',
    ],
    [
      'the titles of pictures and code',
      '\\begin{figure}\\includegraphics{a} \\includegraphics{b}\n% \\caption{c}\n\\caption[d]{e \\emph{f}}\\end{figure}\\begin{lstlisting}[language=Python,caption={g, h}]\n\\caption{i}\n\\end{lstlisting}',
      '![image](a) ![image](b)\n\ne *f*\n\ng, h\n\n``` python\n\\caption{i}\n```\n',
    ],
    [
      'the words before items',
      '\\begin{itemize}\\item[\\textbf{a}:] b \\begin{description}\\item[c] d\\end{description}\\item[--] e\\end{itemize}',
      '-   **a**: b\n\n    c  \n    d\n\n-   e\n',
    ],
    [
      'a table over several pages',
      '\\begin{longtable}{ll}\\caption{T}\\\\ a & b \\\\ \\endfirsthead \\caption{More} a & b \\\\ \\endhead more \\\\ \\endfoot \\multicolumn{2}{l}{e} \\\\ \\endlastfoot 1 & 2 \\\\ \\end{longtable}',
      '| a   | b   |\n|:----|:----|\n| 1   | 2   |\n| e   |     |\n\nT\n',
    ],
    [
      'what stands around and in the cells of a table',
      '\\begin{tabular}{>{$}l<{$}r<{ Euro}>{\\bfseries}l}\\pi r^2 & 2 & \\makecell{a\\\\b} \\\\ c & 3 & \\begin{tabular}[t]{@{}l@{}}d\\\\e\\end{tabular}\\end{tabular}',
      '|           |        |     |\n|:----------|-------:|:----|\n| $\\pi r^2$ | 2 Euro | a b |\n| $c$       | 3 Euro | d e |\n',
    ],
  ])('brings %s from LaTeX', async (_, tex, markdown) => {
    const path = join(folder, 'a.tex')
    writeFileSync(path, tex)
    expect(await importFile(path)).toEqual({ markdown, warning: '' })
  })

  // In a Word file the link is the identifier of a relationship, which is added further below. In
  // an ODF file it is an address relative to the archive itself, so "../" leads to the folder in
  // which the archive lies.
  test.each([
    ['docx', /^word\/document\.xml$/, /<a:blip r:embed="[^"]*"/, '<a:blip r:link="rId99"'],
    ['odt', /^content\.xml$/, /xlink:href="Pictures[^"]*"/, 'xlink:href="../img/%C3%A9%20b.png"'],
  ])('finds the pictures that .%s links', async (format, part, picture, link) => {
    const path = join(folder, `a.${format}`)
    // An accent and a blank in the name make sure that percent-encoding is undone exactly once: a
    // path left encoded, or decoded wrongly, would name no file.
    const linked = join(folder, 'img', 'é b.png')
    mkdirSync(join(folder, 'img'))
    writeFileSync(linked, readFileSync(LOGO))
    await fromTree((await read(`a ![](<${LOGO}>) b`)).document, ['-t', format, '-o', path])
    const target = `<Relationship Id="rId99" Target="file://${encodeURI(linked)}" TargetMode="External" /></Relationships>`
    const withLink = withRewritten(readFileSync(path), part, (xml) => xml.replace(picture, link))
    // Defines the relationship rId99 that the changed picture refers to. An ODF archive has no
    // part of this name, so nothing changes there.
    const file = withRewritten(withLink, /^word\/_rels\/document\.xml\.rels$/, (xml) =>
      xml.replace('</Relationships>', target),
    )
    writeFileSync(path, file)
    const { markdown } = await importFile(path)
    // The picture may come back as a Markdown image or as an img tag, and the pattern takes the
    // address from both. It also demands that the words before and after the picture are still on
    // the same line.
    const [, address = ''] = /^a (?:!\[.*]\(|<img src=")([^")]+).* b\n$/.exec(markdown) ?? []
    expect(decodeURI(address)).toBe(linked)
  })

  test('refuses a small file that becomes an endless text', async () => {
    const path = join(folder, 'a.docx')
    await fromTree((await read('Start')).document, ['-t', 'docx', '-o', path])
    // Twenty million equal letters compress to very little, so the size of the file on disk tells
    // nothing about the text inside. The import has to give up with a message of its own and must
    // not open an empty document.
    const endless = (xml: string) => xml.replace('Start', 'a'.repeat(20_000_000))
    writeFileSync(path, withRewritten(readFileSync(path), /^word\/document\.xml$/, endless))
    expect(await importFile(path)).toEqual({ markdown: '', warning: 'dialog.tooLargeForPandoc' })
  })

  // The results are patterns, because padding and markers may vary in width. Many cases concern
  // text that Markdown would misread: a line "--" after a line break would turn the text above it
  // into a heading, and "1. a" would start a list, so both need a backslash. Others check that
  // nothing appears twice, such as a caption that is also the text of its picture. A table whose
  // cells hold a bar in code or a line break stays HTML.
  test.each([
    [
      'every cell of a table',
      '<table><tr><td><code>a|b</code></td><td>c</td></tr><tr><td>d<br>e</td><td>f [1]</td></tr></table>',
      /<td><code>a&#124;b<\/code><\/td>\n<td>c<\/td>[\s\S]*\n<td>f \[1]<\/td>/,
    ],
    [
      'the title of a table once',
      '<table><caption>a</caption><tr><td><p>b<p>c</td></tr></table>',
      /^<table>(?:(?!a<)[\s\S])*<\/table>\n\na\n$/,
    ],
    [
      'the text of wrappers',
      '<div id="a"><div>b</div><div class="c">d <span id="e"></span><span class="f">g</span> <kbd>h</kbd></div></div>',
      /^b\n\nd g <kbd>h<\/kbd>\n$/,
    ],
    [
      'every picture of a figure and its caption once',
      '<figure><img src="a.png" alt="b"><img src="c.png" alt="d"><figcaption>e</figcaption></figure><div><img src="f.png" alt="g h"><p>g h</p></div>',
      /^!\[b]\(a.png\)!\[d]\(c.png\)\n\ne\n\n!\[]\(f.png\)\n\ng h\n$/,
    ],
    [
      'tasks',
      '<ul><li><input type="checkbox" checked="" disabled="">\na</li><li><label><input disabled type=checkbox>b</label></li></ul>',
      /^- +\[x] a\n- +\[ ] b\n$/,
    ],
    [
      'rows with characters that take no room',
      '<table><tr><th><del>&#8203; a</del> <u>b &#8203; c</u> <sup>d e</sup></th><th>f</th></tr><tr><td>g</td><td>h</td></tr></table>',
      /^\|.* <sup>d e<\/sup> +\| f +\|\n\|[-|]+\|\n\| g +\| h +\|\n$/,
    ],
    [
      'lines that begin like blocks',
      'Regards<br>--<br>Ann<br>1. a<br>=<ul><li><br>b</ul><p>2.<br>c<p>---',
      /^Regards {2}\n\\-- {2}\nAnn {2}\n1\\. a {2}\n\\=\n\n- +b\n\n2\\. {2}\nc\n\n\\-\\--\n$/,
    ],
    [
      'words that Markdown would read',
      '&amp;copy; (https://e.org/a_b_c). <a href="d(e">f</a>',
      /^&amp;copy; \(<https:\/\/e\.org\/a_b_c>\)\. \[f]\(d%28e\)\n$/,
    ],
    [
      'brackets, which are no formulas',
      'a [12] <a href="b">c [1]</a> <img src="d" alt="[2]">',
      /^a \\\[12] \[c \\\[1&#93;]\(b\) !\[\\\[2\\\]]\(d\)\n$/,
    ],
    [
      'formats and their ends',
      '<b>Note:</b>a <b>b&nbsp;</b>c <b>d<br><br>e</b> <code>f</code><code>g</code> <u><br>h</u>',
      /^<strong>Note:<\/strong>a \*\*b\*\*\u00a0c \*\*d {2}\n<br>e\*\* `fg` {3}\n<u>h<\/u>\n$/,
    ],
    [
      'titles with signs',
      `<a href="a" title='"b"\n c\\'>d</a> <img src="e" width="9" title='"f"'><table><tr><th><a href="g" title='"h" | i'>j</a></th></tr></table>`,
      /^\[d]\(a "&quot;b&quot; c&#92;"\) <img src="e" title="&quot;f&quot;" width="9" \/>\n\n\| \[j]\(g "&quot;h&quot; &#124; i"\) \|\n/,
    ],
    [
      'the front matter of its document',
      '<head><title>a</title></head><article><pre class="front-matter" data-lang="yaml">\nb: "*c*"\n\nd: e\n</pre>f',
      /^---\nb: "\*c\*"\n\nd: e\n---\n\nf\n$/,
    ],
    [
      'drawn formulas',
      '<span class="katex" aria-label="\\frac{a}2"><span class="katex-html">a2</span></span> <span class="katex"><span class="katex-mathml"><math><mi>b</mi></math></span><span aria-hidden="true">b</span></span><p><span class="katex-display"><span class="katex" aria-label="c"><b>c</b></span></span>',
      /^\$\\frac\{a}2\$ \$b\$\n\n\$\$\nc\n\$\$\n$/,
    ],
    [
      'the words that describe it',
      '<html lang="en"><head><meta name="viewport" content="a"><title>A | B:\n*c* [d]</title><meta name="author" content="e_f"><meta name="keywords" content="#g"></head>h',
      /^---\nauthor: e_f\nkeywords: "#g"\ntitle: "A \| B: \*c\* \[d]"\n---\n\nh\n$/,
    ],
  ])('brings %s from a page', async (_, html, markdown) => {
    const path = join(folder, 'a.html')
    writeFileSync(path, html)
    expect(await importFile(path)).toEqual({ markdown: expect.stringMatching(markdown), warning: '' })
  })

  test('names the sources that a text in LaTeX cites', async () => {
    const path = join(folder, 'a.tex')
    // The entry x stands behind a percent sign and must not appear among the sources. The entry
    // two has a label T, but text and list both use its key, so that a reader can match them.
    const sources = [
      '\\begin{thebibliography}{9}',
      '\\bibitem{one} A.',
      '% \\bibitem{x} C.',
      '\\bibitem[T]{two} B.',
    ]
    // Line breaks between the parts matter here, because a LaTeX comment runs to the end of its
    // line and would otherwise swallow the entries after it.
    writeFileSync(path, ['See \\cite[as][p.~4]{one,two}.', ...sources, '\\end{thebibliography}'].join('\n'))
    expect(await importFile(path)).toEqual({
      markdown: 'See \\[as one, two, p.\u00a04].\n\n\\[one] A.\n\n\\[two] B.\n',
      warning: '',
    })
  })

  test('brings formulas and pictures of a paper in LaTeX', async () => {
    const picture = join(folder, 'figures', 'a.png')
    mkdirSync(join(folder, 'figures'))
    // Only the address in the result is compared, so an empty file is enough. It has to exist,
    // because neither mention of the picture has an extension and ".png" must be found on the
    // disk, once from the path "figures/a" and once through the folder in graphicspath.
    writeFileSync(picture, '')
    const paper = [
      '\\documentclass{article}\\graphicspath{{figures/}}\\begin{document}\\includegraphics{figures/a} \\includegraphics{a}',
      'See \\begin{align}\\label{one} a &= \\mbox{$b$} \\\\\n- c &= 50\\% % d\n\\end{align} with $x\\mspace{6mu}y \\label{two}$ \\emph{a \\[b\\] c}\\end{document}',
    ]
    writeFileSync(join(folder, 'a.tex'), paper.join('\n\n'))
    const { markdown } = await importFile(join(folder, 'a.tex'))
    // Labels and the LaTeX comment are gone, and the align environment has become aligned inside a
    // display formula. The formula within the emphasis cannot stand there in Markdown, so "a" and
    // "c" are emphasised separately around it.
    expect(markdown).toBe(
      `![image](${picture}) ![image](${picture})\n\nSee\n\n$$\n\\begin{aligned}\n a &= \\text{\\(b\\)} \\\\\n- c &= 50\\% \\end{aligned}\n$$\n\nwith $x\\mskip{6mu}y$ *a*\n\n$$\nb\n$$\n\n*c*\n`,
    )
  })

  test('says which words of a text in LaTeX are missing', async () => {
    const path = join(folder, 'a.tex')
    const table = '\\begin{tabular}{ll}a & \\chem{b} \\end{tabular}'
    writeFileSync(
      path,
      `\\pagestyle{plain}\\maketitle\\vspace{1cm} \\ce{H2O\nb} \\unknown{\\small} \\input{c} ${table}`,
    )
    const { warning } = await importFile(path)
    expect(warning).toMatch(
      /^dialog.exportLeftOut \\ce\{H2O b}\ndialog.exportLeftOut \\chem\n\[WARNING] .* c\.tex at line/,
    )
  })

  // For Word, the end of the empty comments element is replaced by an opened element with one
  // comment in it. For ODF, the lookahead matches without consuming anything, so the annotation
  // goes in before the first end of a paragraph.
  test.each([
    ['docx', /^word\/comments\.xml$/, / \/>/, '><w:comment w:id="7" /></w:comments>'],
    ['odt', /^content\.xml$/, /(?=<\/text:p>)/, '<office:annotation><text:p>b</text:p></office:annotation>'],
  ])('says how many comments of .%s are missing', async (format, part, place, comment) => {
    const path = join(folder, `a.${format}`)
    await fromTree((await read('Start')).document, ['-t', format, '-o', path])
    const file = withRewritten(readFileSync(path), part, (xml) => xml.replace(place, comment))
    writeFileSync(path, file)
    // The text of the comment must not leak into the Markdown. The number at the end of the
    // warning is the count of comments that were found.
    expect(await importFile(path)).toEqual({ markdown: 'Start\n', warning: 'dialog.importNoComments 1' })
  })

  test('brings tables and code of LaTeX, also its own', async () => {
    // Twenty repetitions make the second column far too long for a line, so the exported table
    // uses the form with shares of the width, and the import must understand that one too. The
    // code holds braces, a backslash and a percent sign, which all mean something in LaTeX.
    const source = `|a|b|\n|-|-|\n|10|${'long words '.repeat(20)}|\n\n\`\`\`python\n# {a} \\ - %\n\`\`\``
    await fromTree(
      forTarget((await read(source)).document, 'latex', false),
      ['-s', '-t', 'latex', '-o', 'a.tex'],
      folder,
    )
    const { markdown } = await importFile(join(folder, 'a.tex'))
    // The code returns sign by sign, but its fence carries no language any more.
    expect(markdown).toMatch(/\| a +\| b +\|\n\|[-:|]+\|\n\| 10 +\| long .*\|\n\n```\n# \{a\} \\ - %\n```\n$/)

    writeFileSync(
      join(folder, 'b.tex'),
      '\\begin{tabular}{lS[table-format=2.1]} a & {b} \\\\ c & 1.5 \\end{tabular}',
    )
    expect((await importFile(join(folder, 'b.tex'))).markdown).toMatch(/\| c +\| +1\.5 \|\n$/)
  })

  test('brings formulas with bars and letters of their own', async () => {
    const path = join(folder, 'a.docx')
    // Within a cell an escaped bar is a plain bar. In the result each bar has become \vert, also
    // the one inside \text, which is split in two around it, since a bare bar could end the cell
    // of the table again.
    const { document } = await read('|$\\text{A\\|B} \\| \\text{ℒ}$|$\\|b\\|$|\n|-|-|\n')
    await fromTree(document, ['-t', 'docx', '-o', path])
    const { markdown } = await importFile(path)
    expect(markdown).toContain('$\\text{A}\\vert \\text{B}\\vert ℒ$')
    expect(markdown).toContain('$\\vert b\\vert$')
  })

  test('brings formulas with a single brace', async () => {
    const path = join(folder, 'a.docx')
    const { document } = await read('Where $\\begin{cases}1\\\\2\\end{cases}$ holds, $y$ does.')
    await fromTree(document, ['-t', 'docx', '-o', path])
    // A brace on one side only needs an invisible partner in LaTeX, which is "\right.". The words
    // after the formula show that it ends where it should and does not reach into the next one.
    expect((await importFile(path)).markdown).toMatch(/\\right\.\$ holds, \$y\$ does\.\n$/)
  })

  test('brings formulas whose names are explained where they stand', async () => {
    const path = join(folder, 'a.docx')
    await fromTree((await read('$x$')).document, ['-t', 'docx', '-o', path])
    // Moves the declaration of the namespace from the root of the document to the formula. The
    // match is taken from the unchanged text, and "$&" keeps the start of the tag in front of it.
    // Both spellings are valid XML, so the result must be the same.
    const explanation = / xmlns:m="[^"]*"/
    const file = withRewritten(readFileSync(path), /^word\/document\.xml$/, (xml) =>
      xml.replace(explanation, '').replace('<m:oMath', `$&${explanation.exec(xml)}`),
    )
    writeFileSync(path, file)
    expect((await importFile(path)).markdown).toBe('$x$\n')
  })

  test.each([
    ['what it declares', '<meta charset="shift_jis">\x93\xfa\x96\x7b', '日本\n'],
    ['its first mark', '\xff\xfe\xe5\x65', '日\n'],
    ['Windows', 'caf\xe9 \x80', 'café €\n'],
  ])('reads a page in the encoding of %s', async (_, bytes, markdown) => {
    const path = join(folder, 'a.html')
    // With latin1 each character of the string becomes exactly one byte. That makes it possible to
    // write bytes that are not valid UTF-8: FF FE is the mark of little-endian UTF-16, after which
    // E5 65 is the sign U+65E5. The byte 80 is a euro sign only in the encoding of Windows.
    writeFileSync(path, bytes, 'latin1')
    expect(await importFile(path)).toEqual({ markdown, warning: '' })
  })

  test('brings title pages and all notes from a book', async () => {
    const path = join(folder, 'a.epub')
    await fromTree((await read('Start')).document, ['-t', 'epub3', '--metadata=title:T', '-o', path])
    const mark = (id: string) => `<a epub:type="noteref" href="#${id}">${id}</a>`
    // Three kinds of notes: b is linked and becomes a real Markdown note, d is an item of a list
    // and stays there with an ordinary link to it, and g is linked from nowhere, so its text "h"
    // has to remain as a paragraph.
    const page = `<section epub:type="titlepage"><p>Title</p></section><p>a${mark('b')} c${mark('d')}</p><aside epub:type="footnote" id="b"><p>e</p></aside><ol><li epub:type="footnote" id="d">f</li></ol><aside epub:type="footnote" id="g"><p>h</p></aside>`
    const book = withRewritten(readFileSync(path), /ch001\.xhtml$/, (text) =>
      text.replace('</body>', `${page}$&`),
    )
    writeFileSync(path, book)
    const { markdown } = await importFile(path)
    expect(markdown).toMatch(/\nStart\n\nTitle\n\na\[\^1] c\[d]\(.*\)\n\n1\. +f\n\nh\n\n\[\^1]: e\n$/)
  })

  test('unpacks no picture twice, and not more than the disk can take', async () => {
    const picture = (end: string) =>
      Buffer.concat([Buffer.from('GIF89a\x01\0\x01\0\0\0\0'), Buffer.alloc(4e7), Buffer.from(end)])
    // Each string is taken apart into two letters, the name of a file and its last byte. So a.gif
    // and b.gif have the same content, and c.gif differs from them only at the very end, after
    // forty million zeros.
    for (const [name, end] of ['aa', 'ba', 'cc'])
      writeFileSync(join(folder, `${name}.gif`), picture(end ?? ''))
    const { document } = await read('![](a.gif) ![](b.gif) ![](c.gif)')
    await fromTree(document, ['-t', 'docx', '-o', 'a.docx'], folder)
    const { warning } = await importFile(join(folder, 'a.docx'))
    // The limit applies to the unpacked size. Equal pictures count once, so exactly one file is
    // written, and the pattern allows for just one picture that was not loaded.
    expect(warning).toMatch(/^dialog.exportNotLoaded media\S+gif$/)
    expect(
      readdirSync(join(folder, 'images'), { recursive: true }).filter((name) => String(name).endsWith('gif')),
    ).toHaveLength(1)
  })

  test('rewrites the files of an archive only up to a size of them all', async () => {
    const path = join(folder, 'a.docx')
    await fromTree((await read('Start')).document, ['-t', 'docx', '-o', path])
    const archive = readFileSync(path)
    const files = [...filesIn(archive)].filter(([name]) => /^word\/\w+\.xml$/.test(name))
    // The limit is measured by the sizes that the archive lists for all files matching the pattern
    // together, not for each of them.
    const size = files.reduce((sum, [, file]) => sum + file.size, 0)
    const rewritten = (most: number) => withRewritten(archive, /^word\/\w+\.xml$/, () => '<a/>', most)
    // One byte too few returns the very same buffer, not a copy and not a partly changed archive.
    // At exactly the sum the files are rewritten, so the limit itself is still allowed.
    expect(rewritten(size - 1)).toBe(archive)
    expect(filesIn(rewritten(size)).get('word/document.xml')?.read()?.toString()).toBe('<a/>')
  })

  test.skipIf(process.platform === 'win32')('gets no more memory than a document needs', async () => {
    const program = join(folder, 'pandoc')
    // Answers the question for a version with success, and fails with status 251 only if the
    // arguments begin with this memory option. Without the option it would end quietly with status
    // 0, so the expected error also proves that the option is passed, and passed first.
    writeFileSync(
      program,
      '#!/bin/sh\ncase "$*" in *--version) exit 0;; "+RTS -M1073741824 "*) exit 251;; esac',
      { mode: 0o755 },
    )
    vi.stubEnv('QUIRELLE_PANDOC', program)
    // The modules imported at the top have their own state, which may include a command found
    // earlier. After the reset, the next import loads a new copy that sees the changed
    // environment, so the order of these lines matters.
    vi.resetModules()
    const { toTree: convert } = await import('.')
    await expect(convert([], { text: 'a' })).rejects.toThrow('dialog.tooLargeForPandoc')
    vi.unstubAllEnvs()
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
    // A list shows how often a document was opened, where a single variable would hide a second
    // time.
    const opened: string[] = []
    const stop = mainEvents.on('app-open-markdown-by-id', (_, text) => void opened.push(text))
    await openPandocFile({ id: 3, page: { push } } as unknown as Page['window'], join(folder, name), folder)
    stop()
    // Only the word of the chosen file may arrive. The notice must name the other file, so that
    // the user learns that something was left out.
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
    // Plain words under the name of a Word file, so the import has to fail. The second call then
    // tests that such a file opens no document and does not throw.
    writeFileSync(join(folder, 'a.docx'), 'no document')
    await openPandocFile(window, join(folder, 'a.html'), folder)
    await openPandocFile(window, join(folder, 'a.docx'), folder)
    stop()
    // Exactly one document was opened, with the identifier of the window that asked for it, and
    // the blank in the address is encoded so that the link stays valid Markdown.
    expect(opened).toEqual([[3, '[A](b%20c.html)\n']])
    expect(window.page.push).toHaveBeenCalledTimes(1)
    const notice = { title: 'dialog.importWarning', type: 'error', message: expect.stringContaining('docx') }
    expect(window.page.push).toHaveBeenCalledWith('lv::show-notification', notice)
  })
})

/**
 * The fields of a request replace the defaults one by one. Besides them, source is Markdown or
 * HTML to be parsed into blocks, and convert takes the place of the handler when a test has loaded
 * a fresh copy of it.
 */
interface ExportCase extends Partial<PandocExportRequest> {
  readonly source?: string
  readonly convert?: typeof handlePandocExport
}

describe('an export with pandoc', () => {
  // The pair of messages around the work of an export, first true, then false. Tests that compare
  // the whole list expect the outcome after both of them.
  const WORKING = [true, false].map((isWorking) => ['lv::export-working', isWorking])

  async function exportAs(
    target: string,
    chosen: string,
    { source: written = '![a](a.png)', convert = handlePandocExport, ...more }: ExportCase = {},
  ) {
    const source = join(folder, 'notes')
    mkdirSync(source, { recursive: true })
    // Every call writes this picture again, so relative addresses like "a.png" find it beside the
    // document in the notes folder.
    writeFileSync(join(source, 'a.png'), readFileSync(LOGO))
    const pushed: unknown[][] = []
    const page = { window: {}, push: (...message: unknown[]) => void pushed.push(message) } as unknown as Page
    // The given fields are spread last, so they win: a test that passes blocks gets those, and the
    // blocks parsed from the default source are discarded.
    const request: PandocExportRequest = {
      target,
      blocks: (await read(written)).document.blocks,
      title: 'T',
      pathname: join(source, 'n.md'),
      leftOut: [],
      frontMatter: '',
      isRightToLeft: false,
      ...more,
    }
    // Requests to web addresses really go out, which the tests with a local server need. Any other
    // scheme is refused, so a file address that reached this point would count as a failed
    // download.
    const fetchFromWeb: Desktop['fetch'] = (address, options) =>
      address.startsWith('http') ? fetch(address, options) : Promise.reject(new Error('Unsupported scheme'))
    // Only the parts that an export is expected to use. The dialog answers at once with the chosen
    // name, and every question for a folder gets the temporary one.
    const desktop = {
      fetch: fetchFromWeb,
      folder: () => folder,
      dialogs: { showSave: async () => join(folder, chosen) },
    }
    await convert(desktop as unknown as Desktop, page, request)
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
    // The address is absolute, since a document without a path has no folder from which a relative
    // one could start. An RTF file has no room for a GIF, so the export succeeds and still has to
    // report the picture.
    const source = `Text ![](${join(folder, 'moving.gif')})`
    const pushed = await exportAs('rtf', 'n.rtf', { pathname, source })
    expect(pushed).toContainEqual(['lv::export-success', expect.anything()])
    const message = expect.stringContaining(join(folder, 'moving.gif'))
    expect(pushed).toContainEqual(['lv::show-notification', expect.objectContaining({ message })])
  })

  // The cases reach the same file in different spellings: directly, through links with the name of
  // a picture, percent-encoded, as an HTML entity, with a query or a zero byte before a fitting
  // extension, and with quotation marks that could confuse a search for attributes.
  test.skipIf(process.platform === 'win32').each([
    ['docx', '![x](SECRET)'],
    ['odt', '![x](../link.png)'],
    ['docx', '![x](file://SECRET?a.png)'],
    ['odt', '![x](../secret.txt%00.png)'],
    ['epub', '![x](../%73ecret.txt#a.png)'],
    ['epub', '<img src=" lead.png">'],
    ['epub', '<video poster=SECRET></video> <img alt="src=\'" src="SECRET" title="\'">'],
    ['epub', '<img src="../&#115;ecret.txt">'],
    ['latex', '![x](SECRET)'],
  ])('to %s takes nothing but images from %j', async (target, source) => {
    const secret = join(folder, 'secret.txt')
    writeFileSync(secret, 'password')
    mkdirSync(join(folder, 'notes'))
    for (const link of ['link.png', 'notes/ lead.png']) symlinkSync(secret, join(folder, link))
    mkdirSync(join(folder, 'out'))
    // A proper picture follows each case, written in the same syntax. An export that dropped all
    // pictures would otherwise pass the test.
    const text = `${source.replaceAll('SECRET', secret)}\n\n${source.startsWith('<') ? '<img src="a.png">' : '![a](a.png)'}`
    // The front matter names the file as well, under keys that pandoc knows as paths of a cover
    // and of style sheets.
    const frontMatter = `cover-image: ${secret}\ncss: ${secret}\nstylesheet: ${secret}\n`
    await exportAs(target, `out/n.${target}`, { source: text, frontMatter })
    expect([readFileSync(LOGO), readFileSync(secret)].map(isExported)).toEqual([true, false])
  })

  // With test.for the whole row arrives as one argument, which is why the function takes it apart
  // itself.
  test.for([
    ['docx', '![x](WEB/secret.png) ![a](WEB/once.png)'],
    ['epub', '<img src="WEB/secret.png"> <img src="WEB/once.png?a&amp;b">'],
    ['odt', '![x](data:image/png;base64,SECRET) ![a](data:image/png;base64,LOGO)'],
  ])('to %s loads nothing but images from %j, and names the rest', async ([target = '', source = '']) => {
    const secret = Buffer.from('<!DOCTYPE html><svg></svg> password')
    const answers = [readFileSync(LOGO)]
    const server = createServer(({ url }, response) => {
      // Every answer claims to be a PNG, so the type has to be found from the bytes. The proper
      // picture is handed out only once: a second request for the same address would get the text,
      // and the export would no longer hold the checked content.
      response.setHeader('content-type', 'image/png').end((url?.includes('once') && answers.pop()) || secret)
    }).listen(0, '127.0.0.1')
    // Port 0 lets the system choose a free port, and its number is known only after this event.
    await once(server, 'listening')
    mkdirSync(join(folder, 'out'))
    const text = source
      .replaceAll('WEB', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
      .replace('SECRET', secret.toString('base64'))
      .replace('LOGO', readFileSync(LOGO, 'base64'))
    const pushed = await exportAs(target, `out/n.${target}`, { source: text })
    server.close()
    // First the picture, which must be in the written file, then the text, which must not.
    expect([readFileSync(LOGO), secret].map(isExported)).toEqual([true, false])
    const message = expect.stringMatching(/^dialog.exportNoImage (http|data):\S+$/)
    expect(pushed).toContainEqual(['lv::show-notification', expect.objectContaining({ message })])
  })

  // Where LOGO begins with a slash, both beginnings lead to a path with two slashes in front, the
  // second one only after decoding. Such a path can name another machine on a network, so it has
  // to be reported as not loaded although the picture exists here.
  test.each(['file:///', '%2f'])('asks no other machine for the file %s…', async (start) => {
    const pushed = await exportAs('docx', 'n.docx', { source: `![](<${start}${LOGO}>)` })
    const message = expect.stringContaining(`dialog.exportNotLoaded ${start}`)
    expect(pushed).toContainEqual(['lv::show-notification', expect.objectContaining({ message })])
  })

  test.skipIf(process.platform === 'win32')('to a text takes linked images along', async () => {
    const [notes, out] = [join(folder, 'notes'), join(folder, 'out')]
    const gif = Buffer.from('GIF89a\ntouch planted')
    for (const name of ['more', 'my pictures']) mkdirSync(join(notes, name), { recursive: true })
    mkdirSync(out)
    // The name "more" is already taken in the target folder, by a link that leads back into the
    // notes. Pictures must be placed beside the document and not written through it.
    symlinkSync(notes, join(out, 'more'))
    writeFileSync(join(out, 'a.png'), 'another picture')
    for (const name of ['.profile', 'more/b 1.gif', 'my pictures/d.gif'])
      writeFileSync(join(notes, name), gif)

    const source =
      '![](a.png) ![](.profile) ![](<more/b 1.gif>) ![](my%20pictures/d.gif) ![](https://example.org/c.png)'
    // Text formats only refer to their pictures. The flag linksMedia in the message tells that the
    // file is not complete without the ones beside it.
    expect(await exportAs('rst', 'out/n.rst', { source })).toEqual([
      ...WORKING,
      ['lv::export-success', { type: 'rst', filePath: join(out, 'n.rst'), linksMedia: true }],
    ])
    const text = readFileSync(join(out, 'n.rst'), 'utf8')
    // The names are made anew: a.png was taken and gets a number, ".profile" loses its dot and
    // gains the extension that fits its content, blanks become hyphens, and folders are dropped.
    // The web address stays, because nothing was downloaded.
    expect(Array.from(text.matchAll(/image:: (.*)/g), ([, address]) => address)).toEqual([
      'a-1.png',
      'profile.gif',
      'b-1.gif',
      'd.gif',
      'https://example.org/c.png',
    ])
    // The whole folder is compared, so a leftover temporary file would be noticed. Sorting is
    // needed since the order of the entries is not guaranteed.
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

  test.skipIf(process.platform === 'win32')(
    'to a text beside its document copies whole paths, once',
    async () => {
      const notes = join(folder, 'notes')
      for (const name of ['b.png', 'c d.png']) writeFileSync(join(folder, name), readFileSync(LOGO))
      const data = `data:image/png;base64,${readFileSync(LOGO, 'base64')}`
      // Relative addresses remain right when the export lies beside the document, so those two
      // pictures are not copied. An absolute path, a file address and embedded data would not
      // survive a move, and each of them gets a copy.
      const source = `![](a.png) ![](../b.png) ![](${folder}/b.png) ![](file://${folder}/c%20d.png) ![](${data})`
      // The second export finds its own copies from the first. It has to use them again: new names
      // such as b-1.png would pile up with each export.
      for (let count = 0; count < 2; count++) {
        await exportAs('latex', 'notes/n.tex', { source })
        const tex = readFileSync(join(notes, 'n.tex'), 'utf8')
        expect(
          Array.from(tex.matchAll(/includegraphics(?:\[.*?\])?\{([^}]+)\}/g), ([, address]) => address),
        ).toEqual(['a.png', '../b.png', 'b.png', 'c-d.png', 'image.png'])
        expect(readdirSync(notes).sort()).toEqual(['a.png', 'b.png', 'c-d.png', 'image.png', 'n.tex'])
      }
    },
  )

  test('is described by its front matter, which gives no orders', async () => {
    // Title, author, language and abstract are content and should arrive, but as text: the \input
    // in them has to be printed, not carried out. Links and pictures in the abstract keep only
    // their words. The last entries would choose a class, a font and lines of the preamble, and
    // none of them may show up.
    const frontMatter = [
      'title: A & \\\\input{x}\nauthor: [Ann, {name: B_o_b}]\nlang: de',
      'abstract: "*a [`b`](evil)* $n=3$ $\\\\input{x}$ ![c](evil)"',
      'documentclass: ./evil\nfontfamily: evil\nheader-includes: \\\\input{evil}',
    ]
    await exportAs('latex', 'n.tex', { frontMatter: frontMatter.join('\n') })
    const tex = readFileSync(join(folder, 'n.tex'), 'utf8')
    expect(tex).toContain('\\title{A \\& \\textbackslash input\\{x\\}}\n\\author{Ann \\and B\\_o\\_b}')
    expect(tex).toContain('\n\\emph{a b} \\(n=3\\) \\texttt{\\textbackslash{}input\\{x\\}} c\n')
    expect(tex).toContain('ngerman')
    expect(tex).not.toContain('evil')
  })

  // Each target has its own signs that a plain text may contain by accident. Org recognises
  // emphasis only at the edge of words, so bold within Chinese text needs invisible spaces around
  // it, while a literal "+b c+" needs them so as not to be struck through. Where no such sign
  // helps, an entity is written, or an option at the top switches the rule off, as for "a_b". The
  // expected text is a string, so it has to occur somewhere in the file and need not be all of it.
  test.each([
    ['rst', 'a **b *c* d** [`e`](f)\n\n\\- g::', 'a **b c d** `e <f>`__\n\n\\- g\\::\n'],
    ['rst', `|a|\n|-|\n|${'x'.repeat(80)}|`, 'x'.repeat(80)],
    [
      'org',
      '你**好**！ `a=b`\n\n|a|\n|-|\n|`b\\|c`|',
      '你\u200b*好*\u200b！ ~a=b~\n\n| a         |\n|-----------|\n| b\\vert{}c |\n',
    ],
    ['org', 'a_b', '#+options: ^:{} -:nil\na_b\n'],
    ['textile', '你**好**！', '你[*好*]！\n'],
    ['textile', '[a](b)、c **[d](e)**。', '["a":b]、c [*["d":e]*]。\n'],
    ['textile', '*(a)b* [[c] d](e) f', '_&#40;a)b_ "&#91;c] d":e f\n'],
    ['rst', '<h1>a<br><br>b</h1>', 'a b\n===\n'],
    ['rst', '$$a$$\n\n> b', '\n..\n\n   b'],
    ['mediawiki', '\\# a', '<nowiki/># a\n'],
    ['rst', 'C:\\Users\\anna *~~a~~*', 'C:\\\\Users\\\\anna \\ :strike:`a`'],
    ['rst', '1. a\n   ```\n   b\n   ```\n\n   ---\n\n   c', '1. a\n\n   ::\n\n      b\n\n   c\n'],
    ['rst', 'a\n\n```\n```\n\nb', 'a\n\nb\n'],
    ['latex', '```\na\n```', '\\fvset{breaklines,'],
    [
      'latex',
      `# "a"\n\n'b c' it's \\<<`,
      "\\section{\\textquotedbl{}a\\textquotedbl{}}\\label{a}}\n\n\\textquotesingle{}b c\\textquotesingle{} it's \\textless{}\\textless{}\n",
    ],
    ['latex', 'a 5\u2006g', '\na 5\\,g\n'],
    ['latex', '$$\\begin{align}a&=b\\end{align}$$', '\n\\begin{align}a&=b\\end{align}\n'],
    ['latex', '$$x\\begin{align*}a\\end{align*}$$', '\\[x\\begin{aligned}a\\end{aligned}\\]'],
    ['latex', '$\\R 5\\% % b$', '\\(\\mathbb{R} 5\\%\\)'],
    ['latex', '$v_{ср}+x_й$', '\\(v_{{\\text{ср}}}+x_{\\text{й}}\\)'],
    ['latex', '$30^\\degree$', '\\(30^\\circ\\)'],
    ['latex', '$\\plim\\Beta$', '\\(\\operatorname*{plim}\\mathrm{B}\\)'],
    ['rtf', '$\\operatorname*{arg\\,max} b$', 'arg\\u8198?max'],
    ['latex', '$\\mathbb{1}$', '\\mathds1'],
    ['latex', '$µ_\\AA\\text{µm}$', '\\({\\text{µ}}_{\\text{Å}}\\text{µm}\\)'],
    ['latex', '$\\llbracket p$', '\\providecommand\\llbracket'],
    ['rtf', '$\\Ket{a_{b_{c}}} {\\rm d x} \\S$', '\\u10217?dx\\u167?'],
    ['latex', 'a ![b](a.png)', 'a \\hfil\\allowbreak\\hfilneg{}\\includegraphics'],
    ['latex', '$\\cancel{a}$', '\\usepackage{cancel}'],
    ['rtf', 'a[^1]\n\n[^1]:\n    |b|c|\n    |-|-|\n    |d|e|', 'b\\tab c\\par}'],
    ['rst', '- # a\n  > b', 'rubric:: a\n      :name: a\n\n   ..\n\n      b'],
    ['textile', '1. a\n   ```\n   b\n   ```', '<li><p>a</p>\n\nbc. b\n\n'],
    ['textile', '$n!/k!$', '<notextile><span class="math">n!/k!</span></notextile>\n'],
    ['textile', '- > a', '<li><blockquote>\n<p>a</p>\n</blockquote></li>'],
    ['textile', '```\na\n\n<b>\n```', '<pre><code>a\n&#10;&#60;b&#62;</code></pre>'],
    ['textile', 'a\\\n\\# b[1] `c|d`', '\u200b# b&#91;1] <notextile><code>c&#124;d</code></notextile>\n'],
    ['org', 'In /usr/bin/ or {{{a}}}…', 'In \\slash{}usr/bin/ or {\u200b{{a}}}…'],
    ['org', 'a +b c+', 'a \u200b+\u200bb c+'],
    ['org', '> > a\n>\n> - # b', '\n  a\n\n  - <<b>>\u200b*b*\u200b\n#+end_quote\n'],
    ['org', '```\n* a\n```', '#+begin_example\n,* a\n#+end_example\n'],
    ['mediawiki', "\\[[a]] ''b''", "[<nowiki/>[a]] '<nowiki/>'b'<nowiki/>'\n"],
    ['mediawiki', "l'*a* `[[b]]`", "l'<nowiki/>''a'' <code>[<nowiki/>[b]]</code>\n"],
    [
      'mediawiki',
      '|a!!b|\n|-|\n|**c \\| d** [e\\|f](g) `h\\|i`|',
      "\n! a!&#33;b\n|-\n| '''c &#124; d''' [[g|e&#124;f]] <code>h&#124;i</code>\n",
    ],
    ['mediawiki', '[![b](a.png) c](d) ![e](//f.org)', '[[File:a.png|link=d|b]][[d| c]] [https://f.org e]\n'],
    ['org', '[![b](a.png)](%C3%A9%20c)', '[[file:é c][file:a.png]]\n'],
    [
      'org',
      '<p><a id="a"></a><a href="#a">b</a> <a href="#none">c</a> <a href="#d">d</a><h1>d</h1>',
      '\n<<a>>[[a][b]] c [[#d][d]]\n',
    ],
    [
      'org',
      '$a$ **=b=** *c/ d* \\[fn:e\\]',
      '\\(a\\) *\\zwnj{}\u200b=\u200bb=* /c\\slash{} d/ [\u200bfn:e]\n',
    ],
    ['org', '# COMMENT a :bc:', '* \u200bCOMMENT a :bc:\u200b\n'],
  ])('to %s keeps the meaning of %j', async (target, source, text) => {
    // The name always ends in .txt, so the format must follow from the target and not from the
    // extension.
    await exportAs(target, 'n.txt', { source })
    expect(readFileSync(join(folder, 'n.txt'), 'utf8')).toMatch(text)
  })

  // The script of the text decides about the main font and the language, and some scripts also
  // need another LaTeX program, named in the first comment. Single signs that the font lacks are
  // declared one by one: in "450 ₺, 12 €" that concerns only the lira sign, and the euro sign is
  // left as it is.
  test.each([
    ['Привет', ['\\setmainfont[]{Liberation Serif}', '{russian}']],
    ['Text with α', ['\\setmainfont[]{Liberation Serif}', '{english}']],
    ['مرحبا', ['% !TeX program = lualatex', '\\setmainfont[Script=Arabic]{Amiri}', '{arabic}']],
    ['नमस्ते', ['% !TeX program = xelatex', '{FreeSerif}', '{hindi}']],
    ['✓ $π$', ['% !TeX program = xelatex', '\\anysign{✓}']],
    ['450 ₺, 12 €', ['\\anysign{₺}', '12 €']],
    ['−1.8 H₂O', ['% !TeX program = xelatex', '\\anysign{−}', '\\newunicodechar{₂}']],
    ['$5\\ \\mathrm{k\\Omega}$', ['\\unimathsetup{mathrm=sym}']],
    ['你好', ['% !TeX program = xelatex', '\\setCJKmainfont[AutoFakeBold,AutoFakeSlant]{SimSun}']],
  ])('to latex names fonts that hold %j', async (source, settings) => {
    await exportAs('latex', 'n.tex', { source })
    const tex = readFileSync(join(folder, 'n.tex'), 'utf8')
    for (const setting of settings) expect(tex).toContain(setting)
  })

  test('to latex has no code in a note that a heading or bold text would run', async () => {
    // The note sits inside bold text, so in LaTeX its content is part of an argument. A verbatim
    // environment does not work there, and the \input within the code would be executed, so the
    // code must be written in another, escaped form.
    await exportAs('latex', 'n.tex', {
      source: '**a[^1]**\n\n[^1]: b\n\n    ```\n    \\input{c}\n    d\n    ```',
    })
    expect(readFileSync(join(folder, 'n.tex'), 'utf8')).not.toMatch(/begin\{verbatim|\\input\{c/)
  })

  test.runIf(hasLatex)('to latex loses no sign', async () => {
    const source = 'Fell to −1.8 °C, x ≤ 5; H₂O, 10⁻³, 5′ ∈ ℝ, ⅓ `├─ ≥` $30° × 2 ≤ −3$'
    await exportAs('latex', 'n.tex', { source })
    // The mode without stops keeps LaTeX from waiting for an answer after an error. It may then
    // still write a PDF, so the output is also searched for lines that begin with "!" and for
    // signs that were not set up.
    const { stdout } = spawnSync('pdflatex', ['-interaction=nonstopmode', 'n.tex'], { cwd: folder })
    expect(stdout.toString()).toContain('Output written')
    expect(stdout.toString()).not.toMatch(/^!|not set up|invalid in math mode/m)
  })

  test('to epub links only what a reader of the book can reach', async () => {
    const source = '# A\n\n[a](#a) [b](#b) [c](c.md) [d](//e.org) [f](mailto:f@e.org)'
    await exportAs('epub', 'n.epub', { source, title: 'A' })
    const page =
      filesIn(readFileSync(join(folder, 'n.epub')))
        .get('ch001.xhtml')
        ?.read()
        ?.toString() ?? ''
    // The links to #b and to c.md are gone, since no heading b exists and the other file is not in
    // the book. An address without a scheme would have no base inside a book, so it gets https.
    expect(Array.from(page.matchAll(/<a href="([^"]*)/g), ([, address]) => address)).toEqual([
      'ch001.xhtml#a',
      'https://e.org',
      'mailto:f@e.org',
    ])
  })

  // Gives an empty text if the archive has no such file, so that a test fails at its comparison
  // and not with a TypeError.
  const fileOf = (name: string, path: string) =>
    filesIn(readFileSync(join(folder, name)))
      .get(path)
      ?.read()
      ?.toString() ?? ''

  test('to epub names every heading once, also the first below a text', async () => {
    // The text before the first heading becomes a chapter of its own, so the headings follow in
    // the second file. The title equals the first heading, which must neither add a second entry
    // nor put a heading above the text in the first file.
    await exportAs('epub', 'n.epub', { source: 'b\n\n# A\n\n## C', title: 'A' })
    const [contents = ''] = /<nav epub:type="toc".*?<\/nav>/s.exec(fileOf('n.epub', 'nav.xhtml')) ?? []
    expect(Array.from(contents.matchAll(/<a href="([^"]*)">([^<]*)/g), ([, ...link]) => link)).toEqual([
      [expect.stringMatching(/ch002\.xhtml#a$/), 'A'],
      [expect.stringMatching(/ch002\.xhtml#c$/), 'C'],
    ])
    expect(fileOf('n.epub', 'ch001.xhtml')).not.toMatch(/<h\d/)
  })

  // A formula in an ODF file carries a second version in the language of Writer's formula editor.
  // Names and signs that this language would not show as they are stand in quotation marks there.
  // An operator such as "=" needs something on both sides, so "{}" fills the gap in "alignl {{} =
  // b}" and after a lone "int".
  test.each([
    ['\\frac{a}{2} - k', '{{a} over {2}} - k'],
    ['A \\setminus \\{B\\}', 'A "∖" "{" B "}"'],
    ['\\vec{F} \\overline{AB}', '{vec {F}} {overline {{A B}}}'],
    ['\\begin{aligned}a &= b\\end{aligned}', 'matrix {alignr {a} # alignl {{} = b}}'],
    ['\\begin{cases}a\\end{cases}', 'left lbrace {matrix {alignl {a}}} right none'],
    ['(a, b] \\cong f(x)', '"(" a "," b "]" ` "≅" ` f {( x )}'],
    ['\\left( \\frac{a}{b} \\right]', 'left ( {{{a} over {b}}} right ]'],
    ['n\\log n\\text{ "if"}', 'n ` "log" ` n {` "”if”"}'],
    ['\\sum_{i=1}^n i^* = \\int', 'sum _ {{i = 1}} ^ {n} {i} ^ {"*"} = int {}'],
    ['\\R \\tag{1}', '"ℝ" ~~~~ "(1)"'],
    ['\\mathrm{kg} \\stackrel{!}{=}', '"kg" ` "=" csup {"!"} `'],
  ])('to odt writes $%s$ such that Writer shows every sign', async (formula, shown) => {
    await exportAs('odt', 'n.odt', { source: `$${formula}$` })
    const [, text] = /"StarMath 5.0">([^<]*)/.exec(fileOf('n.odt', 'Formula-0/content.xml')) ?? []
    expect(text).toContain(shown)
  })

  // The last number turns the unit of each format into points: 12,700 English Metric Units or 20
  // twips make one point, and the ODF file already uses points.
  test.each([
    ['docx', 'word/document.xml', /<a:ext cx="(\d+)" cy="(\d+)"/g, 12_700],
    ['odt', 'content.xml', /svg:width="([\d.]+)pt" svg:height="([\d.]+)pt"/g, 1],
    ['rtf', '', /\\picwgoal(\d+)\\pichgoal(\d+)/g, 20],
  ])(
    'to %s has pictures that fit the page and the cells of tables, in their shape',
    async (target, path, size, unit) => {
      // Overwrites width and height in the header of the PNG, which stand there as big-endian
      // numbers at bytes 16 and 20. So the small logo claims any size, and no large pictures are
      // needed.
      const picture = (width: number, height: number) => {
        const bytes = readFileSync(LOGO)
        bytes.writeUInt32BE(width, 16)
        bytes.writeUInt32BE(height, 20)
        return `<img src="data:image/png;base64,${bytes.toString('base64')}">`
      }
      const table = `<table><tr><td>${picture(1200, 600)}</td><td>a</td></tr></table>`
      await exportAs(target, 'n.file', {
        source: `${table}<p>${picture(1200, 600)}${picture(600, 1200)}${picture(90, 60)}</p>`,
      })
      const text = path ? fileOf('n.file', path) : readFileSync(join(folder, 'n.file'), 'latin1')
      const sizes = Array.from(text.matchAll(size), ([, width = '', height = '']) => [
        +width / unit,
        +height / unit,
      ])
      // The order follows the document: the picture in the table, then the three in the paragraph.
      // The ratios 1200/600, 1200/600, 600/1200 and 90/60 have to survive the shrinking.
      expect(sizes.map(([width = 0, height = 0]) => Math.round((width / height) * 10) / 10)).toEqual([
        2, 2, 0.5, 1.5,
      ])
      // The table has two columns, and 216 is half of the 432 points that are allowed for a
      // picture outside a table.
      expect(sizes[0]?.[0]).toBeLessThan(216)
      expect(Math.max(...sizes.map(([width = 0]) => width))).toBeLessThan(432)
      expect(Math.max(...sizes.map(([, height = 0]) => height))).toBeLessThan(600)
    },
  )

  test('to epub lets no picture and no code run out of the page', async () => {
    await exportAs('epub', 'n.epub', { source: 'a' })
    expect(fileOf('n.epub', 'stylesheet1.css')).toMatch(/pre-wrap !important;.*max-width: 100%;/s)
  })

  test('to odt highlights what the document highlights', async () => {
    await exportAs('odt', 'n.odt', { source: '<p><mark>a</mark></p>' })
    // The style has to be defined with its colour before the text uses it. A span that names an
    // unknown style would look like ordinary text.
    expect(fileOf('n.odt', 'content.xml')).toMatch(
      /style:name="Mark".*#ffff00.*<text:span text:style-name="Mark">a<\/text:span>/s,
    )
  })

  test.each([
    ['odt', 'content.xml', /rel-column-width="(\d+)/g],
    ['docx', 'word/document.xml', /gridCol w:w="(\d+)/g],
  ])('to %s gives each column of a table the room that its text needs', async (target, path, width) => {
    await exportAs(target, 'n.file', { source: '|a|b|\n|-|-|\n|12|some more words than in the other|' })
    const [first = 0, second = 0] = Array.from(fileOf('n.file', path).matchAll(width), ([, length]) =>
      Number(length),
    )
    // Only the proportion is compared, since the two formats count widths in different units.
    expect(second / first).toBeGreaterThan(4)
  })

  test('to docx has tables as wide as they need to be, up to the width of the page', async () => {
    const days = '|Breakfast|Monday|Tuesday|Wednesday|Thursday|Friday|Saturday|'
    await exportAs('docx', 'n.docx', { source: `|a|b|\n|-|-|\n\n${days}\n${'|-'.repeat(7)}|` })
    const widths = fileOf('n.docx', 'word/document.xml').matchAll(/<w:tblW w:type="pct" w:w="([\d.]+)/g)
    // Word stores a width in percent as fiftieths of a percent, so 5000 stands for the full width.
    // The small table has to stay below a fifth of it, and the one with seven columns has to fill
    // it.
    const [small = 0, large] = Array.from(widths, ([, width]) => Number(width) / 50)
    expect(small).toBeLessThan(20)
    expect(large).toBeCloseTo(100, 0)
  })

  test('to latex keeps tables on the paper', async () => {
    // Exports a table with empty rows below its head and collects the shares of the line width
    // that its columns get. No shares means that the columns keep their natural width, and shares
    // that add up to 1 fill the line exactly.
    const written = async (cells: readonly string[]) => {
      const source = `|${cells.join('|')}|\n|${'-|'.repeat(cells.length)}`
      await exportAs('latex', 'n.tex', { source })
      const tex = readFileSync(join(folder, 'n.tex'), 'utf8')
      const shares = Array.from(tex.matchAll(/\\real\{([\d.]+)/g), ([, share]) => Number(share))
      return { tex, count: shares.length, sum: shares.reduce((sum, share) => sum + share, 0) }
    }
    expect((await written(['short', 'b'])).count).toBe(0)
    expect(await written(['long words '.repeat(20), 'b'])).toMatchObject({
      count: 2,
      sum: expect.closeTo(1, 2),
    })
    const names = 'Name,Department,Responsibility,Communications,Telephone,Remarks that go on and on'.split(
      ',',
    )
    const wide = await written(names)
    expect(wide).toMatchObject({ count: 6, sum: expect.closeTo(1, 2) })
    expect(wide.tex).toContain('margin=1in')
    // Thirteen columns are too many for narrower margins alone. Smaller type, places for hyphens
    // within words and a possible break before code have to help as well.
    const { tex } = await written([...names, ...names, '`internationalisation`'])
    for (const part of [/\\scriptsize/, /[a-z]\\-[a-z]/, /\}\\allowbreak\{\}\\texttt/])
      expect(tex).toMatch(part)
  })

  test('to odt leaves no table where Writer shows none', async () => {
    const table = (name: string) => `<table><tr><td>${name}</td></tr></table>`
    // Tables stand in a nested list and in a quotation within an item, and text follows the first
    // one in the same item. The list begins with 4, so a wrong restart of the numbers after an
    // interruption would show.
    const source = `<ol start="4"><li>a<ul><li>b${table('c')}d</li><li>e</li></ul></li><li><blockquote>f${table('g')}</blockquote></li><li>h</li></ol>`
    await exportAs('odt', 'n.odt', { source })
    const { document } = await toTree(['-f', 'odt', join(folder, 'n.odt')])
    const lists = ['BulletList', 'OrderedList']
    expect(
      findAll(
        document.blocks.filter(({ t }) => lists.includes(t)),
        'Table',
      ),
    ).toEqual([])
    // Reading the file back gives each letter once and in the old order, so moving the tables out
    // of the lists neither lost nor shifted anything. The list is now in pieces that start at 4, 5
    // and 6, which keeps the numbers the reader saw.
    expect(findAll(document, 'Str').map(({ c }) => c)).toEqual([...'abcdefgh'])
    expect(findAll(document, 'OrderedList').map(({ c: [[start]] }) => start)).toEqual([4, 5, 6])
  })

  // The blocks are built by hand, because a request could contain nodes that no reader produces,
  // such as a line break inside a word. One case uses 72 equal signs, which fill a line at
  // pandoc's default width: the following words would move to the start of the next line and
  // become a directive there. Each pattern describes what must not occur in the written file.
  test.for<[target: string, blocks: PandocExportRequest['blocks'], directive: RegExp]>([
    ['rst', [paragraph('.', '. include:: x')], /^\.\. include/m],
    [
      'rst',
      [{ t: 'Header', c: [1, ['a\n\n.. include:: x', [], []], [text('.. include:: x')]] }],
      /^\.\. inc/m,
    ],
    // Its readers end lines at more characters than others.
    [
      'rst',
      [paragraph('a\n\u2028\u0085.. include:: x'), code('b\b\n\u2029.. include:: x')],
      /[\b\x85\u2028\u2029]|^\.\. inc/m,
    ],
    ['rst', [paragraph('javascript:_=run()')], /javascript:/],
    ['org', [code('#+end_example')], /^#\+end_example\n#\+end/m],
    ['org', [paragraph('[[elisp:(x)]] @', '@html:<b>')], /elisp:|@@/],
    ['mediawiki', [paragraph('{{x}}')], /{{/],
    [
      'rst',
      [{ t: 'Para', c: [{ t: 'Math', c: [{ t: 'InlineMath' }, 'x\n=========\n.. include:: x'] }] }],
      /^\.\. include/m,
    ],
    [
      'rst',
      [
        {
          t: 'Para',
          c: [text('a'), { t: 'Space' }, text('='.repeat(72)), { t: 'Space' }, text('.. include:: x')],
        },
      ],
      /^=+$/m,
    ],
    ['org', [{ t: 'Para', c: [{ t: 'Math', c: [{ t: 'DisplayMath' }, 'x\n * y'] }] }], /^\*/m],
    ['org', [paragraph('#+INCLUDE: x')], /^#\+INC/m],
    ['org', [paragraph('a \\input{/etc/passwd}')], /\\input/],
    ['org', [paragraph('\\(^^5cinput{/etc/passwd}\\)')], /\\\(|\^\^/],
    [
      'org',
      [{ t: 'Para', c: [{ t: 'Link', c: [PLAIN, [text('b')], ['c][d]] [[elisp:(e)', '']] }] }],
      /\[\[elisp/,
    ],
    [
      'mediawiki',
      [{ t: 'Para', c: [{ t: 'Link', c: [PLAIN, [text('b')], ['https://c.d/]]{{x}}', '']] }] }],
      /{{x/,
    ],
    ['mediawiki', [code('a', '"><script>')], /<script>/],
    ['mediawiki', [code('</syntaxhighlight>{{x}}')], /<\/syntaxhighlight>{{/],
    ['mediawiki', [{ t: 'RawBlock', c: ['mediawiki', '{{x}}'] }], /^{{x/m],
    ['latex', [{ t: 'Para', c: [{ t: 'Math', c: [{ t: 'InlineMath' }, '\\input{x}'] }] }], /\\input\{x/],
    ['latex', [{ t: 'Para', c: [{ t: 'RawInline', c: ['latex', '\\input{x}'] }] }], /\\input\{x/],
    [
      'epub',
      [{ t: 'Para', c: [{ t: 'Link', c: [PLAIN, [text('a')], ['javascript:run()', '']] }] }],
      /javascript/,
    ],
  ])('to %s has no directive from %j', async ([target, blocks, directive]) => {
    await exportAs(target, 'n.txt', { blocks })
    expect(readFileSync(join(folder, 'n.txt'), 'utf8')).not.toMatch(directive)
  })

  test.skipIf(process.platform === 'win32')('that fails says why and leaves the old file', async () => {
    const program = join(folder, 'pandoc')
    // If its last argument is an absolute path, the script writes half a file there. Then it
    // complains and fails, which imitates a pandoc that breaks off in the middle of its output.
    writeFileSync(
      program,
      '#!/bin/sh\nfor last; do :; done\ncase $last in /*) echo half > "$last";; esac\necho "<b> is bad" >&2\nexit 3\n',
      { mode: 0o755 },
    )
    writeFileSync(join(folder, 'old.docx'), 'old')
    vi.stubEnv('QUIRELLE_PANDOC', program)
    vi.resetModules()
    // A fresh copy of the handler is needed so that it looks for pandoc again and finds the
    // script. The copy imported at the top may remember the real one.
    const { handlePandocExport: convert } = await import('../exports/pandocExport')
    const notice = { title: 'editor.export.failed Word (.docx)', type: 'error', message: '<b> is bad' }
    expect(await exportAs('docx', 'old.docx', { convert })).toEqual([
      ...WORKING,
      ['lv::show-notification', notice],
    ])
    vi.unstubAllEnvs()
    // The old file is unchanged, so unfinished output must never go straight to the chosen path.
    // The list of the folder shows that no partial file stayed behind either.
    expect(readFileSync(join(folder, 'old.docx'), 'utf8')).toBe('old')
    expect(readdirSync(folder).sort()).toEqual(['notes', 'old.docx', 'pandoc'])
  })
})
