/*
 * Checks how the shell fetches over HTTP and how a page loads pictures, against a local server
 * that plays both the proxy and the site. The browser uses that server as its proxy, so a request
 * for SITE arrives there, is recorded in requests and is answered from PAGES by its path. Tests
 * then compare what the caller or an Image got with what the proxy saw. The proxy must listen
 * before the desktop starts.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ENDLESS_DRAWING } from '../../test/e2e/hostileDocuments'
import type { FetchOptions } from '../src/index'
import { ExampleDesktop, type ExampleWindow } from './exampleDesktop'

/** No name server knows this host: only the proxy can reach it. */
const SITE = 'http://site.invalid'
const MEGABYTE = 1024 * 1024
/**
 * 251 is prime, so the pattern does not line up with chunks sized in powers of two, and a lost or
 * swapped chunk shows: index 256 holds 5, not 0.
 */
const BYTES = Buffer.from(Array.from({ length: MEGABYTE }, (_, index) => index % 251))

const SQUARE = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><path d="M0 0h9v9"/></svg>'

/** A few kilobytes. */
const PACKED_MEGABYTES = gzipSync(SQUARE + ' '.repeat(15 * MEGABYTE))

/**
 * Nothing resets this count, so a second test reading /endless would start from the old value.
 */
let sentMegabytes = 0
/**
 * Keys are paths without host or query. /broken fails before any header is sent, while /torn
 * closes the connection without ending its chunked body and so fails during reading.
 */
const PAGES: Readonly<Record<string, RequestListener>> = {
  '/bytes': (_, response) => response.writeHead(200, { 'content-type': 'image/png', title: 'é' }).end(BYTES),
  '/packed': (_, response) => response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync(BYTES)),
  '/moved': (_, response) => response.writeHead(302, { location: '/bytes#a', 'set-cookie': 'a=b' }).end(),
  '/circle': (_, response) => response.writeHead(302, { location: '/circle' }).end(),
  '/to-file': (_, response) => response.writeHead(302, { location: import.meta.url }).end(),
  '/locked': (_, response) => response.writeHead(401, { 'www-authenticate': 'Basic realm="a"' }).end(),
  '/broken': (request) => request.socket.destroy(),
  '/torn': (request, response) => response.write(BYTES, () => request.socket.end()),
  '/silent': () => {},
  '/stalled': (_, response) => response.writeHead(200, { 'content-type': 'image/png' }).write(BYTES),
  '/a.svg': (_, response) =>
    response
      .writeHead(200, { 'content-type': 'image/svg+xml', 'content-encoding': 'gzip' })
      .end(gzipSync(SQUARE)),
  '/large.svg': (_, response) =>
    response
      .writeHead(200, { 'content-type': 'image/svg+xml', 'content-encoding': 'gzip' })
      .end(PACKED_MEGABYTES),
  '/uses.svg': (_, response) =>
    response.writeHead(200, { 'content-type': 'image/SVG+xml' }).end(ENDLESS_DRAWING),
  '/endless': (_, response) => {
    // The next megabyte is written from the callback of the last, so the count follows what the
    // connection takes. A closed connection passes an error, which ends the chain.
    const write = () => response.write(BYTES, (error) => error || (++sentMegabytes && write()))
    write()
  },
}

const example = new ExampleDesktop('--headless')
const requests: IncomingMessage[] = []
const proxy = createServer((request, response) => {
  requests.push(request)
  PAGES[request.url?.replace(SITE, '').replace(/\?.*/, '') ?? '']?.(request, response)
})
let abort: AbortController
let shown: ExampleWindow

const get = (path: string, redirect: FetchOptions['redirect'] = 'follow') =>
  example.desktop.fetch(SITE + path, { redirect, signal: abort.signal })
const read = async (...request: Parameters<typeof get>) =>
  Buffer.from(await (await get(...request)).arrayBuffer())

beforeAll(async () => {
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  example.desktop.addSwitch('proxy-server', `127.0.0.1:${(proxy.address() as AddressInfo).port}`)
  await example.start()
  shown = await example.open()
})
beforeEach(() => {
  abort = new AbortController()
  requests.length = 0
})
afterAll(async () => {
  await example.end()
  proxy.closeAllConnections()
  proxy.close()
})

test('responses arrive whole through the proxy, also several at once, and nothing else is requested', async () => {
  const bodies = await Promise.all(['/bytes', '/bytes', '/packed'].map((path) => read(path)))
  expect(bodies.map((body) => body.equals(BYTES))).toEqual([true, true, true])
  expect(requests).toHaveLength(3)
})

test('a redirect is followed without cookies, or refused before it is followed', async () => {
  expect((await get('/moved')).headers.get('content-type')).toBe('image/png')
  // This ends the first request, whose body was not read. The next one needs a new controller,
  // since an aborted signal stays aborted.
  abort.abort()
  abort = new AbortController()
  await expect(get('/moved', 'error')).rejects.toThrow('Unexpected redirect')
  expect(requests.map(({ url }) => url)).toEqual(['/moved', '/bytes', '/moved'].map((path) => SITE + path))
  expect(requests.filter(({ headers }) => headers.cookie ?? headers.referer ?? headers.origin)).toEqual([])
})

test('a request reports its start once, however often it is redirected', async () => {
  // The mock returns how many requests the proxy had seen, so a single 0 means one call, made
  // before the first of the two requests arrived.
  const onSent = vi.fn(() => requests.length)
  await example.desktop.fetch(`${SITE}/moved`, { redirect: 'follow', signal: abort.signal, onSent })
  abort.abort()
  expect(onSent.mock.results.map(({ value }) => value)).toEqual([0])
})

test('nobody is asked for a password', async () => {
  expect((await get('/locked')).status).toBe(401)
})

test.each([
  ['/circle', 'Too many redirects'],
  ['/to-file', 'Unsupported scheme file:'],
  ['/broken', 'Request failed'],
  ['/torn', 'network error'],
])('%s fails: %s', async (path, error) => {
  await expect(read(path)).rejects.toThrow(error)
})

test.each(['/silent', '/stalled'])('aborting %s ends the wait and the connection', async (path) => {
  const reading = read(path)
  // The abort must come after the request has reached the proxy, or there would be no connection
  // whose end could be checked.
  await vi.waitFor(() => expect(requests).toHaveLength(1), 60_000)
  abort.abort(new Error('Too late'))
  await expect(reading).rejects.toThrow('Too late')
  await vi.waitFor(() => expect(requests[0]?.socket.destroyed).toBe(true), 60_000)
})

test('an endless body is not downloaded far beyond what is read', async () => {
  let length = 0
  for await (const chunk of (await get('/endless')).body ?? []) {
    length += chunk.length
    // Leaving the loop cancels the body, which has to close the connection. The limit of 40 leaves
    // room for megabytes that were buffered on the way.
    if (length > 5 * MEGABYTE) break
  }
  await vi.waitFor(() => expect(requests[0]?.socket.destroyed).toBe(true), 60_000)
  expect(sentMegabytes).toBeLessThan(40)
})

/** How pictures end that a page asks for at once. */
const show = (...paths: readonly string[]) =>
  shown.evaluate(`Promise.all(${JSON.stringify(paths)}.map((path) => new Promise((resolve) => {
    const picture = new Image()
    picture.onload = picture.onerror = ({ type }) => resolve(type)
    picture.src = '${SITE}' + path
  })))`)

test.each([
  ['/moved', 'error'],
  ['/a.svg', 'load'],
  ['/uses.svg', 'error'],
])('%s ends with %s as a picture in a page', async (path, event) => {
  expect(await show(path)).toEqual([event])
})

test('pictures that are sent packed unpack to a limited length in all', async () => {
  // Different queries make 20 separate pictures of about 15 MB each, 300 MB in all. Which of them
  // fail is left open; the small picture afterwards shows that the limit does not outlast them.
  const paths = Array.from({ length: 20 }, (_, index) => `/large.svg?${index}`)
  const ends = await show(...paths)
  expect(ends).toContain('error')
  expect(await show('/a.svg?again')).toEqual(['load'])
})
