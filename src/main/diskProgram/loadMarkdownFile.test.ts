/*
 * Writes Markdown files to a temporary folder, loads them and mostly saves them again, to check
 * that a file nobody edited keeps its bytes. What `loadMarkdownFile` returns serves as the save
 * format too, so a wrong guess about encoding or line ends shows up in the bytes written back.
 * Other tests cover what is refused: files that are too large, texts that an encoding cannot hold,
 * and paths from the command line that cannot become a document.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import iconv from 'iconv-lite'
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import type { SaveFormat } from '#common/applicationState/records'
import { ENCODING_NAME_MAP, type EncodingId } from '#common/encoding'
import { adjustTrailingNewlines } from '#common/filesystem/markdownFile'
import { failingInWords } from '../filesystem/failureWords'
import { encodeMarkdown } from '../filesystem/markdown'
import { setLanguage } from '../i18n'
import { loadCliMarkdownFile, loadMarkdownFile } from './loadMarkdownFile'
import { writeFile } from './writeFile'

let folder: string
let path: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  path = join(folder, 'note.md')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/**
 * Unless a test says otherwise: no byte order mark, line feeds, and no conversion of line ends.
 */
const format = (encoding: string, more: Partial<SaveFormat> = {}): SaveFormat => ({
  encoding: { encoding, isBom: false },
  lineEnding: 'lf',
  adjustLineEndingOnSave: false,
  trimTrailingNewline: 2,
  ...more,
})

const WESTERN = 'Übermäßig schöne Straßen führen zum Café, où les élèves mangent des crêpes.'
const BALTIC = 'Visi žmonės gimsta laisvi ir lygūs savo orumu ir teisėmis.'
const RUSSIAN = 'Все люди рождаются свободными и равными в своем достоинстве.'
const CHINESE = '人人生而自由，在尊严和权利上一律平等。'
const TRADITIONAL = '人人生而自由，在尊嚴和權利上一律平等。'
const ARABIC = 'يولد جميع الناس أحرارا متساوين في الكرامة والحقوق.'
const GREEK = 'Όλοι οι άνθρωποι γεννιούνται ελεύθεροι και ίσοι.'
const HEBREW = 'כל בני האדם נולדו בני חורין ושווים בערכם ובזכויותיהם.'
const TURKISH = 'Bütün insanlar hür, haysiyet ve haklar bakımından eşit doğarlar.'

/** What somebody would write in each encoding. */
const TEXTS: Readonly<Record<EncodingId, string>> = {
  utf8: `${GREEK} 😀`,
  utf16be: `${CHINESE} 😀`,
  utf16le: `${CHINESE} ${RUSSIAN}`,
  utf32be: WESTERN,
  utf32le: `${CHINESE} 😀`,
  ascii: WESTERN,
  latin3: 'Ĉiuj homoj estas denaske liberaj kaj egalaj laŭ digno.',
  iso885915: `${WESTERN} 5 €`,
  cp1252: `${WESTERN} „5 €“`,
  arabic: ARABIC,
  cp1256: ARABIC,
  latin4: BALTIC,
  cp1257: BALTIC,
  iso88592: 'Příliš žluťoučký kůň úpěl ďábelské ódy.',
  windows1250: 'Wszyscy ludzie rodzą się wolni i równi — „godność”.',
  cp866: RUSSIAN,
  iso88595: RUSSIAN,
  koi8r: RUSSIAN,
  koi8u: 'Всі люди народжуються вільними і рівними у своїй гідності. Ґанок.',
  cp1251: RUSSIAN,
  iso885913: BALTIC,
  greek: GREEK,
  cp1253: GREEK,
  hebrew: HEBREW,
  cp1255: HEBREW,
  latin5: TURKISH,
  cp1254: TURKISH,
  gb2312: CHINESE,
  gb18030: `${CHINESE} 😀`,
  gbk: CHINESE,
  big5: TRADITIONAL,
  big5hkscs: TRADITIONAL,
  shiftjis: 'すべての人間は、生まれながらにして自由である。',
  eucjp: 'すべての人間は、生まれながらにして自由である。',
  euckr: '모든 인간은 태어날 때부터 자유로우며 동등하다.',
  latin6: 'Buot olbmot leat riegádan friddjan. Čáppa Sámi giella, þú og ég.',
}

/** A short text in one of these is taken for a neighbour's, which has other letters in a few places. */
const LOOKALIKES = ['latin3', 'iso885915', 'latin4', 'iso88592', 'cp866', 'latin6']

/**
 * The text is encoded before `writeFile` is called, so a text that its encoding cannot hold throws
 * while the disk is still untouched.
 */
async function writeMarkdownFile(pathname: string, text: string, saveFormat: SaveFormat): Promise<void> {
  await writeFile(pathname, encodeMarkdown(text, saveFormat))
}

test('a file over which a page would hang is refused before it is read', async () => {
  writeFileSync(path, '')
  // Truncating to a larger size lengthens the empty file to 100 MiB without writing that much
  // here. The limit is 64 MiB.
  truncateSync(path, 100 * 1024 ** 2)
  await expect(loadMarkdownFile(path, { lineEnding: 'lf' })).rejects.toMatchObject({ code: 'EFBIG' })
})

describe('every encoding that can be chosen', () => {
  // The names come from the map itself, and `TEXTS` is a record over the same ids, so a new
  // encoding needs a sample text.
  test.each(Object.keys(ENCODING_NAME_MAP) as EncodingId[])('%s', async (encoding) => {
    const text = `# ${TEXTS[encoding]}\n\nand more\n`
    await writeMarkdownFile(path, text, format(encoding))
    const bytes = readFileSync(path)
    // A second decoder confirms the bytes, so that an error shared by encoding and loading cannot
    // hide. The sample for `ascii` has umlauts and accents, which are expected as Latin 1.
    expect(iconv.decode(bytes, encoding === 'ascii' ? 'iso88591' : encoding)).toBe(text)

    const loaded = await loadMarkdownFile(path, { lineEnding: 'lf' })
    expect(loaded.isLossy).toBe(false)
    // This holds in both directions: a lookalike must be misread. If detection learns to tell one
    // apart, this fails until its name leaves `LOOKALIKES`.
    expect(loaded.markdown === text).toBe(!LOOKALIKES.includes(encoding))
    await writeMarkdownFile(path, loaded.markdown, loaded)
    // Even a text read in a neighbour's encoding must give back the same bytes when saved in that
    // encoding.
    expect(readFileSync(path)).toEqual(bytes)
  })

  test.each(['utf8', 'utf16le', 'utf16be', 'utf32le', 'utf32be'])('%s with a mark', async (encoding) => {
    // The empty text leaves a file with nothing but the mark. The last text starts with a mark
    // character of its own, so loading must strip one and keep the other.
    for (const text of ['', 'Café 😀 中文\n', '\uFEFFmark']) {
      await writeMarkdownFile(path, text, format(encoding, { encoding: { encoding, isBom: true } }))
      const loaded = await loadMarkdownFile(path, { lineEnding: 'lf' })
      expect(loaded).toMatchObject({ markdown: text, encoding: { encoding, isBom: true }, isLossy: false })
    }
  })
})

describe('a file that is opened and saved again', () => {
  const cr = '\r'.charCodeAt(0)
  const lf = '\n'.charCodeAt(0)

  // `trimTrailingNewline` follows from how the text ends: 0 for "a", 1 for "a\n", 2 for "a\n\n"
  // and 3 for an empty file.
  test.each([
    ['an empty file', '', { markdown: '', lineEnding: 'lf', trimTrailingNewline: 3 }],
    ['one line', 'a', { markdown: 'a', trimTrailingNewline: 0 }],
    ['a line end', 'a\n', { markdown: 'a\n', trimTrailingNewline: 1 }],
    ['two line ends', 'a\n\n', { markdown: 'a\n\n', trimTrailingNewline: 2 }],
    ['nothing but a line end', '\n', { markdown: '\n', trimTrailingNewline: 2 }],
    ['a line end at the start', '\na', { markdown: '\na', lineEnding: 'lf' }],
    ['Windows line ends', 'a\r\nb\r\n', { markdown: 'a\nb\n', lineEnding: 'crlf', trimTrailingNewline: 1 }],
    ['lone returns', 'a\rb\r', { markdown: 'a\rb\r', trimTrailingNewline: 2 }],
    [
      'a stray zero',
      'ä text\0 b\n',
      { markdown: 'ä text\0 b\n', encoding: { encoding: 'utf8', isBom: false } },
    ],
  ])('%s', async (_, content, expected) => {
    writeFileSync(path, content)
    // The second round loads what the first one saved, which has to be the original content again.
    for (const preferred of ['lf', 'crlf'] as const) {
      const loaded = await loadMarkdownFile(path, { lineEnding: preferred })
      // The line ending is left to the next check, because a text without a line feed may take
      // either one.
      expect(loaded).toMatchObject({ ...expected, lineEnding: loaded.lineEnding, isLossy: false })
      // Line feeds in the file outweigh the preference: "a\n" stays `lf` even where `crlf` is
      // preferred.
      if (content.includes('\n')) expect(loaded.lineEnding).toBe(content.includes('\r\n') ? 'crlf' : 'lf')
      await writeMarkdownFile(
        path,
        adjustTrailingNewlines(loaded.markdown, loaded.trimTrailingNewline),
        loaded,
      )
      expect(readFileSync(path, 'utf8')).toBe(content)
    }
  })

  test('mixed line ends become the preferred ones', async () => {
    writeFileSync(path, 'a\r\nb\nc')
    const loaded = await loadMarkdownFile(path, { lineEnding: 'crlf' })
    // Mixed line ends are reported separately and do not count as loss, although saving changes
    // the bytes.
    expect(loaded).toMatchObject({ markdown: 'a\nb\nc', isMixedLineEndings: true, isLossy: false })
    await writeMarkdownFile(path, loaded.markdown, loaded)
    expect(readFileSync(path, 'utf8')).toBe('a\r\nb\r\nc')
  })

  // In the first case 0xc3 opens a two-byte character, but a line feed follows. In the second, ff
  // fe is the mark, 61 00 is "a", and 62 lacks its other byte.
  test.each([
    ['broken UTF-8 among good', Buffer.concat([Buffer.from('naïve ça — 中文 '), Buffer.from([0xc3, lf])])],
    ['half a character of UTF-16', Buffer.from([0xff, 0xfe, 0x61, 0, 0x62])],
    ['two returns before a line feed', Buffer.from([0x61, cr, cr, lf])],
  ])('is marked when its bytes would not come back: %s', async (_, bytes) => {
    writeFileSync(path, bytes)
    expect((await loadMarkdownFile(path, { lineEnding: 'lf' })).isLossy).toBe(true)
  })
})

describe('a text that its encoding cannot hold', () => {
  // The message names each character once and eight at most: the last text has ten different ones,
  // and the list ends at ⑦. Half a surrogate pair is shown as an escape.
  test.each([
    ['cp1252', 'Café 😀😀 漢字', ['"Western (Windows 1252)"', '("😀", "漢", "字")']],
    ['shiftjis', `${'a'.repeat(1023)}é`, ['"Japanese (Shift JIS)"', '("é")']],
    ['utf8', 'half \ud83d', ['"UTF-8"', '("\\ud83d")']],
    ['ascii', `${'😀'.repeat(20)}①②③④⑤⑥⑦⑧⑨`, ['("😀", "①", "②", "③", "④", "⑤", "⑥", "⑦")']],
  ])('is refused in %s, and the file stays', async (encoding, text, parts) => {
    writeFileSync(path, 'old')
    // The error is caught as a value, so that the file can be checked afterwards.
    const failure = await writeMarkdownFile(path, text, format(encoding)).catch((error) => error)
    expect(failure.name).toBe('EncodingLossError')
    for (const part of parts) expect(failure.message).toContain(part)
    expect(readFileSync(path, 'utf8')).toBe('old')
  })

  test('is refused with words that name the command in the language of the window', () => {
    setLanguage('de')
    // The language outlives the test, so it is set back even when the expectation fails.
    onTestFinished(() => setLanguage('en'))
    // `encodeMarkdown` throws at once; the async wrapper turns that into the rejected promise that
    // `failingInWords` is given.
    const save = async () => encodeMarkdown('😀', format('cp1252'))
    return expect(failingInWords(save())).rejects.toThrow('run "Kodierung ändern"')
  })

  test('makes no folder either', async () => {
    await expect(writeMarkdownFile(join(folder, 'new', 'a.md'), '😀', format('cp1252'))).rejects.toThrow()
    expect(existsSync(join(folder, 'new'))).toBe(false)
  })

  // A question mark typed by the user must not be mistaken for one that replaces a character the
  // encoding lacks.
  test('question marks and converted line ends are no loss', async () => {
    await writeMarkdownFile(
      path,
      'Café ?\n',
      format('cp1252', { lineEnding: 'crlf', adjustLineEndingOnSave: true }),
    )
    expect(readFileSync(path, 'latin1')).toBe('Café ?\r\n')
  })
})

describe('a file named on the command line', () => {
  test('is an empty document until it is saved', async () => {
    // The 3 must come through, since `loadCliMarkdownFile` falls back to 2 only when none is
    // given.
    const loaded = await loadCliMarkdownFile(path, 'utf8', { lineEnding: 'crlf', trimTrailingNewline: 3 })
    expect(loaded).toMatchObject({
      markdown: '',
      isPendingCreation: true,
      lineEnding: 'crlf',
      trimTrailingNewline: 3,
    })
    expect(existsSync(path)).toBe(false)
    writeFileSync(path, 'now here')
    // Once the file exists, the ordinary loading answers, and its result lacks this property.
    expect(await loadCliMarkdownFile(path, 'utf8', { lineEnding: 'lf' })).not.toHaveProperty(
      'isPendingCreation',
    )
  })

  test('needs a folder and must be a file', async () => {
    // The missing file alone would be accepted. This ENOENT comes from the `stat` of its folder,
    // which is missing too.
    await expect(
      loadCliMarkdownFile(join(folder, 'no', 'a.md'), 'utf8', { lineEnding: 'lf' }),
    ).rejects.toMatchObject({
      code: 'ENOENT',
    })
    // Only ENOENT leads to an empty document; the error for a folder is passed on.
    await expect(loadCliMarkdownFile(folder, 'utf8', { lineEnding: 'lf' })).rejects.toMatchObject({
      code: 'EISDIR',
    })
  })
})
