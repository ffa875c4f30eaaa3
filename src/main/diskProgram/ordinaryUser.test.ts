/*
 * Checks what saving does to a file under real permissions. The module is bundled once into a
 * shared folder, and each save runs it in a child process, which can drop its rights and have a
 * size limit without touching the test runner. The child prints either how it wrote or the error
 * code, and the tests compare that with the file left behind.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, linkSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'rolldown'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { accessTo, FILE_CASES, NOBODY, ownFile } from './testing/fileCases'

let home: string
beforeAll(async () => {
  // mkdtemp makes a folder for its owner alone, but the child must read the bundle as another
  // user.
  home = mkdtempSync(join(tmpdir(), 'quirelle-user-'))
  chmodSync(home, 0o755)
  const output = { file: join(home, 'writeFile.mjs'), format: 'esm' } as const
  await build({ input: join(import.meta.dirname, 'writeFile.ts'), platform: 'node', output })
})
afterAll(() => {
  execFileSync('chmod', ['-R', 'u+w', home])
  rmSync(home, { recursive: true })
})

/** Permissions mean nothing to the administrator, so the saving process gives those rights up. Returns how it wrote. */
function save(path: string, { text = 'new', sizeLimit = 'unlimited' } = {}): string {
  // Groups go first and the user last, since after setuid the process may no longer change its
  // groups. The SIGXFSZ listener keeps the size limit from killing the child, so the write fails
  // with EFBIG.
  const script = `
    const { writeFile } = await import(${JSON.stringify(join(home, 'writeFile.mjs'))})
    if (process.getuid() === 0) process.setgroups([]), process.setgid(${NOBODY}), process.setuid(${NOBODY})
    process.on('SIGXFSZ', () => {})
    let way = 'replaced'
    const beforeOverwrite = async () => { way = 'in place' }
    console.log(await writeFile(...process.argv.slice(1), { beforeOverwrite }).then(() => way, ({ code }) => code))`
  const command = [process.execPath, '--input-type=module', '-e', script, path, text]
  // The "sh" after the script fills $0, so "$@" starts with the path of node.
  const limited = ['-c', `ulimit -f ${sizeLimit}; exec "$@"`, 'sh', ...command]
  return execFileSync('sh', limited, { encoding: 'utf8', cwd: home }).trim()
}

describe.runIf(process.platform !== 'win32')('an ordinary user', () => {
  test.for(FILE_CASES)(
    'saves a file %s, and changes nothing but its text',
    ([, lack, arrange, way], { skip }) => {
      skip(lack !== '', lack)
      const path = ownFile(home)
      arrange(path)
      const access = accessTo(path)
      expect(save(path)).toBe(way)
      expect(readFileSync(path, 'utf8')).toBe('new')
      expect(accessTo(path)).toEqual(access)
    },
  )

  // The second name makes nlink 2, so the file is written in place. The limit stops the 10,000
  // letters partway, and the old 12 bytes are then put back and the file cut to that length.
  test.each([
    ['is write-protected', (path: string) => chmodSync(path, 0o444), 'EACCES'],
    ['finds no room in its place', (path: string) => linkSync(path, `${path}.link`), 'EFBIG'],
  ])('keeps the old text of a file that %s', (_, arrange, code) => {
    const path = ownFile(home)
    arrange(path)
    expect(save(path, { text: 'n'.repeat(10_000), sizeLimit: '4' })).toBe(code)
    expect(readFileSync(path, 'utf8')).toBe('old and long')
  })
})
