/*
 * Checks how image sources become addresses to load, to export and to write as Markdown. The
 * document's folder is the global DIRNAME, read at the time of each call, so tests that need it
 * set it first, and it is cleared after each test.
 */
import { afterEach, describe, expect, test } from 'vitest'
import {
  encodeDirnameForUrl,
  getImageSrc,
  imageToMarkdown,
  localPathToFileUrl,
  resolveExportImageSrc,
} from './image'

afterEach(() => {
  globalThis.DIRNAME = undefined
})

describe('the address of an image in the folder "/my docs/50%?#"', () => {
  // The folder is a plain path, so its "%", "?" and "#" are encoded, while a source counts as
  // encoded already: "a%20b.PNG" keeps its "%20".
  const folder = 'file:///my docs/50%25%3F%23'

  test.each([
    ['a.png', `${folder}/a.png`],
    ['./b/../a%20b.PNG', `${folder}/a%20b.PNG`],
    ['../a.png', 'file:///my docs/a.png'],
    ['/x/a.png', 'file:///x/a.png'],
    ['C:\\x\\a.png', 'file:///C:/x/a.png'],
    ['\\\\host\\share\\a.png', 'file://host/share/a.png'],
    ['https://a.bc/d.png?e', 'https://a.bc/d.png?e'],
    ['data:image/png;base64,iVBORw0K', 'data:image/png;base64,iVBORw0K'],
    ['a.txt', ''],
    ['a.pngx', ''],
  ])('%s', (src, address) => {
    globalThis.DIRNAME = '/my docs/50%?#'
    expect(getImageSrc(src)).toEqual({ isUnknownType: false, src: address })
  })
})

test('a remote address without an extension has to be asked for its type', () => {
  expect(getImageSrc('http://localhost:8080/image')).toEqual({
    isUnknownType: true,
    src: 'http://localhost:8080/image',
  })
})

test('exported images are found from anywhere', () => {
  globalThis.DIRNAME = '/docs'
  // "%5c" is an encoded backslash and becomes a slash before the path is joined to the folder.
  expect(resolveExportImageSrc('assets%5ca.png')).toBe('file:///docs/assets/a.png')
  expect(resolveExportImageSrc('https://a.bc/d.png')).toBe('https://a.bc/d.png')
  globalThis.DIRNAME = ''
  // Without a folder there is nothing to join to, so a relative source stays as it is.
  expect(resolveExportImageSrc('a.png')).toBe('a.png')
})

test('a path on a Windows share names its host', () => {
  expect(localPathToFileUrl('\\\\host\\share\\a.png')).toBe('file://host/share/a.png')
})

describe('an image as Markdown', () => {
  // A "?" right behind an image extension begins a query and stays; the one in "what?.png" becomes
  // "%3F". In descriptions, paired brackets stay and a lone one is escaped, as is a last
  // backslash, which would otherwise swallow the closing bracket.
  test.each([
    [{ src: 'my (1) #2.png' }, '![](my%20%281%29%20%232.png)'],
    [{ src: 'a.png', alt: 'b', title: 'c "d"' }, '![b](a.png "c \\"d\\"")'],
    [{ src: '100%/what?.png' }, '![](100%25/what%3F.png)'],
    [{ src: 'a%20b.png?raw=true' }, '![](a%20b.png?raw=true)'],
    [{ src: 'https://a.bc/d.png?e=%#f' }, '![](https://a.bc/d.png?e=%#f)'],
    [{ src: encodeDirnameForUrl('a%20b.png') }, '![](a%2520b.png)'],
    [{ src: 'a.png', alt: '[a] b]c\\]' }, '![[a] b\\]c\\]](a.png)'],
    [{ src: 'a.png', alt: 'a[b\\' }, '![a\\[b\\\\](a.png)'],
  ])('%j', (image, markdown) => {
    expect(imageToMarkdown(image)).toBe(markdown)
  })
})
