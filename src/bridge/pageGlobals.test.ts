/*
 * Tests the page's globals against a shell made of plain functions. `connect` records in `sent`
 * what the page sends and asks while blocking, and `push` plays a message from the main process to
 * the listener of that name. The tests call the page's functions and compare the record or the
 * result.
 */
import { describe, expect, test, vi } from 'vitest'
import type { ShellConnection } from './connection'
import { createPageGlobals } from './pageGlobals'

const BOOT = {
  platform: 'linux',
  arch: 'x64',
  versions: { node: '20' },
  env: { QUIRELLE_VERSION: '1' },
  paths: { ripgrepBinary: '/bin/rg', resources: '/res', userData: '/user', cwd: '/work' },
  isUpdatable: true,
  MARKDOWN_INCLUSIONS: ['*.md'],
}

interface Connected {
  readonly sent: unknown[][]
  readonly push: (name: string, ...values: unknown[]) => void
  readonly page: ReturnType<typeof createPageGlobals>
}

/** A main process that replies with the boot information, and whether two paths are one file. */
function connect(boot: unknown = BOOT, isSameFile: () => unknown = () => true): Connected {
  const sent: unknown[][] = []
  const listeners = new Map<string, (...values: unknown[]) => void>()
  const shell: ShellConnection = {
    send: (...message) => void sent.push(message),
    // Replies with the message itself and leaves no trace in `sent`.
    request: async <Reply>(...message: unknown[]) => message as Reply,
    requestBlocking: <Reply>(name: string, ...values: unknown[]) => {
      // The boot question is answered before anything is recorded, so `sent` is still empty when a
      // test begins and its length counts only the test's own calls.
      if (name === 'lv::boot-info') return boot as Reply
      sent.push([name, ...values])
      return isSameFile() as Reply
    },
    on(name, listener) {
      // Holds one listener for each name: a second one would replace the first, so a test can have
      // only one at a time.
      listeners.set(name, listener as (...values: unknown[]) => void)
      return () => listeners.delete(name)
    },
    pathOf: () => '/dropped.md',
    pathsOfPasted: async () => [],
    setZoomFactor: (factor) => void sent.push(['zoom', factor]),
    holdKeys() {},
    expose() {},
  }
  return { sent, push: (name, ...values) => listeners.get(name)?.(...values), page: createPageGlobals(shell) }
}

test('gives a page its eleven globals in order', () => {
  expect(Object.keys(connect().page)).toEqual([
    'desktopBridge',
    'process',
    'rgPath',
    'fileUtils',
    'path',
    'commandExists',
    'i18nUtils',
    'ripgrep',
    'uploader',
    'fonts',
    'diagram',
  ])
})

test('starts without boot information', () => {
  // Without a boot record the platform is derived from the user agent. This one leads to `win32`,
  // and from there to the backslash expected below.
  vi.stubGlobal('navigator', { userAgent: 'Windows NT 10.0' })
  const { page } = connect(null)
  expect(page.process).toMatchObject({ platform: 'win32', env: {}, versions: {} })
  expect(page).toMatchObject({ rgPath: '', desktopBridge: { isUpdatable: false, paths: {} } })
  expect(page.fileUtils.MARKDOWN_INCLUSIONS).toEqual([])
  expect(page.path.sep).toBe('\\')
})

test('listeners receive an event and the values, until they are removed', () => {
  const { page, push } = connect()
  const { messages } = page.desktopBridge
  const heard: unknown[][] = []
  const listener = (_event: unknown, ...values: unknown[]) => heard.push(values)

  const unsubscribe = messages.on('lv::window-zoom', listener)
  push('lv::window-zoom', 1, 2)
  unsubscribe()
  push('lv::window-zoom', 3)
  // `once` hears 4 and removes itself, so 5 is lost. 3 came after `unsubscribe` and 6 comes after
  // `removeAllListeners`, which leaves the values of two pushes.
  messages.once('lv::window-zoom', listener)
  push('lv::window-zoom', 4)
  push('lv::window-zoom', 5)
  messages.on('lv::window-zoom', listener)
  messages.removeAllListeners('lv::window-zoom')
  push('lv::window-zoom', 6)

  expect(heard).toEqual([[1, 2], [4]])
})

test('ignores invalid zoom factors', () => {
  const { page, sent } = connect()
  const { pageZoom } = page.desktopBridge
  pageZoom.setZoomFactor(0)
  // The cast gets a string past the compiler, as a page in plain JavaScript could.
  pageZoom.setZoomFactor('2' as never)
  pageZoom.setZoomFactor(1.5)
  // Level 0 is valid although factor 0 is not: 1.2 to the power of 0 is 1, the second entry
  // expected.
  pageZoom.setZoomLevel(0)
  expect(sent).toEqual([
    ['zoom', 1.5],
    ['zoom', 1],
  ])
})

describe('isSamePathSync', () => {
  // The last column is how many questions reach the main process. The first pair is equal once
  // normalized, the second differs in length and the third in a letter; only the pair that differs
  // in case has to ask.
  test.each([
    ['/a/./b.md', '/a/b.md', true, 0],
    ['/a/b.md', '/a/bc.md', false, 0],
    ['/a/b.md', '/a/c.md', false, 0],
    ['/a/B.md', '/a/b.md', true, 1],
    ['', '/a', false, 0],
  ])('%s and %s', (a, b, expected, questions) => {
    const { page, sent } = connect()
    expect(page.fileUtils.isSamePathSync(a, b)).toBe(expected)
    expect(sent).toHaveLength(questions)
  })

  test('a failed question means no', () => {
    const { page } = connect(BOOT, () => {
      throw new Error('gone')
    })
    // The two paths differ only in case, so the question is really asked, and its error becomes
    // `false`.
    expect(page.fileUtils.isSamePathSync('/A', '/a')).toBe(false)
  })
})
