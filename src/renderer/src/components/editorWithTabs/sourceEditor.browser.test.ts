/*
 * Drives the editor area in a real browser and checks that text, caret, undo history, reading
 * place and focus survive changes between the rendered view and the source view, between tabs, and
 * between texts from disk. Each test mounts its own area into one shared variable, which the
 * helpers and the tables of cases read only when they run, so mounting has to come first. Keys go
 * to whatever has the focus, while commands and changed files arrive through the emitter. Results
 * are read from the area, the store and the page.
 */
import { EditorView } from '@codemirror/view'
import { afterEach, expect, test } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { nextTick } from 'vue'
import { emitter } from '../../bus'
import { documentText } from '../../documentText/textPieces'
import { captureDocumentView } from '../../services/documentView/documentViewState'
import { applyReadOnly, prepareReading } from '../../store/editor/documentMode'
import { main } from '../../testing/fakeMain'
import { type EditorArea, mountEditorArea } from './testing/editorArea'

/** The engine would write none of this in the same way. */
const OWN_WAY = '*   one\n*   two\n\n\n\na|b\n-|-\nlone\rreturn  \t\n\n\nend'
const END = '{Control>}{End}{/Control}'

let area: EditorArea
afterEach(() => area.unmount())

const rendered = () => document.querySelector('.editor-component')?.textContent
const type = userEvent.keyboard

/**
 * Takes the arguments of mountEditorArea and ends in the source view, since a fresh area starts in
 * the rendered one.
 */
async function inSource(...given: Parameters<typeof mountEditorArea>): Promise<void> {
  area = await mountEditorArea(...given)
  await area.toggleSource()
}

/**
 * Plays a change of the open file by another program. The store gets the text before the event
 * goes out, so a listener that looks there finds both in agreement.
 */
function reload(markdown: string): void {
  Object.assign(area.store.currentFile ?? {}, {
    text: documentText([markdown]),
    isSaved: true,
    kivoIndexCursor: null,
  })
  emitter.emit('file-changed', { id: area.store.currentFile?.id, markdown, isReload: true })
}

// The caret stands before 'd' when the source opens and moves before 'n' there; the X typed in it
// afterwards therefore makes 'eXnd'. A caret lost on either way would put it elsewhere.
test('entering, moving and leaving change no byte, and the caret goes along', async () => {
  area = await mountEditorArea(OWN_WAY)
  await type(`${END}{ArrowLeft}`)
  await area.toggleSource()
  await type('{ArrowLeft}')
  await area.toggleSource()
  expect([area.text(), area.store.currentFile?.isSaved]).toEqual([OWN_WAY, true])
  await area.toggleSource()
  await type('X')
  // Right after the key the document counts as unsaved, but the store still has the old markdown.
  expect(area.store.currentFile).toMatchObject({ markdown: OWN_WAY, isSaved: false })
  expect(area.text()).toBe(OWN_WAY.replace('end', 'eXnd'))
})

// The clipboard carries two forms of one text. The result shows that the second is taken, without
// its first line 'blocks': the plain '3. Mai' would turn a date into an item of a numbered list.
test('dates that were copied from the rendered view keep their backslashes', async () => {
  await inSource('a')
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', '3. Mai')
  clipboardData.setData('text/x-quirelle', 'blocks\n3\\. Mai')
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  document.activeElement?.dispatchEvent(event)
  expect(area.text()).toBe('3\\. Maia')
})

// Only the third text ends with a backtick. There the caret goes up two lines from the closing
// fence to the blank line inside the code; in the others it stands at the very end.
test.each([
  ['## Plan\n\n', '## Plan\n\nX'],
  ['a\n', 'a\n\nX'],
  ['```\na\n\nb\n```', '```\na\nX\nb\n```'],
])('a caret on the last blank line of %j is on one in both views', async (text, expected) => {
  area = await mountEditorArea(text)
  await area.toggleSource()
  await type(text.endsWith('`') ? `${END}{ArrowUp}{ArrowUp}` : END)
  const caret = () => EditorView.findFromDOM(document.body)?.state.selection.main.head
  const before = caret()
  await area.toggleSource()
  await area.toggleSource()
  // Two changes of view must leave the offset of the caret as it was, not just the text.
  expect([area.text(), area.store.currentFile?.isSaved, caret()]).toEqual([text, true, before])
  await area.toggleSource()
  await type('X')
  expect(area.text()?.trimEnd()).toBe(expected)
  emitter.emit('undo')
  expect(area.text()).toBe(text)
})

// An empty paragraph has no Markdown of its own, so the source still shows the given text. Writing
// there has to add the blank lines that keep 'First' from joining its neighbours, and a single
// undo removes the word together with them.
test.each([
  ['a\n', END, 'a\n\nFirst'],
  ['a', END, 'a\n\nFirst'],
  ['a\n\nb\n', '{End}', 'a\n\nFirst\n\nb\n'],
])(
  'what is written in the source for an empty paragraph of %j stands apart',
  async (text, keys, expected) => {
    area = await mountEditorArea(text)
    await type(`${keys}{Enter}`)
    await area.toggleSource()
    expect(area.text()).toBe(text)
    await type('First')
    expect(area.text()).toBe(expected)
    emitter.emit('undo')
    expect(area.text()).toBe(text)
  },
)

// The first command leaves the composition open, and the text then has 'nih' directly between its
// neighbours. The second one commits the character, and only then the blank lines appear around
// it.
test('so does what an input method has written there, once that has ended', async () => {
  area = await mountEditorArea('a\n\nb\n')
  await type('{End}{Enter}')
  await area.toggleSource()
  await cdp().send('Input.imeSetComposition', { text: 'nih', selectionStart: 3, selectionEnd: 3 })
  expect(area.text()).toBe('a\nnih\nb\n')
  await cdp().send('Input.insertText', { text: '日' })
  expect(area.text()).toBe('a\n\n日\n\nb\n')
})

test('a look at the other view shows what was being read, wherever the caret is', async () => {
  // As 997 is a prime and the seeds end at 300, the paragraphs differ already in their first
  // number: 7, 14, 21 and so on. A text therefore tells where in the document it stands.
  const words = (seed: number) => Array.from({ length: 40 }, (_, index) => (seed * (index + 7)) % 997)
  area = await mountEditorArea(
    Array.from({ length: 300 }, (_, index) => words(index + 1).join(' ')).join('\n\n'),
  )
  const firstIn = ([view, line]: readonly string[]) => {
    const { top } = document.querySelector(`${view}`)?.getBoundingClientRect() ?? expect.unreachable()
    // The first text that is not empty and starts no more than five pixels above the edge of the
    // view; the tolerance allows for rounding and small offsets.
    return [...document.querySelectorAll(`${view} ${line}`)].find(
      (text) => text.getBoundingClientRect().top - top > -5 && text.textContent,
    )
  }
  /** Brings a text to the upper edge until it stays there: a view moves while it measures where it has never been. */
  const readAt = async (height: number, view: readonly string[]) => {
    document.querySelector(`${view[0]}`)?.scrollTo(0, height)
    const isAtRest = async () => {
      const text = firstIn(view)
      text?.scrollIntoView()
      for (let frame = 0; frame < 5; frame += 1) await new Promise(requestAnimationFrame)
      // At rest means that the same element is still first after five frames. Without an element
      // the answer is not true, and the poll goes on.
      return text && text === firstIn(view)
    }
    await expect.poll(isAtRest).toBe(true)
    return firstIn(view)?.textContent
  }
  const rendered = ['.editor-component', '.pk-content']
  const source = ['.cm-scroller', '.cm-line']
  const read = await readAt(5000, rendered)
  // Guards the test itself: had nothing scrolled, both views would agree on the first paragraph
  // without proving anything.
  expect(read).not.toBe(words(1).join(' '))
  await area.toggleSource()
  await expect.poll(() => firstIn(source)?.textContent).toBe(read)
  const readLater = await readAt(9000, source)
  expect(readLater).not.toBe(read)
  await area.toggleSource()
  await expect.poll(() => firstIn(rendered)?.textContent).toBe(readLater)
})

test('a look at the source of a long text shows the caret, however low it stood', async () => {
  // Paragraphs have 20 to 79 repetitions, so their heights differ and cannot be told from the
  // number of lines.
  const paragraph = (_: unknown, index: number) => `${index} ${'so many words '.repeat(20 + (index % 60))}`
  area = await mountEditorArea(Array.from({ length: 600 }, paragraph).join('\n\n'))
  const editor = document.querySelector('.editor-component') ?? expect.unreachable()
  editor.scrollTo(0, editor.scrollHeight / 2)
  for (let frame = 0; frame < 5; frame += 1) await new Promise(requestAnimationFrame)
  const { bottom } = editor.getBoundingClientRect()
  const lowest = [...editor.querySelectorAll('.pk-content')].findLast(
    (text) => text.getBoundingClientRect().top < bottom - 30,
  )
  // The click lands 25 pixels above the lower edge of the view. The paragraph starts more than 30
  // above it, so y is always greater than 5 and within the text's upper end.
  const y = bottom - 25 - (lowest?.getBoundingClientRect().top ?? 0)
  await userEvent.click(lowest ?? expect.unreachable(), { position: { x: 3, y } })
  await area.toggleSource()
  for (let frame = 0; frame < 5; frame += 1) await new Promise(requestAnimationFrame)
  const view = EditorView.findFromDOM(document.body) ?? expect.unreachable()
  const caret = view.coordsAtPos(view.state.selection.main.head)
  expect(caret?.bottom).toBeLessThan(view.scrollDOM.getBoundingClientRect().bottom)
})

// A number is the count of spaces that Tab inserts, 'tab' a tab character. In the fifth row the
// selection ends at the start of 'c', which stays as it is, and the blank line gets no spaces. In
// the last one Shift is still held at Tab, so each line loses one level: the tab before 'a', two
// of three spaces before 'b'.
test.each<[number | 'tab', string, string, string]>([
  [2, '2. two', '{Home}{Tab}', '  2. two'],
  [4, '2. two', '{Home}{Tab}{Shift>}{Tab}{/Shift}', '2. two'],
  ['tab', '2. two', '{Home}{Tab}', '\t2. two'],
  ['tab', '2. two', '{Home}{Tab}{Shift>}{Tab}{/Shift}', '2. two'],
  [2, 'a\n\nb\nc', '{Shift>}{ArrowDown}{ArrowDown}{ArrowDown}{/Shift}{Tab}', '  a\n\n  b\nc'],
  [2, '\ta\n   b', '{Shift>}{ArrowDown}{End}{Tab}{/Shift}', 'a\n b'],
])('with %j as the Tab key, %j becomes after %s %j', async (tabSize, text, keys, expected) => {
  await inSource(text)
  area.preferences.tabSize = tabSize
  // The changed preference reaches the editor with Vue's next update; keys sent earlier would meet
  // the old size.
  await nextTick()
  await type(keys)
  expect(area.text()).toBe(expected)
})

test.each(['rendered', 'source'])(
  'a search result takes the typing in the %s view, shown or not',
  async (view) => {
    area = await mountEditorArea('one two\n')
    if (view === 'source') await area.toggleSource()
    const result = document.body.appendChild(document.createElement('button'))
    const { currentFile } = area.store
    // Shift types nothing, so the first round only shows the match. The second asks for a match
    // that is selected already, and the x must still replace it although the button has taken the
    // focus again.
    for (const key of ['{Shift}', 'x']) {
      result.focus()
      await area.store.SHOW_MATCH(currentFile ?? expect.unreachable(), {
        matchText: 'two',
        lineText: 'one two',
        lineTextStart: 0,
        range: [
          [0, 4],
          [0, 7],
        ],
        leadingContextLines: [],
        trailingContextLines: [],
      })
      await type(key)
    }
    result.remove()
    expect(area.text()).toBe('one x\n')
  },
)

/**
 * Each entry has a name, a way to leave the document and a way back. These are functions because
 * the area does not exist yet when the table is built. The document mounted first is tab 'a'.
 */
const LOOKS: readonly [string, () => unknown, () => unknown][] = [
  ['the source view', () => area.toggleSource(), () => area.toggleSource()],
  ['another tab', () => area.open('b', 'b\n'), () => area.show('a')],
  [
    'the document as readers see it',
    () => {
      applyReadOnly(true)
      area.text()
    },
    () => applyReadOnly(false),
  ],
  [
    'another preference',
    async () => {
      area.preferences.superSubScript = !area.preferences.superSubScript
      await nextTick()
      area.text()
    },
    () => {},
  ],
]

// The blank behind 's' is not in the stored markdown that is compared, yet it has to survive:
// without it the end would read '**st** x'.
test.each(LOOKS)('a format that is being written goes on after a look at %s', async (_, leave, comeBack) => {
  area = await mountEditorArea('')
  await type('**s ')
  await leave()
  expect(area.store.findTab('a')?.markdown.trim()).toBe('**s')
  await comeBack()
  await type('t** x')
  expect(area.text()?.trim()).toBe('**s t** x')
})

// After x is typed and 'c' deleted, the caret stands at the end of the link's text, a place that
// could also count as behind the link. A y that landed there would give '[bx](u)y'.
test.each(LOOKS)('a link at the end of its line goes on after a look at %s', async (_, leave, comeBack) => {
  area = await mountEditorArea('[bc](u)\n\nend')
  await type('{ArrowRight}{ArrowRight}x{Delete}')
  await leave()
  await comeBack()
  await type('y')
  expect(area.text()).toBe('[bxy](u)\n\nend')
})

// With 'w3' in front, the line no longer begins with a tag and is a paragraph. Reading it again
// must not bring back an HTML block, also once the caret has left it.
test.each(LOOKS)(
  'HTML that an edit has made text is text after a look at %s, too',
  async (_, leave, comeBack) => {
    area = await mountEditorArea('<div>hi</div>\n\nend')
    const shown = () => document.querySelectorAll('.pk-html-block').length
    await type('w3')
    await leave()
    await comeBack()
    await type(END)
    await expect.poll(shown).toBe(0)
    expect(area.text()).toBe('w3<div>hi</div>\n\nend')
  },
)

// Each case gets the current text and must end with the same content, apart from line breaks at
// the end, which the test trims.
test.each<[string, (text: string) => unknown]>([
  [
    'the source view',
    async () => {
      await area.toggleSource()
      await area.toggleSource()
    },
  ],
  [
    'another tab',
    async () => {
      await area.open('b', 'b\n')
      await area.show('a')
    },
  ],
  [
    'a changed preference',
    async () => {
      area.preferences.listIndentation = area.preferences.listIndentation === 4 ? 2 : 4
      area.preferences.footnote = !area.preferences.footnote
      await nextTick()
    },
  ],
  ["another program's write", (text) => reload(`${text}\n`)],
  [
    'an edit that is taken back',
    async () => {
      await type('{Control>}{Home}{/Control}x')
      // Ends on an undo, so the x at the top is gone again.
      for (const action of ['undo', 'redo', 'undo'] as const) emitter.emit(action)
    },
  ],
])('the lines of their author stay, whatever comes between two edits: %s', async (_, happen) => {
  area = await mountEditorArea(OWN_WAY)
  await type(`${END}!`)
  expect(area.text()).toBe(`${OWN_WAY}!`)
  await happen(`${OWN_WAY}!`)
  await type(`${END}?`)
  expect(area.text()?.trimEnd()).toBe(`${OWN_WAY}!?`)
  // An edit in the first list item may change that item only: 'one' becomes 'ones', while its
  // marker, the loose table and the odd line breaks below stay.
  await type('{Control>}{Home}{/Control}{End}s')
  expect(area.text()?.trimEnd()).toBe(`${OWN_WAY}!?`.replace('one', 'ones'))
})

// The rendered view adds the closing mark itself. The one typed after the look has to take its
// place; the last expectation rules out a second mark left at the end.
test('a quotation that is being written gets one closing mark after a look at the source view', async () => {
  area = await mountEditorArea('')
  await type('"s')
  await area.toggleSource()
  await area.toggleSource()
  await type('t" x')
  expect(rendered()).toContain('"st" x')
  expect(rendered()).not.toContain('"st" x"')
})

// The text from disk lacks the blank that was typed behind 's'. It is still there in the result,
// between 's' and 't', and the caret has moved down with its line.
test('a format that is being written goes on when another program writes a line above it', async () => {
  area = await mountEditorArea('')
  await type('**s ')
  area.text()
  reload('new\n\n**s\n')
  await type('t** x')
  expect(area.text()).toBe('new\n\n**s t** x\n')
})

// Three Enters and a word were separate keys in the source, but after the return one undo takes
// them all back. The exclamation mark then shows that the caret is behind 'end' again.
test('what was typed in the source is one step to undo, back to the very text and selection', async () => {
  area = await mountEditorArea(OWN_WAY)
  await type(END)
  await area.toggleSource()
  await type('{Enter}{Enter}{Enter}more')
  await area.toggleSource()
  expect(area.text()).toBe(`${OWN_WAY}\n\n\nmore`)
  expect(rendered()).toContain('more')
  emitter.emit('undo')
  expect(area.text()).toBe(OWN_WAY)
  emitter.emit('redo')
  expect(area.text()).toBe(`${OWN_WAY}\n\n\nmore`)
  emitter.emit('undo')
  await type('!')
  expect(area.text()).toContain('end!')
})

// Here tab 'b' has never been in the rendered view before the typing, so the step to undo has to
// start from the given text, be it in its author's spacing or empty.
test.each(['*   one\n', ''])(
  'what was typed in the source of a document opened there can be undone: %j',
  async (given) => {
    await inSource('first\n')
    await area.open('b', given)
    await type('x')
    await area.toggleSource()
    expect(area.text()).toBe(`x${given}`)
    emitter.emit('undo')
    expect(area.text()).toBe(given)
  },
)

// While the source is shown, the rendered editor still exists and gets the changed preference and
// the commands. That 'b' lands right behind 'a' proves that neither text, caret nor focus was
// touched.
test('the hidden engine reports nothing, takes no command and leaves the focus alone', async () => {
  await inSource('text[^1]\n\n[^1]: note\n')
  await type('a')
  area.preferences.footnote = !area.preferences.footnote
  await nextTick()
  emitter.emit('format', 'strong')
  emitter.emit('duplicate')
  emitter.emit('insertParagraph', 'after')
  emitter.emit('editor-focus')
  await type('b')
  expect(area.text()).toBe('abtext[^1]\n\n[^1]: note\n')
  expect(main.sent.findLast(([name]) => name === 'lv::set-editor-format-menus-enabled')?.[2]).toBe(false)
  await area.toggleSource()
  expect(area.text()).toBe('abtext[^1]\n\n[^1]: note\n')
})

test('each tab keeps its text, caret and history, in both views', async () => {
  await inSource('first\n', { trimTrailingNewline: 1 })
  await type(`${END}{Enter}A`)
  // The caret is left on a new last line. C, typed after a visit to the other tab, has to land
  // there.
  await type('{Enter}{Enter}')
  await area.open('b', 'second\n')
  await type('B')
  await area.show('a')
  await type('C')
  expect(area.text()).toBe('first\n\nA\n\nC\n')
  await area.show('b')
  emitter.emit('undo')
  expect(area.text()).toBe('second\n')
  emitter.emit('redo')
  await area.toggleSource()
  await type('D')
  expect(area.text()).toBe('BDsecond\n')
  await area.show('a')
  expect(area.text()).toBe('first\n\nA\n\nC\n')
  // In the rendered view, all that was typed in the source of this tab is one step, even though
  // the other tab was shown in between.
  emitter.emit('undo')
  expect(area.text()).toBe('first\n')
  // The history of the source belongs to a text that is gone.
  await area.toggleSource()
  emitter.emit('undo')
  expect(area.text()).toBe('first\n')
})

test('a tab that was left in the other view shows its caret', async () => {
  area = await mountEditorArea('other\n')
  await area.open('never in the source', 'one\n\ntwo\n')
  const { currentFile } = area.store
  if (!currentFile) throw new Error('No document is open')
  await type(`${END}{ArrowLeft}`)
  // Captured by hand while the rendered view is shown, so the tab carries a caret from there
  // although its source has never been open.
  currentFile.viewState = await captureDocumentView(currentFile)
  await area.show('a')
  await area.toggleSource()
  await area.show(currentFile.id)
  await type('X')
  expect(area.text()).toBe('one\n\ntwXo\n')
})

test('right after typing in one tab, a key acts once in another whose text has changed meanwhile', async () => {
  await inSource('one\n')
  await area.open('b', 'two\n')
  await area.show('a')
  // Changes the text of a tab that is not shown, behind the back of the source editor.
  Object.assign(area.store.findTab('b') ?? {}, { text: documentText(['new two\n']) })
  await type('A')
  await area.show('b')
  // From the empty last line the caret steps back to the end of 'new two'. One Backspace leaves
  // 'new tw'; a key handled twice would take more letters or add more lines.
  await type(`${END}{ArrowLeft}{Backspace}{Enter}x`)
  expect(area.text()).toBe('new tw\nx\n')
})

test('a tab keeps its place in the view, however fast tabs and texts change', async () => {
  // Lines of 0 to 49 words wrap to different heights, so the place of the last ones cannot be
  // worked out from a line count.
  const long = Array.from(
    { length: 2000 },
    (_, line) => `${'word '.repeat(line % 50)}\n\nline ${line}\n`,
  ).join('')
  await inSource(long)
  await type(END)
  await area.open('b', 'other\n')
  for (const id of ['a', 'b', 'a']) await area.show(id)
  reload(`new ${long}`)
  await expect
    .element(page.getByLabelText('Source Code Mode').getByText('line 1999'), { timeout: 10_000 })
    .toBeInViewport()
})

test('a text from disk takes the place of what was typed, and can be undone', async () => {
  await inSource('one\ntwo\n')
  await type('{ArrowDown}x')
  reload('zero\none\ntwo\n')
  expect([area.text(), area.store.currentFile?.isSaved]).toEqual(['zero\none\ntwo\n', true])
  // Brings back what was typed before the file changed, 'one' and 'xtwo', and not the text first
  // opened.
  emitter.emit('undo')
  expect(area.text()).toBe('one\nxtwo\n')
  // The caret stands behind its word, also when there is something new on both sides.
  reload('zero\none\nxtwo\nthree\n')
  await type('y')
  expect(area.text()).toBe('zero\none\nxytwo\nthree\n')
  reload('other\n')
  await area.toggleSource()
  expect([area.text(), rendered(), area.store.currentFile?.isSaved]).toEqual(['other\n', 'other', true])
})

// The caret was at the end of the whole text, but it belongs to 'two': the x must not go behind
// the new last line.
test('the caret at the end of a text stays there when there is more above and below', async () => {
  await inSource('one\ntwo')
  await type(END)
  reload('new one\ntwo\n\nthree\n')
  await type('x')
  expect(area.text()).toBe('new one\ntwox\n\nthree\n')
})

// The 'a' typed before the change has to be in the text, while the 'b' typed during it must not
// even appear. Another tab stays editable meanwhile and gets its 'c'.
test('reading mode gets the last key, and no later one is shown and then lost', async () => {
  await inSource('text\n')
  await type('a')
  const tab = area.store.currentFile ?? expect.unreachable()
  tab.modeChanging = true
  await prepareReading()
  await type('b')
  expect(document.querySelector('.cm-content')?.textContent).toBe('atext')
  Object.assign(tab, { readOnly: true, modeChanging: false })
  await nextTick()
  expect([area.text(), rendered()]).toEqual(['atext\n', 'atext'])
  await area.open('b', 'other\n')
  await type('c')
  await area.show('a')
  expect([rendered(), area.store.findTab('b')?.markdown]).toEqual(['atext', 'cother\n'])
})

test('the outline and the count of the selection follow the source', async () => {
  await inSource('---\ntitle: x\n---\n\n# One\n\n# Two words\n')
  const { store } = area
  const active = () => store.listToc.find(({ slug }) => slug === store.activeHeadingSlug)?.content
  await type(`${END}# Three`)
  await expect.poll(active).toBe('Three')
  emitter.emit('scroll-to-header', store.listToc[1]?.slug ?? '')
  expect(active()).toBe('Two words')
  await type('{Shift>}{End}{/Shift}')
  // The eight are the letters of 'Two' and 'words'; the marker of the heading and the blanks do
  // not count.
  await expect.poll(() => store.selectionWordCount?.character).toBe(8)
  // Collapses the selection, after which there is no count at all, not one of zero.
  await type('{ArrowLeft}')
  await expect.poll(() => store.selectionWordCount).toBe(null)
})
