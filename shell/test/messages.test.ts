/*
 * Sends messages between the example's page and the main side through a browser, and checks their
 * values, order, failures and limits. The scripts in template strings run in the page, where
 * `example` is what the bridge exposes; the code around them runs on the main side. One desktop
 * and the page in `shown` are shared by the tests, and so are handlers once registered. Tests that
 * reload a page open a window of their own, so `shown` keeps its document.
 */
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { spoolFolder } from '../src/browser/profile'
import type { MessageValue, Page } from '../src/index'
import { PageLiveness } from '../src/window/pageLiveness'
import { PageLoader } from '../src/window/pageLoader'
import { ExampleDesktop, type ExampleWindow } from './exampleDesktop'

const example = new ExampleDesktop('--headless')
const { messages } = example.desktop
let shown: ExampleWindow

beforeAll(async () => {
  await example.start()
  messages.handle('echo', (_sender, ...values: MessageValue[]) => values)
  messages.handleBlocking('echo', (_sender, ...values: MessageValue[]) => values)
  messages.handle('fail', () => {
    throw new Error('No such thing')
  })
  shown = await example.open()
  // By the first blocking request the shell learns whether it sees those of the page. If not, the page loads again.
  const reload = vi.spyOn(PageLoader.prototype, 'reload')
  // Listens before the request, as the reload may come while it is under way. The request may then
  // fail along with its document, which is why its error is dropped.
  const loadedAgain = new Promise<void>((resolve) => shown.window.page.once('loaded', resolve))
  await shown.evaluate(`example.requestBlocking('echo')`).catch(() => {})
  // The spy still lets the reload happen and only counts it. Without a reload there would be no
  // second "loaded" to wait for.
  if (reload.mock.calls.length > 0) await loadedAgain
  reload.mockRestore()
})
afterAll(() => example.end())

describe('a page and the main side', () => {
  test('the bridge runs before the page, knows its window, and leaves no trace of the shell', async () => {
    const started = vi.fn()
    const unsubscribe = messages.on('started', (sender: Page, ...values: unknown[]) =>
      started(sender.window.id, ...values),
    )
    const { window } = await example.open()
    unsubscribe()
    // The sender is known by its window, and the query is the one that `open` added to the
    // address.
    expect(started).toHaveBeenCalledExactlyOnceWith(window.id, `?window=${window.id}`, false)
    const names = await shown.evaluate<string[]>(
      `Object.getOwnPropertyNames(window).filter((n) => /shell/i.test(n))`,
    )
    expect(names).toEqual([])
    window.destroy()
  })

  test('values arrive as they were sent, there and back', async () => {
    // The values are ones that plain JSON would lose or change. `describe` makes the differences
    // visible to the comparison: -0 becomes ["number", true, "0"], an undefined item of the map
    // gets a flag, as JSON would write it as null, and the key names show that `absent` is still
    // there.
    const result = await shown.evaluate(`(async () => {
      const map = new Map([['b', null], [2, new Date(7)], ['a', undefined]])
      const sent = [undefined, { absent: undefined, bytes: new Uint8Array([1, 0, 255]) }, map, 5n, -0, 'ü\\ud800']
      const describe = (values) => values.map((value) => value instanceof Map
        ? ['map', ...[...value].map(([key, item]) => [key, item instanceof Date ? item.getTime() : item, item === undefined])]
        : value?.bytes ? [Object.keys(value), value.bytes.constructor.name, ...value.bytes] : [typeof value, Object.is(value, -0), String(value)])
      const replies = [await example.request('echo', ...sent), example.requestBlocking('echo', ...sent)]
      return replies.map((reply) => JSON.stringify(describe(reply)) === JSON.stringify(describe(sent)))
    })()`)
    expect(result).toEqual([true, true])
  })

  test('a failure reaches the page with its message', async () => {
    const failures =
      await shown.evaluate(`Promise.allSettled([example.request('fail'), example.request('nobody')])
      .then((results) => results.map((result) => result.reason.message))`)
    expect(failures).toEqual(['No such thing', 'No handler for the request "nobody"'])
    await expect(shown.evaluate(`example.requestBlocking('nobody')`)).rejects.toThrow('No handler')
  })

  test('a reply that cannot be written is a failure too', async () => {
    // Wraps 0 in as many arrays as asked: depth 0 gives 0, and depth 2 gives [[0]].
    const nested = (depth: number) =>
      Array.from({ length: depth }).reduce<MessageValue>((inner) => [inner], 0)
    messages.handleBlocking('nested', (_sender, depth: number) => nested(depth))
    const outcomes = await shown.evaluate<string[]>(`Array.from({ length: 100 }, (_, index) => {
      try { return typeof example.requestBlocking('nested', index * 100) } catch { return 'failure' }
    })`)
    // Depths run from 0 to 9900. Depth 0 yields the number, moderate depths an array, and the
    // deepest a failure. All three must occur, which shows that the limit was crossed and that the
    // page still got an answer beyond it.
    expect(new Set(outcomes)).toEqual(new Set(['number', 'object', 'failure']))
  })

  test('a late reply to the last document settles no request of the next', async () => {
    const replies: ((reply: string) => void)[] = []
    messages.handle('wait', () => new Promise<string>((resolve) => replies.push(resolve)))
    const other = await example.open()
    // `void` keeps `evaluate` from awaiting the request, which gets no reply until later.
    await other.evaluate(`void example.request('wait')`)
    await expect.poll(() => replies).toHaveLength(1)
    await other.reload()
    // Not awaited yet, since the replies are given below. With twenty requests open, a late reply
    // matched by a number that starts again with each document would likely hit one of them.
    const received = other.evaluate<string[]>(
      `Promise.all(Array.from({ length: 20 }, () => example.request('wait')))`,
    )
    await expect.poll(() => replies).toHaveLength(21)
    // The first entry belongs to the document that is gone. It is answered before the others,
    // while all requests of the new document are still open.
    for (const [index, reply] of replies.entries()) reply(index === 0 ? 'late' : 'new')
    expect(new Set(await received)).toEqual(new Set(['new']))
    other.window.destroy()
  })

  test('messages wait for their page, and there for the first listener', async () => {
    const unsubscribe = example.desktop.on('windowCreated', ({ page }) =>
      page.push('news', 'before the page'),
    )
    const other = await example.open()
    unsubscribe()
    const { page } = other.window
    page.push('news', 'before the listener')
    // Makes sure that the second message has reached the page while nobody there listens for
    // "news".
    await other.settle()
    await other.evaluate(`window.heard = []; void example.on('news', (text) => heard.push(text))`)
    page.push('news', 'later')
    await other.settle()
    expect(await other.evaluate('heard')).toEqual(['before the page', 'before the listener', 'later'])
    other.window.destroy()
  })

  test('order is kept over all kinds', async () => {
    const seen: MessageValue[] = []
    // All three kinds write into one list. The round with i = 3 must add 3, 4 and 5, by a message,
    // a request and a blocking request in turn. Awaiting the last request is enough, because the
    // blocking request after it has already returned.
    messages.on('order', (_sender, value: MessageValue) => seen.push(value))
    messages.handle('order', (_sender, value: MessageValue) => seen.push(value))
    messages.handleBlocking('order', (_sender, value: MessageValue) => seen.push(value))
    await shown.evaluate(`(async () => {
      let last
      for (let i = 0; i < 90; i += 3) {
        example.send('order', i)
        last = example.request('order', i + 1)
        example.requestBlocking('order', i + 2)
      }
      await last
    })()`)
    expect(seen).toEqual(Array.from({ length: 90 }, (_, index) => index))
  })

  test('20 MB of bytes and a text of 10 MB pass', async () => {
    // The repeated text has 8 characters, and 8 × 1,250,000 makes 10,000,000. Only lengths and
    // ends are returned, to keep the data out of the result of `evaluate`.
    const sizes =
      await shown.evaluate(`example.request('echo', new Uint8Array(20_000_000).fill(7), 'Zeile ä\\n'.repeat(1_250_000))
      .then(([bytes, text]) => [bytes.length, bytes.at(-1), text.length, text.slice(-2)])`)
    expect(sizes).toEqual([20_000_000, 7, 10_000_000, 'ä\n'])
  })

  test('a long text passes, whatever its parts begin with', async () => {
    // The text consists of plus signs alone, so wherever it is cut, each part begins with one.
    const text = `example.request('echo', '+'.repeat(50_000)).then(([text]) => text.length)`
    expect(await shown.evaluate(text)).toBe(50_000)
  })

  test('texts of every length and kind arrive once, whole and in their order', async () => {
    messages.on('mirror', (sender, ...values: MessageValue[]) => sender.push('mirror', ...values))
    // The fixed seed produces the same texts in every run. Subtracting the index varies the
    // lengths and so the places where texts are cut: an emoji of length 2 at index 5 with 20,000
    // gives 10,000 - 5 = 9995 repeats. Each text goes out as a message that is mirrored back and
    // also as a request, blocking for every fourth index.
    const wrong = await shown.evaluate(`(async () => {
      const parts = ['+', 'here', '["', '\\\\', '\\0', '\\ud800', '😀', 'a😀', '\\u2028', 'ü']
      const lengths = [200, 20_000, 20_000, 40_000, 200_000, 500_000]
      let seed = 7
      const oneOf = (list) => list[(seed = (seed * 48_271) % 2_147_483_647) % list.length]
      const texts = Array.from({ length: 20 }, (_, index) => {
        const part = oneOf(parts)
        return part.repeat(oneOf(lengths) / part.length - (index % 30))
      })
      const mirrored = []
      const end = new Promise((resolve) => {
        example.on('mirror', (index, text) => mirrored.push([index, text]) === texts.length && resolve())
      })
      const kinds = texts.map(async (text, index) => {
        example.send('mirror', index, text)
        const [reply] = index % 4 ? await example.request('echo', text) : example.requestBlocking('echo', text)
        return reply === text
      })
      const replies = await Promise.all(kinds)
      await end
      return texts.flatMap((text, index) =>
        replies[index] && mirrored[index][0] === index && mirrored[index][1] === text ? [] : [index])
    })()`)
    // Holds the indexes of texts whose reply or mirrored copy was changed or out of place.
    expect(wrong).toEqual([])
  })

  test('what a page has sent arrives before its document goes', async () => {
    const parting = vi.fn()
    messages.on('parting', (_sender, text: string) => parting(text.length))
    const other = await example.open()
    // Large enough that the message may still be on its way when the reload begins.
    await other.evaluate(`example.send('parting', '+'.repeat(10_000_000))`)
    // Looking for a hang would give the page more time.
    const hang = vi.spyOn(PageLiveness.prototype, 'endHang').mockResolvedValue(false)
    await other.reload()
    hang.mockRestore()
    expect(parting).toHaveBeenCalledExactlyOnceWith(10_000_000)
    other.window.destroy()
  })

  test('a page that waits for replies all the time gives way to another document', async () => {
    const other = await example.open()
    // Five blocking requests in an interval without delay keep the page waiting almost constantly.
    // The timer goes with its document, so each round sets it again. `reload` resolves only after
    // the next document has loaded, so a page that did not give way would hold up the test.
    const askOften = `void setInterval(() => { for (let i = 0; i < 5; i++) example.requestBlocking('echo') })`
    for (let round = 0; round < 3; round++) {
      await other.evaluate(askOften)
      await other.reload()
    }
    other.window.destroy()
  })

  test('a long message also arrives when no file can be written for it', async () => {
    const spool = spoolFolder(join(example.desktop.folder('userData'), 'browser'))
    rmSync(spool, { recursive: true })
    // Wherever a piece ends, one of the halves has a character there.
    const half = '😀'.repeat(200_000)
    // An emoji takes two code units and the quote one. A cut at an even offset falls between
    // emojis in the first half but splits one in the second; at an odd offset it is the reverse.
    // The pattern below counts whole characters, so a broken pair fails it.
    messages.handle('long', () => `${half}"${half}`)
    const isWhole = `example.request('long').then((text) => /^😀{200000}"😀{200000}$/u.test(text))`
    expect(await shown.evaluate(isWhole)).toBe(true)
    // Later tests use the same browser and need the folder again.
    mkdirSync(spool)
  })

  test('only the page itself can send messages: not its frames, and not its own code without the bridge', async () => {
    const heard = vi.fn()
    messages.on('intruder', heard)
    // The first three results come from a script inside the frame, the last two from outside, for
    // the frame's window and the page's own. Had either binding existed, it would have been called
    // with a message that `heard` would notice.
    const found = await shown.evaluate(`(async () => {
      const frame = document.body.appendChild(document.createElement('iframe'))
      frame.srcdoc = '<script>parent.found = [typeof shellPage, typeof shellOverlay, typeof example]</script>'
      await new Promise((resolve) => { frame.onload = resolve })
      const spoken = [frame.contentWindow.shellPage, window.shellPage].map((binding) => {
        binding?.('["send","intruder",[]]')
        return typeof binding
      })
      frame.remove()
      return [...found, ...spoken]
    })()`)
    expect(found).toEqual(['undefined', 'undefined', 'undefined', 'undefined', 'undefined'])
    expect(heard).not.toHaveBeenCalled()
  })

  test('typing goes on while ten thousand messages arrive', async () => {
    await shown.click('#field')
    // Each message keeps the page busy for 0.05 milliseconds, so ten thousand take at least half a
    // second, long enough for keys to fall in between.
    await shown.evaluate(`(() => {
      window.arrived = 0
      window.worst = 0
      example.on('flood', () => { arrived++; const end = performance.now() + 0.05; while (performance.now() < end); })
      document.querySelector('#field').addEventListener('keydown', (event) => {
        worst = Math.max(worst, performance.now() - event.timeStamp)
        window.arrivedAtLastKey = arrived
      })
    })()`)
    for (let index = 0; index < 10_000; index++) shown.window.page.push('flood', { index })
    for (const letter of 'abcdef') await shown.press(letter)
    const state = await shown.evaluate<{ text: string; worst: number; atLastKey: number }>(
      `({ text: document.querySelector('#field').value, worst, atLastKey: arrivedAtLastKey })`,
    )
    expect(state.text).toBe('abcdef')
    // The last key was handled before the flood was over, so typing did not have to wait for its
    // end.
    expect(state.atLastKey).toBeLessThan(10_000)
    await vi.waitFor(async () => expect(await shown.evaluate('arrived')).toBe(10_000), 60_000)
  })
})
