/*
 * Checks which extra folders are guessed for a platform and its variables, and how folders are
 * merged into `PATH`.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { appendToEnvPath, extraPathDirs, prependToEnvPath } from './envPath'

describe('extraPathDirs', () => {
  // Each row gives the platform, its variables, folders that must be there and folders that must
  // not. Further folders are allowed, but no duplicates.
  test.each([
    [
      'darwin',
      { HOME: '/Users/u' },
      ['/opt/homebrew/bin', '/Users/u/Library/pnpm', '/Users/u/.local/bin'],
      [],
    ],
    ['linux', { HOME: '/home/u' }, ['/usr/local/bin', '/home/u/.local/share/pnpm'], ['/opt/homebrew/bin']],
    ['linux', { npm_config_prefix: '/opt/node' }, ['/opt/node/bin'], []],
    ['linux', { npm_config_prefix: '~/node' }, [], ['~/node/bin']],
    ['win32', { ProgramData: 'C:\\ProgramData' }, ['C:\\ProgramData\\chocolatey\\bin'], ['/usr/bin']],
  ] as const)('%s with %j', (platform, env, present, absent) => {
    const folders = extraPathDirs(platform, env)
    expect(folders).toEqual(expect.arrayContaining([...present]))
    expect(folders.filter((folder) => absent.includes(folder as never))).toEqual([])
    expect(new Set(folders).size).toBe(folders.length)
  })

  test('Windows without its variables has none', () => {
    expect(extraPathDirs('win32', {})).toEqual([])
  })
})

describe('PATH', () => {
  const original = process.env.PATH
  beforeEach(() => {
    // The empty entry between the colons disappears once folders are added, but survives when
    // there are none.
    process.env.PATH = '/a::/b'
  })
  afterEach(() => {
    process.env.PATH = original
  })

  // `/b` is already present: appending leaves it in its place and adds only `/c`, while prepending
  // moves it to the front in the order given.
  test.each([
    ['guesses go to the end', () => appendToEnvPath(['/b', '/c']), '/a:/b:/c'],
    ["the shell's folders come first", () => prependToEnvPath(['/c', '/b']), '/c:/b:/a'],
    ['nothing to add leaves it as it was', () => appendToEnvPath([]), '/a::/b'],
  ])('%s', (_, change, expected) => {
    change()
    expect(process.env.PATH).toBe(expected)
  })
})
