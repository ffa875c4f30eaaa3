/*
 * Moves a real pointer over links in a rendered document and records what the host hears through
 * `kivo-link-tools` and `format-click`. Each test goes through `open`, which puts a paragraph
 * before the link's own and a reference definition after it, and hands back the two spies with the
 * link's element. The shared `kivo` is replaced by each call and destroyed after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor } from '../testing/editor'

let kivo: Kivo
afterEach(() => kivo.destroy())

function open(markdown: string, options = {}) {
  kivo = openEditor(`caret\n\n${markdown}\n\n[ref]: http://r.ef`, options)
  const [tools, clicked] = [vi.fn(), vi.fn()]
  kivo.on('kivo-link-tools', tools)
  kivo.on('format-click', clicked)
  const link = kivo.domNode.querySelector('p:nth-child(2) [href], p:nth-child(2) .pk-reference-link')
  if (!link) throw new Error('There is no link')
  return { tools, clicked, link }
}

test.each([
  ['a [go](#my-section "t") b', '#my-section', true],
  ['a [*go*][ref] b', 'http://r.ef', true],
  ['a <a href="http://a.b">go</a> b', 'http://a.b', true],
  ['a <http://a.b> b', 'http://a.b', false],
  ['a www.a.bc/%20ü b', 'http://www.a.bc/%20%C3%BC', false],
  ['a [go](javascript:alert%281%29) b', null, true],
])(
  'the link in %j can be followed, and changed where its source is hidden',
  async (markdown, href, hasTools) => {
    const { tools, clicked, link } = open(markdown)
    await userEvent.hover(link)
    expect(tools.mock.calls.length > 0).toBe(hasTools)
    const raw = markdown.slice(2, -2)
    const info = { href, raw, range: { start: 2, end: 2 + raw.length } }
    if (hasTools) expect(tools.mock.lastCall?.[0]).toMatchObject({ reference: link, linkInfo: info })

    await userEvent.click(link)
    expect(clicked).not.toHaveBeenCalled()
    await userEvent.keyboard('{Control>}')
    await userEvent.click(link)
    await userEvent.keyboard('{/Control}')
    // A `javascript:` link has a null `href`, for which the handler emits nothing, even with
    // Control held.
    expect(clicked.mock.calls.map(([{ data }]) => data)).toMatchObject(href ? [info] : [])
    expect(location.hash).toBe('')

    await userEvent.hover(kivo.domNode.querySelector('p') ?? kivo.domNode)
    expect(tools.mock.lastCall).toEqual([{ reference: null }])
  },
)

test('a link is found again after text before it has changed', async () => {
  const { tools, link } = open('word [go](x) [go](x)')
  kivo.editor.scrollPage?.find(1)?.content?.setCursor(0, 0)
  await userEvent.keyboard('abc')
  await userEvent.hover(link)
  // `abc` moves the first link from 5 to 8, and its seven characters end at 15. The second link
  // has the same source, so a search by text alone could not tell them apart.
  expect(tools.mock.lastCall?.[0].linkInfo.range).toEqual({ start: 8, end: 15 })
})

test('the tools stay away when the host wants none', async () => {
  const { tools, link } = open('[go](x)', { hideLinkPopup: true })
  await userEvent.hover(link)
  expect(tools).not.toHaveBeenCalled()
})
