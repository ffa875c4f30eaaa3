/*
 * Runs the upload handler against real shell scripts, and checks the parsing of PicGo's output
 * apart from it. A helper writes the script into a fresh folder, catches the handler at its
 * registration and calls it as a page would. What a script received is read back from files in
 * that folder. The suite that needs scripts is skipped on Windows.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Messages, Page } from 'shell'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { registerUploaderHandlers } from '.'
import { parsePicgoOutput } from './picgoOutput'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  // `/bin/false` exits at once with an error, so a shell started from this variable adds nothing
  // from the tester's own profile.
  vi.stubEnv('SHELL', '/bin/false')
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

/** Uploads with a script that keeps its argument and a copy of the image. */
function upload(image: unknown, script: string, currentUploader = 'cliScript') {
  // PicGo is looked up by name, so its script must be called `picgo`. The other name has a space
  // in it, which has to survive the start of the program.
  const cliScript = join(folder, currentUploader === 'picgo' ? 'picgo' : 'upload it.sh')
  writeFileSync(cliScript, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  vi.stubEnv('FOLDER', folder)
  let handler: ((sender: Page, ...values: never[]) => unknown) | undefined
  const messages = { handle: (_: string, given: typeof handler) => (handler = given) } as unknown as Messages
  registerUploaderHandlers(messages, () => ({ currentUploader, cliScript }))
  const request = { pathname: join(folder, 'note.md'), image, isPath: typeof image === 'string' }
  return Promise.resolve(handler?.({} as Page, request as never))
}

/**
 * The copy is needed because a temporary image is gone by the time the test looks.
 */
const KEEP = 'printf %s "$1" > "$FOLDER/argument"; cp "$1" "$FOLDER/copy"'

describe.skipIf(process.platform === 'win32')('an upload', () => {
  test('hands the path over as it is', async () => {
    const name = `a "b" $(c); 'd'.png`
    writeFileSync(join(folder, name), 'image')
    // `cat` ends only when its input is closed; without that the upload would hang here.
    expect(await upload(name, `${KEEP}; cat; echo " https://example.org/a.png "`)).toBe(
      'https://example.org/a.png',
    )
    expect(readFileSync(join(folder, 'argument'), 'utf8')).toBe(join(folder, name))
  })

  test('of bytes leaves no file behind, also when it fails', async () => {
    const image = { data: new Uint8Array([1, 2, 3]), name: 'image.png' }
    for (const outcome of ['echo https://example.org', 'echo broken >&2; exit 1']) {
      const result = upload(image, `${KEEP}; ${outcome}`)
      if (outcome.includes('exit')) await expect(result).rejects.toThrow('broken')
      else expect(await result).toBe('https://example.org')
      const path = readFileSync(join(folder, 'argument'), 'utf8')
      expect(path).toMatch(/quirelle-upload-.+\.png$/)
      expect(readFileSync(join(folder, 'copy'))).toEqual(Buffer.from([1, 2, 3]))
      // The folder around the image has to go as well, not just the image.
      expect(existsSync(join(path, '..'))).toBe(false)
    }
  })

  test('that prints nothing has failed', async () => {
    writeFileSync(join(folder, 'a.png'), '')
    await expect(upload('a.png', 'exit 0')).rejects.toThrow('no address')
  })

  // Null marks an output that must be refused. `a b.png` is accepted and `missing b.png` is not:
  // only the first exists beside the note.
  test.each([
    ['\\033[32mhttps://example.org/a.png\\033[0m', 'https://example.org/a.png'],
    ['/images/a.png', '/images/a.png'],
    ['a b.png', 'a b.png'],
    ['missing b.png', null],
    ['<html><h1>502 Bad Gateway</h1></html>', null],
    ['https://example.org/a.png\\nhttps://example.org/b.png', null],
    [`https://example.org/${'a'.repeat(9000)}`, null],
  ])('that prints %j', async (output, address) => {
    writeFileSync(join(folder, 'a b.png'), '')
    // The output serves as the format of `printf`, which turns `\033` and `\n` into the real
    // characters.
    const result = upload('a b.png', `printf '${output}'`)
    if (address) expect(await result).toBe(address)
    else await expect(result).rejects.toThrow('printed no address')
  })

  test('that returns the file it was given, which is about to go, has failed', async () => {
    const image = { data: new Uint8Array([1]), name: 'image.png' }
    await expect(upload(image, 'echo "$1"')).rejects.toThrow('temporary file')
  })

  test('with PicGo', async () => {
    writeFileSync(join(folder, 'a.png'), '')
    // The folder comes first so that this script is found before an installed PicGo; the rest
    // stays for the tools that scripts call.
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    // Fails unless the first argument is `u`. The address stands below the marker, so no single
    // line yields it.
    const success = `[ "$1" = u ] && printf '\\033[32m[PicGo SUCCESS]:\\033[39m\\nhttps://example.org/a.png\\n'`
    expect(await upload('a.png', success, 'picgo')).toBe('https://example.org/a.png')
    await expect(upload('a.png', 'echo nothing', 'picgo')).rejects.toThrow('cannot parse output\nnothing')
  })
})

test.each([
  ['[PicGo SUCCESS]: \nhttps://a.example/1', 'https://a.example/1'],
  ['uploading\nUploaded: http://a.example/2 in 3 s', 'http://a.example/2'],
  ['{"success":true,"result":["https://a.example/1","https://a.example/3"]}', 'https://a.example/3'],
  ['{"success":true,"imgUrl":"https://a.example/4"}', 'https://a.example/4'],
  ['{"success":false,"url":"https://a.example/5"}', null],
  ['{broken}', null],
  ['[PicGo SUCCESS]: none', null],
])('PicGo printing %j', (output, address) => {
  expect(parsePicgoOutput(output)).toBe(address)
})
