/*
 * Pastes addresses in a real browser and compares the text and the caret that result. The first
 * groups use `paste`, which does a whole case in one call: a link around selected text, a link
 * spelled out, or the bare address. The group about titles keeps a `TestPage` open instead,
 * because a title replaces its address only after the page has been fetched, and the user may
 * type, undo or redo before that.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { offer, paste } from '../testing/paste'
import { TestPage } from '../testing/press'

const ADDRESS = 'https://a.b/c_(d)?e=1&f|g'
/**
 * Only the bar is encoded; the parentheses are balanced and stay as they are.
 */
const LINK = 'https://a.b/c_(d)?e=1&f%7Cg'

describe('an address over selected text makes a link of it', () => {
  // In the second case the plain `]` would end the label and gets a backslash, while the escape
  // `\*` that is already there is copied unchanged.
  test.each([
    ['a word', 'a ¦b¦ c', `a [b](${LINK})¦ c`],
    ['brackets', '¦a]\\*¦', `[a\\]\\*](${LINK})¦`],
    ['a whole format', '¦**a** b¦', `[**a** b](${LINK})¦`],
    ['a part of a format', '**a ¦b¦**', `**a [b](${LINK})¦**`],
  ])('%s', async (_, before, after) => {
    expect(await paste(ADDRESS, before)).toBe(after)
  })

  // A selection that covers only one end of a format or link cannot be wrapped without tearing it,
  // so the address replaces the selection and what is left is closed again.
  test.each([
    ['half a format', '**a ¦b** c¦', `**a** ${ADDRESS}¦`],
    ['half a link', '[a¦b](c)¦', `[a](c)${ADDRESS}¦`],
    ['code', '`¦a¦`', `\`${ADDRESS}¦\``],
  ])('but not of %s', async (_, before, after) => {
    expect(await paste(ADDRESS, before)).toBe(after)
  })
})

test('an address that would be no link where it is pasted stays the link that it was', async () => {
  const html = '<a href="http://a.bc/d">http://a.bc/d</a>'
  expect(await paste({ text: 'http://a.bc/d', html }, 'a|')).toBe('a[http://a.bc/d](http://a.bc/d)|')
  expect(await paste({ text: 'http://a.bc/d', html }, 'a |')).toBe('a http://a.bc/d|')
  // Without HTML nothing tells that this was a link, so it stays bare behind the letter.
  expect(await paste({ text: 'http://a.bc/d' }, 'a|')).toBe('ahttp://a.bc/d|')
})

test('an address from below an empty line stays below one', async () => {
  expect(await paste('\n\nhttp://a.bc/d\n', '# x|\n\ny')).toBe('# x\n\nhttp://a.bc/d|\n\ny')
})

// A definition that has no address yet is recognised by the text before the caret, the others by
// the syntax around it.
test.each(['`curl |`', '[a|](b)', '<img src="|">', '[a]: |'])('no link is pasted into %j', async (before) => {
  const html = '<a href="http://a.bc/d">http://a.bc/d</a>'
  expect(await paste({ text: 'http://a.bc/d', html }, before)).toBe(before.replace('|', 'http://a.bc/d|'))
})

describe('the title of a page', () => {
  let page: TestPage
  afterEach(() => page.close())

  // Pastes at once but holds the page back. The returned `load` looks up the resolver when it is
  // called, because that is only set once the page is asked for; a second request replaces it.
  const open = (markdown: string, html: string) => {
    let load = (_html: string): void => {}
    const fetchLinkHtml = vi.fn(() => new Promise<string>((resolve) => (load = resolve)))
    page = new TestPage(markdown, { fetchLinkHtml })
    offer({ text: 'http://a.bc/d' })
    return { fetchLinkHtml, load: () => load(html) }
  }

  test('comes into the text when it is there, and is a part of the paste', async () => {
    const { load } = open('x |y', '<title>A *b*\n  [c]</title>')
    expect(page.shown).toBe('x http://a.bc/d|y')
    await userEvent.keyboard(' d')
    load()
    await expect.poll(() => page.shown).toBe('x [A \\*b\\* \\[c\\]](http://a.bc/d) d|y')
    // The title belongs to the step of the paste although ` d` was typed before it came: the first
    // undo takes only the typing, the second both address and title.
    page.kivo.undo()
    expect(page.shown).toBe('x [A \\*b\\* \\[c\\]](http://a.bc/d)|y')
    page.kivo.undo()
    expect(page.shown).toBe('x |y')
    page.expectAllCanBeUndone()
  })

  test('comes between marks that are still to be closed', async () => {
    const { load } = open('|', '<title>A</title>')
    page.kivo.undo()
    await userEvent.keyboard('**see ')
    offer({ text: 'http://a.bc/d' })
    await userEvent.keyboard(' x')
    load()
    await expect.poll(() => page.shown).toBe('**see [A](http://a.bc/d) x|**')
    // The closing marks already stand behind the caret, so typing them moves past them instead of
    // adding two more.
    await userEvent.keyboard('** y')
    expect(page.shown).toBe('**see [A](http://a.bc/d) x** y|')
  })

  test('makes no formula with the text behind it', async () => {
    const { load } = open('x |, it was 100$', '<title>Now $99</title>')
    load()
    await expect.poll(() => page.shown).toBe('x [Now \\$99](http://a.bc/d)|, it was 100$')
  })

  test('leaves what was undone before it came to be redone', async () => {
    const { load } = open('x | y', '<title>A</title>')
    await userEvent.keyboard('d')
    page.kivo.undo()
    load()
    await expect.poll(() => page.shown).toBe('x [A](http://a.bc/d)| y')
    // The late title must not drop the steps to redo. `d` was typed at offset 15 and has to come
    // back at 20, behind the longer link.
    page.kivo.redo()
    expect(page.shown).toBe('x [A](http://a.bc/d)d| y')
    page.expectAllCanBeUndone()
  })

  test('comes to each link of pasted HTML that shows its address, and to no other', async () => {
    const fetchLinkHtml = async (address: string) => `<title>${address.at(-1)}</title>`
    const link = (name: string) => `<a href="http://a.bc/${name}">http://a.bc/${name}</a>`
    page = new TestPage('http://a.bc/d\n\n|', { fetchLinkHtml })
    // `f` is plain text in the HTML, and the `d` in the first paragraph was there before, so both
    // keep their bare address.
    offer({ text: 'x', html: `<ul><li>${link('d')} http://a.bc/f</ul><p>${link('e')}</p>` })
    await expect
      .poll(() => page.shown)
      .toBe('http://a.bc/d\n\n- [d](http://a.bc/d) http://a.bc/f\n\n[e](http://a.bc/e)|')
    page.kivo.undo()
    expect(page.shown).toBe('http://a.bc/d\n\n|')
  })

  test('stays out when the address has been changed', async () => {
    const { load } = open('x |', '<title>A</title>')
    await userEvent.keyboard('d')
    load()
    // No change is expected, so there is nothing to poll for; the wait gives a wrong replacement
    // time to appear.
    await new Promise((resolve) => setTimeout(resolve, 50))
    expect(page.shown).toBe('x http://a.bc/dd|')
  })
})
