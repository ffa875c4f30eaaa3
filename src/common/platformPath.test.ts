/*
 * Checks the path functions of both syntaxes with fixed current folders, so the results do not
 * depend on the system that runs the tests. The tables call the functions while the tests are
 * being collected, and each test then only compares two strings.
 */
import { describe, expect, test } from 'vitest'
import { createPlatformPath } from './platformPath'

describe('POSIX paths', () => {
  const path = createPlatformPath(false, '/home/u')
  test.each([
    [path.normalize('/a/./b/../c/'), '/a/c/'],
    [path.normalize('../a/..'), '..'],
    [path.normalize(''), '.'],
    [path.join('a', '', '../..', 'b'), '../b'],
    [path.resolve('notes', '../x.md'), '/home/u/x.md'],
    [path.relative('/a/b/c', '/a/d'), '../../d'],
    [path.relative('/a', '/a'), ''],
    [path.dirname('/a/b.md'), '/a'],
    [path.dirname('b.md'), '.'],
    [path.basename('/a/b.md/', '.md'), 'b'],
    [path.extname('/a/.hidden'), ''],
    [path.extname('a.b.md'), '.md'],
    [path.format({ dir: '/a', name: 'b', ext: 'md' }), '/a/b.md'],
  ])('%s', (actual, expected) => {
    expect(actual).toBe(expected)
  })

  test('parse', () => {
    expect(path.parse('/a/b.md')).toEqual({ root: '/', dir: '/a', base: 'b.md', ext: '.md', name: 'b' })
  })
})

describe('Windows paths', () => {
  // The drive of this folder matters: resolving "notes" takes both C: and the folders from here,
  // while "D:\a" followed by "\b" takes nothing from it.
  const path = createPlatformPath(true, 'C:\\Users\\u')
  test.each([
    [path.normalize('c:/a/./b/../c'), 'c:\\a\\c'],
    [path.normalize('C:'), 'C:.'],
    [path.normalize('//server/share/a/../..'), '\\\\server\\share\\'],
    [path.join('C:\\', 'a', '..\\b'), 'C:\\b'],
    [path.join('\\', '\\a'), '\\a'],
    [path.resolve('notes'), 'C:\\Users\\u\\notes'],
    [path.resolve('D:\\a', '\\b'), 'D:\\b'],
    [path.relative('C:\\A\\b', 'c:\\a\\C'), '..\\C'],
    [path.relative('C:\\a', 'D:\\a'), 'D:\\a'],
    [path.dirname('C:\\a'), 'C:\\'],
    [path.basename('C:\\a/b.md'), 'b.md'],
  ])('%s', (actual, expected) => {
    expect(actual).toBe(expected)
  })

  test('what is absolute', () => {
    const paths = ['C:\\a', '\\a', '\\\\server\\share', 'C:a', 'a']
    // The function is handed to map without its object, which works because the path functions are
    // closures and do not use this.
    expect(paths.map(path.isAbsolute)).toEqual([true, true, true, false, false])
  })
})
