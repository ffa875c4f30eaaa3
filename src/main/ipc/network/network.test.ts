/*
 * Tests the network helpers against a real HTTP server on this machine, whose answers are looked
 * up by path in ANSWERS. The image tests call `fetchImage` with redirects refused, while those for
 * links go through a fetch that leaves after a delay and reports it. The last tests cover image
 * sources of several kinds and the building of PlantUML addresses, which needs no server. The
 * counter `sent` is shared: the `/endless` case fills it and a later test reads it.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import iconv from 'iconv-lite'
import type { Fetch } from 'shell'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { buildPlantumlUrl } from './diagrams'
import { fetchImage } from './image'
import { readClipboardImageSource } from './imageSource'
import { fetchLinkHtml } from './linkHtml'

const MEGABYTE = 1024 * 1024
const html = (text: string, charset: string) => iconv.encode(text, charset)

/** Endless responses; `sent` is how much of one was taken. */
let sent = 0
const endless: RequestListener = (_, response) => {
  response.writeHead(200, { 'content-type': 'image/png' })
  const write = () => {
    // `write` returns false once the buffer is full, but that chunk was taken as well, hence the
    // extra count after the loop. The next 'drain' carries on.
    while (response.write(Buffer.alloc(MEGABYTE))) sent += 1
    sent += 1
  }
  response.on('drain', write)
  write()
}

/**
 * `/large` sends one byte and never ends, so its declared length alone must lead to the refusal.
 * `/silent` sends nothing, which leaves only the time limit to end the request.
 */
const ANSWERS: Readonly<Record<string, RequestListener>> = {
  '/image': (request, response) => {
    // A cookie sent along would come back as the body, and the image would no longer be a megabyte
    // long.
    response
      .writeHead(200, { 'content-type': 'image/png; a=b' })
      .end(request.headers.cookie ?? Buffer.alloc(MEGABYTE))
  },
  '/untyped': (_, response) => response.writeHead(200).end('x'),
  '/missing': (_, response) => response.writeHead(404).end(),
  '/moved': (_, response) => response.writeHead(302, { location: '/image' }).end(),
  '/large': (_, response) =>
    response.writeHead(200, { 'content-type': 'image/png', 'content-length': 2 ** 30 }).write('x'),
  '/endless': endless,
  '/drip': (_, response) => {
    response.writeHead(200, { 'content-type': 'text/html' }).write('<title>')
    // With a byte every 100 milliseconds the connection is never idle for long, so only a limit on
    // the whole response ends it.
    const timer = setInterval(() => response.write('x'), 100)
    response.on('close', () => clearInterval(timer))
  },
  '/silent': () => {},
  '/page': (_, response) =>
    response.writeHead(200, { 'content-type': 'text/html' }).end('<title>a &amp; é</title>'),
  '/japanese': (_, response) =>
    response
      .writeHead(200, { 'content-type': 'text/html' })
      .end(html('<head><meta charset="Shift_JIS"><title>日本語</title>', 'shiftjis')),
  '/russian': (_, response) =>
    response
      .writeHead(200, { 'content-type': 'text/html;charset=koi8-r' })
      .end(html('<title>Привет</title>', 'koi8r')),
  '/strange': (_, response) =>
    response.writeHead(200, { 'content-type': 'text/html;charset=x-none' }).end('é'),
  '/text': (_, response) => response.writeHead(200, { 'content-type': 'text/htmlish' }).end('x'),
  '/long': (_, response) =>
    response.writeHead(200, { 'content-type': 'text/html' }).end('x'.repeat(MEGABYTE + 1)),
}

let server: Server
let address: string
beforeAll(async () => {
  server = createServer((request, response) => ANSWERS[request.url ?? '']?.(request, response))
  // Port 0 lets the system choose a free one, which is read back for `address`.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  // `close` alone would wait for connections that are still open, such as that of `/silent`.
  server.closeAllConnections()
  server.close()
})

describe('an image from the web', () => {
  const get = (path: string) => fetchImage(address + path, { redirect: 'error' }, fetch)

  test('arrives whole', async () => {
    const image = await get('/image')
    expect(image).toMatchObject({ ok: true, mime: 'image/png; a=b' })
    expect(image.ok && image.data.length).toBe(MEGABYTE)
  })

  test.each([
    ['/missing', 'HTTP 404'],
    ['/page', 'Unexpected content type text/html'],
    ['/untyped', 'Unexpected content type '],
    ['/large', 'Response too large'],
    ['/endless', 'Response too large'],
    ['/moved', expect.any(String)],
  ])('%s: %s', async (path, error) => {
    expect(await get(path)).toEqual({ ok: false, error })
  })

  test('is not read much further than its limit', () => {
    // Needs the `/endless` case to have run before. The count is in megabytes: 20 may be read, and
    // the rest up to 40 leaves room for what the buffers on the way take in.
    expect(sent).toBeGreaterThan(0)
    expect(sent).toBeLessThan(40)
  })

  test('gives up on a server that never responds', async () => {
    // Only these two are faked, so that the network goes on as usual. The limit is set before
    // `get` returns, and the clock can be advanced at once.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const answer = get('/silent')
    vi.advanceTimersByTime(15_000)
    expect(await answer).toEqual({ ok: false, error: 'No answer within 15 seconds' })
    vi.useRealTimers()
  })
})

describe('the page behind a link', () => {
  const leavingAfter =
    (milliseconds: number): Fetch =>
    async (link, options) => {
      await wait(milliseconds)
      // Restarts the time limit, as the desktop's fetch does when the request leaves.
      options.onSent?.()
      return fetch(link, options)
    }

  // `/russian` is decoded by its header and `/japanese` by its meta tag; `/strange` names an
  // unknown charset and falls back to UTF-8. `/long` is one byte over the limit, and `/drip` runs
  // out of time.
  test.each([
    ['/page', '<title>a &amp; é</title>'],
    ['/japanese', '<head><meta charset="Shift_JIS"><title>日本語</title>'],
    ['/russian', '<title>Привет</title>'],
    ['/strange', 'é'],
    ['/text', ''],
    ['/missing', ''],
    ['/long', ''],
    ['/drip', ''],
  ])('%s', async (path, expected) => {
    expect(await fetchLinkHtml(address + path, leavingAfter(0))).toBe(expected)
  })

  test('has all of its time though the network is slow to start', async () => {
    // The 1600 milliseconds exceed the limit of 1500, but until the request leaves 5000 are
    // allowed. After that the 1500 start anew.
    expect(await fetchLinkHtml(`${address}/strange`, leavingAfter(1600))).toBe('é')
  })

  test('is asked for on the web only', async () => {
    const request = vi.fn()
    for (const link of ['file:///etc/passwd', 'data:text/html,x', 'javascript:1', 'no link']) {
      expect(await fetchLinkHtml(link, request)).toBe('')
    }
    expect(request).not.toHaveBeenCalled()
  })
})

test('the source of an image', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  // The space and the `#` are escaped in the file's address, so dropping query and fragment must
  // leave them in the name. The capitals show that the ending is matched in either case.
  const image = join(folder, 'a #1.SVG')
  writeFileSync(image, '<svg/>')
  const read = (source: string) => readClipboardImageSource(source, fetch)
  expect(await read(`${pathToFileURL(image)}?v=1`)).toEqual({
    ok: true,
    mime: 'image/svg+xml',
    data: Buffer.from('<svg/>'),
  })
  expect(await read('data:image/gif;base64,R0lG')).toEqual({
    ok: true,
    mime: 'image/gif',
    data: Buffer.from('GIF'),
  })
  // The same answer is refused in the image tests above; a source for the clipboard may leave its
  // type open, and may redirect.
  expect(await read(`${address}/untyped`)).toMatchObject({ ok: true, mime: 'application/octet-stream' })
  expect(await read(`${address}/moved`)).toMatchObject({ ok: true })
  for (const source of ['data:text/html,x', 'javascript:1', 'ftp://example.org/a.png']) {
    expect(await read(source)).toEqual({ ok: false, error: 'Unsupported image source' })
  }
  expect(await read(`${pathToFileURL(join(folder, 'none.png'))}`)).toMatchObject({ ok: false })
  rmSync(folder, { recursive: true })
})

test.skipIf(process.platform === 'win32')('a device without end is no image', async () => {
  // The file's status is checked before anything is read, so the endless device is never opened
  // for its bytes.
  const error = 'Not an image file'
  expect(await readClipboardImageSource('file:///dev/zero', fetch)).toEqual({ ok: false, error })
})

test('PlantUML diagrams come from the configured server only', () => {
  const own = 'http://localhost:8080/plantuml'
  // The slash at the end is trimmed before the two servers are compared.
  expect(buildPlantumlUrl(`${own}/`, 'SyfF_-1', 'svg', own)).toBe(`${own}/svg/SyfF_-1`)
  // Without a configured server the default of the preferences is the allowed one.
  expect(buildPlantumlUrl('https://www.plantuml.com/plantuml', 'a', 'png', '')).toBe(
    'https://www.plantuml.com/plantuml/png/a',
  )
  // Servers are compared as text, so `/../x` is refused without being resolved.
  const refused = [
    ['http://localhost:8081/plantuml', 'a', 'svg'],
    [`${own}.example.org`, 'a', 'svg'],
    [`${own}/../x`, 'a', 'svg'],
    [own, 'a/b', 'svg'],
    [own, '', 'svg'],
    [own, 'a', 'txt'],
    ['file:///etc', 'a', 'svg'],
  ] as const
  // Keeps the requests that did get an address, so a failure shows which ones slipped through.
  expect(
    refused.filter(([server, encoded, format]) => buildPlantumlUrl(server, encoded, format, own)),
  ).toEqual([])
  // An address with a user is refused even when it equals the configured one.
  expect(buildPlantumlUrl('http://me@host', 'a', 'svg', 'http://me@host')).toBeNull()
})
