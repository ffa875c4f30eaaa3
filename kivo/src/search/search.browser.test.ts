/*
 * Runs search and replace in a real browser and compares the marks in the page, the caret and the
 * resulting source. A test puts its editor in the shared `kivo` first, since the helpers read it
 * from there. Plain searches are known at once, while those for an expression may end later, so
 * their tests await `waiting` or poll. After a test the editor is checked, destroyed and its page
 * emptied, so that the next one starts anew.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Content } from '../block/base/content'
import type { Kivo } from '../kivo'
import { openEditor, sourceOf, textWithCaret, treeState } from '../testing/editor'

let kivo: Kivo
afterEach(() => {
  // Whatever a test did, the tree of blocks must still agree with the state of the document. This
  // has to be read before the editor is destroyed.
  expect(treeState(kivo)).toEqual(kivo.getState())
  kivo.destroy()
  document.body.replaceChildren()
})

const contentAt = (index: number): Content => {
  // The index counts blocks of the page, not texts: a whole list is one block, and its first
  // item's text is what comes back.
  const content = kivo.editor.scrollPage?.find(index)?.firstContentInDescendant()
  if (!content) throw new Error(`There is no text in block ${index}`)
  return content
}

/** The texts that are marked: the active match in braces. */
const marked = (): string[] =>
  [...kivo.domNode.querySelectorAll('.pk-highlight, .pk-selection')].map(({ className, textContent }) =>
    className.includes('pk-highlight') ? `{${textContent}}` : (textContent ?? ''),
  )

/**
 * The number at the end equals the block index, counted from 0, so block 900 of "far" reads "far
 * 900".
 */
const paragraphs = (count: number, text: string) =>
  Array.from({ length: count }, (_, index) => `${text} ${index}`).join('\n\n')

describe('finding', () => {
  test('begins at the caret, goes round, and selects in the text while a field keeps the focus', async () => {
    kivo = openEditor('apple\n\n- banana apple\n\n```js\napple\n```')
    // Offset 2 in "banana apple" lies behind the first "apple" of the document, so the second one,
    // index 1, has to become active.
    contentAt(1).setCursor(2, 2)
    const field = document.body.appendChild(document.createElement('input'))
    field.focus()
    // A search that is known at once announces nothing; the event is for matches that came later
    // or followed an edit.
    kivo.on('search-refreshed', () => expect.unreachable())
    // Each value is looked for from the caret again, not from the match before it: "a" is found at
    // offset 3, then "ap" and "apple" at 7.
    for (const value of ['a', 'ap', 'apple']) {
      await userEvent.keyboard(value.at(-1) ?? '')
      kivo.search(value)
    }
    expect(kivo.editor.searchModule.index).toBe(1)
    expect(marked()).toEqual(['apple', '{apple}', 'apple'])
    // The first step stays at index 1, because that match is active but not yet selected. After 2,
    // the last, comes 0, and back from 0 comes 2.
    const visited = (['next', 'next', 'next', 'previous'] as const).map((action) => {
      kivo.find(action)
      return [kivo.editor.searchModule.index, textWithCaret(kivo)]
    })
    expect(visited).toEqual([
      [1, 'banana |apple|'],
      [2, '|apple|'],
      [0, '|apple|'],
      [2, '|apple|'],
    ])
    // The field got the last letter of each value, "a", "p" and "e", so with this "x" it reads
    // "apex" only if no step took the focus away.
    await userEvent.keyboard('x')
    expect([document.activeElement, field.value]).toEqual([field, 'apex'])
  })

  test('leaves the caret where it is when there is nothing to select', () => {
    kivo = openEditor('apple\n\nbanana')
    contentAt(1).setCursor(2, 2)
    kivo.search('apple')
    // Without a match the index is -1 and there is no active match, so selecting does nothing,
    // even when it is asked for.
    kivo.search('cherry', { selectHighlight: true })
    expect(textWithCaret(kivo)).toBe('ba|nana')
  })

  test('marks what a reader sees, and the marks go with the search', () => {
    kivo = openEditor('an apple and **an apple**\n\nno pear', { readOnly: true })
    kivo.search('apple')
    expect(marked()).toEqual(['{apple}', 'apple'])
    kivo.find('next')
    expect(marked()).toEqual(['apple', '{apple}'])
    // The three are "an", the beginning of "and", and the "an" in bold.
    kivo.search('an')
    expect(marked()).toHaveLength(3)
    kivo.setSearchVisible(false)
    expect(marked()).toEqual([])
  })

  test('marks far texts when they come near, and takes the marks away again', async () => {
    kivo = openEditor(paragraphs(1000, 'far'))
    await new Promise(requestAnimationFrame)
    kivo.search('far')
    expect(kivo.editor.searchModule.matches.length).toBe(1000)
    // All matches are known, but only texts near the window are drawn with marks.
    expect(marked().length).toBeLessThan(300)
    const isMarked = () => contentAt(900).domNode.querySelector('.pk-selection') !== null
    expect(isMarked()).toBe(false)
    contentAt(900).domNode.scrollIntoView()
    await expect.poll(isMarked).toBe(true)
    contentAt(0).domNode.scrollIntoView()
    // Gives block 900 time to go out of sight before the marks are hidden. Hiding redraws only
    // near texts, so this one must lose its marks when it comes near again.
    await new Promise((resolve) => setTimeout(resolve, 100))
    kivo.setSearchVisible(false)
    contentAt(900).domNode.scrollIntoView()
    await expect.poll(isMarked).toBe(false)
  })

  test('marks the active match in code that is out of sight', async () => {
    const code = Array.from({ length: 500 }, (_, line) => `line ${line};`).join('\n')
    kivo = openEditor(`${paragraphs(200, 'far')}\n\n\`\`\`js\n${code}\n\`\`\``)
    for (const value of ['line 3;', 'line 499;', 'line 4;']) {
      kivo.search(value, { selectHighlight: true })
      expect(marked()).toEqual([`{${value}}`])
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
  })

  test('finds an item again that was moved and moved back while nobody searched', async () => {
    kivo = openEditor('- one\n- two')
    kivo.search('two', { selectHighlight: true })
    // While the marks are hidden, edits only note that the document has changed; the matches are
    // brought up to date when the marks are shown again.
    kivo.editor.searchModule.setVisible(false)
    await userEvent.keyboard('{Home}{Tab}')
    kivo.undo()
    // Moves the caret to the first item, so that "two" can only be selected at the end by the
    // search itself.
    contentAt(0).setCursor(0, 0, true)
    kivo.editor.searchModule.setVisible(true)
    kivo.search('two', { selectHighlight: true })
    expect(textWithCaret(kivo)).toBe('|two|')
  })

  test('follows what is typed', async () => {
    kivo = openEditor('apple\n\nbanana')
    kivo.search('apple')
    const counts: number[] = []
    kivo.on('search-refreshed', ({ matches }) => counts.push(matches.length))
    contentAt(1).setCursor(0, 0)
    await userEvent.keyboard('apple')
    // One event for each letter. The second match exists only once the fifth letter completes
    // "applebanana".
    expect(counts).toEqual([1, 1, 1, 1, 2])
    expect(marked()).toEqual(['{apple}', 'apple'])
    expect(textWithCaret(kivo)).toBe('apple|banana')
    kivo.setSearchVisible(false)
    await userEvent.keyboard('apple')
    expect([counts.length, marked()]).toEqual([5, []])
    // Edits made while hidden were not announced, but `find` takes them in first: "apple" and
    // "appleapplebanana" hold three matches.
    expect(kivo.find('next').matches.length).toBe(3)
  })

  test('in a document that is read finds what is seen, and keeps the active match', () => {
    kivo = openEditor('one [two](two) **t**wo two')
    kivo.search('two', { highlightIndex: 2 })
    // In the source these begin at 5, 10 and 23: the second is the target of the link, and the
    // marks in "**t**wo" keep that word from matching.
    expect(kivo.editor.searchModule.matches.length).toBe(3)
    kivo.setReadOnly(true)
    const { matches, index } = kivo.editor.searchModule
    // For a reader the target is gone and "**t**wo" reads as a word, beginning at 17. The active
    // match is found again by its place, 23.
    expect(matches.map(({ start }) => start)).toEqual([5, 17, 23])
    expect(index).toBe(2)
    expect(kivo.replace('x')).toBeUndefined()
  })

  test('ends an expression that takes for ever in one sentence, and stops nobody meanwhile', async () => {
    const sentence = Array.from({ length: 22 }, (_, at) => `word${at}`).join(' ')
    // The first sentence matches as a whole. The "!" makes the second one fail at its end, and the
    // nested repetition then tries a vast number of ways to split the words.
    kivo = openEditor(`${sentence}\n\n${sentence}!`)
    const search = kivo.search('^(\\w+\\s?)+$', { isRegexp: true })
    const page = new Promise((resolve) => setTimeout(resolve, 0, 'the page'))
    // The timer can only win when the search leaves the page free to run other tasks.
    expect(await Promise.race([search.waiting, page])).toBe('the page')
    await search.waiting
    expect(search.isCutShort).toBe(true)
    expect(kivo.search('word', { isRegexp: true }).isCutShort).toBe(false)
  })

  test('keeps the matches of an expression while its text is edited', async () => {
    kivo = openEditor('a1 b2\n\nc3')
    await kivo.search('[a-z]\\d', { isRegexp: true, selectHighlight: true }).waiting
    expect(marked()).toEqual(['{a1}', 'b2', 'c3'])
    contentAt(1).setCursor(2, 2)
    await userEvent.keyboard(' d4')
    // The edit starts the expression again, so the new mark comes a little later. The active match
    // is kept, although the caret is in another text.
    await expect.poll(marked).toEqual(['{a1}', 'b2', 'c3', 'd4'])
    kivo.setReadOnly(true)
    await expect.poll(marked).toEqual(['{a1}', 'b2', 'c3', 'd4'])
  })
})

describe('replacing', () => {
  test('everywhere is one step, and the caret stays in its text', async () => {
    kivo = openEditor('# cat1\n\ncat2 and cat3\n\n- cat4')
    // Offset 6 is behind the "a" of "and". "cat2" before it grows by two letters, which moves the
    // caret to 8; the change to "cat3" behind it moves nothing.
    contentAt(1).setCursor(6, 6)
    await kivo.search('cat(\\d)', { isRegexp: true }).waiting
    kivo.replace('horse$1', { isSingle: false, isRegexp: true })
    expect(kivo.getMarkdown()).toBe('# horse1\n\nhorse2 and horse3\n\n- horse4\n')
    expect(textWithCaret(kivo)).toBe('horse2 a|nd horse3')
    expect(contentAt(1).domNode.textContent).toBe('horse2 and horse3')
    kivo.undo()
    expect(kivo.getMarkdown()).toBe('# cat1\n\ncat2 and cat3\n\n- cat4\n')
  })

  // Marks with nothing left between them go too. Where a blank would be left at the inner edge, it
  // moves outside, as in " **text**", since marks beside a blank would no longer format.
  test.each([
    ['a **bold** b', 'a  b\n'],
    ['**bold**', '\n'],
    ['# **bold text** and *very bold*', '#  **text** and *very* \n'],
    ['| [bold](a) | ~~bold~~`bold` |\n| --- | --- |', '|     |     |\n| --- | --- |\n'],
  ])('by nothing takes away the marks of %j', (markdown, left) => {
    kivo = openEditor(markdown)
    kivo.search('bold')
    kivo.replace('', { isSingle: false })
    expect(kivo.getMarkdown()).toBe(left)
  })

  test('by a text with blanks leaves those outside of marks', () => {
    kivo = openEditor('a *—who?—* b **—me—**')
    kivo.search('—')
    // The blanks that would fall just inside the asterisks go outside them, while those beside
    // "who?" stay within.
    kivo.replace(' — ', { isSingle: false })
    expect(kivo.getMarkdown()).toBe('a  *— who? —*  b  **— me —** \n')
  })

  // Each row holds the value, the replacement, the document, the source expected and perhaps
  // options. A rule made of "---" may become "***", but "- - -" stays, as dashes of another kind
  // would make no rule. Quotes around titles and attributes, the dashes of a comment and the
  // semicolon of "&amp;" stay as well. A link label changes together with its definition, so that
  // the two still meet.
  test.each<[string, string, string, string, { isRegexp?: boolean; footnote?: boolean }?]>([
    [
      '--',
      '—',
      'a--b\n\n---\n\n<!-- a--b -->\n\na <!-- a--b -->',
      'a—b\n\n---\n\n<!-- a—b -->\n\na <!-- a—b -->',
    ],
    ['---', '***', 'a\n\n---', 'a\n\n***'],
    ['-', '–', 'a-b\n\n- - -', 'a–b\n\n- - -'],
    [
      '"(.*?)"',
      '«$1»',
      '"a" [b](b "b") <img src="c">\n\n<p id="d">"d"</p>',
      '«a» [b](b "b") <img src="c">\n\n<p id="d">«d»</p>',
      { isRegexp: true },
    ],
    [
      'Ann',
      'Eve',
      'Ann[^ann] ![Ann](ann.png "Ann")\n\n[^ann]: Ann',
      'Eve[^ann] ![Eve](ann.png "Ann")\n\n[^ann]: Eve',
    ],
    ['Ann', 'Eve', '[^1]: by Ann\n\n[^2]: Ann', '[^1]: by Eve\n\n[^2]: Eve', { footnote: false }],
    ['Ann', 'Eve', '[Ann][ann] [ann]\n\n[ann]: ann.png "Ann"', '[Eve][Eve] [Eve]\n\n[Eve]: ann.png "Ann"'],
    ['  ', ' ', 'a  b  \nc  d', 'a b  \nc d'],
    [';', ',', 'a; &amp; b', 'a, &amp; b'],
    [':', ' :', 'a: [b](http://b)', 'a : [b](http://b)'],
    ['*', '_', '*a* **b**', '_a_ __b__'],
    [
      'old/',
      'new/',
      'old/ [a](old/a) <img src="old/a">\n\n[b]: old/b',
      'new/ [a](new/a) <img src="new/a">\n\n[b]: new/b',
    ],
    ['.jpg', '.png', '![a.jpg](a.jpg)', '![a.png](a.png)'],
  ])(
    '%j by %j everywhere changes words and marks of %j, and no syntax out of sight',
    async (value, replacement, markdown, after, { isRegexp = false, footnote = true } = {}) => {
      kivo = openEditor(markdown, { footnote })
      // Without this wait, `replace` would put itself off until the matches are known, and the
      // source would be read before anything had changed.
      await kivo.search(value, { isRegexp }).waiting
      kivo.replace(replacement, { isSingle: false, isRegexp })
      expect(sourceOf(kivo)).toBe(after)
    },
  )

  // The typed "(" brings a ")" that has to go before places are used: with it the second "one"
  // begins at 12, without it at 11.
  test.each([
    ['a closing mark', () => userEvent.keyboard(' (x'), 'z (x two z\n'],
    ['the marks of a command', () => kivo.format('strong'), 'z two z\n'],
  ])('everywhere leaves the letters beside %s that nobody has used', async (_, begin, after) => {
    kivo = openEditor('one two one')
    kivo.search('one')
    contentAt(0).setCursor(3, 3, true)
    await begin()
    // Takes the focus out of the text, as using a button for replacing would.
    document.body.appendChild(document.createElement('button')).focus()
    kivo.replace('z', { isSingle: false })
    expect(kivo.getMarkdown()).toBe(after)
  })

  test('the caret comes to stand behind the new text of a match that is selected', () => {
    kivo = openEditor('a cat')
    kivo.search('cat', { selectHighlight: true })
    kivo.replace('horse', { isSingle: false })
    expect(textWithCaret(kivo)).toBe('a horse|')
  })

  test('reaches texts that were drawn before and are far now', async () => {
    kivo = openEditor(paragraphs(1000, '*far* away'))
    // Has the text drawn once with its emphasis, so that the replacement meets an old drawing and
    // not a text that was never drawn.
    contentAt(900).domNode.scrollIntoView()
    await expect.poll(() => contentAt(900).domNode.querySelector('em')).not.toBeNull()
    contentAt(0).domNode.scrollIntoView()
    await new Promise((resolve) => setTimeout(resolve, 100))
    kivo.search('far')
    kivo.replace('near', { isSingle: false })
    // The far text must already show the new words here; its emphasis is drawn again only when it
    // comes near.
    expect(contentAt(900).domNode.textContent).toBe('*near* away 900')
    contentAt(900).domNode.scrollIntoView()
    await expect.poll(() => contentAt(900).domNode.querySelector('em')?.textContent).toBe('near')
    expect(contentAt(900).domNode.textContent).toBe('*near* away 900')
  })

  test('the marks of a heading makes it one of another level', async () => {
    kivo = openEditor('# a\n\n### b')
    // The expression takes in the marks themselves, so levels 1 and 3 both become 2.
    await kivo.search('^#+', { isRegexp: true }).waiting
    kivo.replace('##', { isSingle: false, isRegexp: true })
    expect(kivo.getState()).toMatchObject([{ meta: { level: 2 } }, { meta: { level: 2 } }])
  })

  // A number or mark that comes to stand first because words went away gets a backslash, so "3.
  // March" stays a sentence. Where the replaced text was itself a mark, such as "• " or a
  // backslash, the list is wanted.
  test.each([
    [
      'On ',
      '',
      'On 3. March, Edda\n\nOn 3. March, Ilse\n\nOn 4. March',
      ['3\\. March, Edda', '3\\. March, Ilse', '4\\. March'],
    ],
    ['March 1st', '1. March', 'March 1st, Edda\n\nMarch 1st, Ilse', ['1\\. March, Edda', '1\\. March, Ilse']],
    ['Well, ', '', 'Well, - no. Well, yes.\n\nWell, # a', ['\\- no. yes.', '\\# a']],
    ['\\', '', '\\- a\n\n\\- b', ['- a', '- b']],
    ['Am 1', '1', '- Am 1. Mai\n- Am 1. Mai', ['- 1\\. Mai\n- 1\\. Mai']],
    ['• ', '- ', '• a\n\n• b', ['- a', '- b']],
    ['• ', '1. ', '• a\n\n• b', ['1. a', '2. b']],
  ])(
    '%j by %j makes lists of marks, and none of numbers in a text',
    (value, replacement, markdown, after) => {
      // Once with the caret left alone and once with the first match selected, because a text that
      // holds the caret is otherwise decided upon later.
      for (const isSelected of [false, true]) {
        kivo = openEditor(markdown)
        kivo.search(value, { selectHighlight: isSelected })
        kivo.replace(replacement, { isSingle: false })
        expect(sourceOf(kivo)).toBe(after.join('\n\n'))
        // However many steps there are, undoing them all must bring back the very source,
        // backslashes included.
        while (kivo.editor.history.canUndo()) kivo.undo()
        expect(sourceOf(kivo)).toBe(markdown)
        kivo.destroy()
      }
    },
  )

  test.each([false, true])(
    'one by one goes on behind what it wrote, as an expression: %s',
    async (isRegexp) => {
      kivo = openEditor('an apple\n\napple')
      await kivo.search('apple', { isRegexp }).waiting
      const steps: string[] = []
      // The first round only selects, the second replaces and selects the next match, and the
      // third replaces the last one and goes round to the "apple" of the first "apple pie".
      while (steps.length < 3) {
        await kivo.replace('apple pie', { fromSelection: true, isRegexp })?.waiting
        steps.push(`${kivo.getMarkdown()}${kivo.editor.searchModule.index} ${textWithCaret(kivo)}`)
      }
      expect(steps).toEqual([
        'an apple\n\napple\n0 an |apple|',
        'an apple pie\n\napple\n1 |apple|',
        'an apple pie\n\napple pie\n0 an |apple| pie',
      ])
    },
  )

  test('the last of several makes the one before it active', () => {
    kivo = openEditor('a b a')
    // Index 1 is the last match. Once it is replaced no match follows, so the index goes down to
    // 0; otherwise the same index would stand for the next match.
    kivo.search('a', { highlightIndex: 1 })
    expect(kivo.replace('c')?.index).toBe(0)
    expect(kivo.getMarkdown()).toBe('a b c\n')
  })
})
