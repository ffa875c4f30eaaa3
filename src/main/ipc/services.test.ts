/*
 * Drives the services the way a page does: `start` registers them on a made-up desktop and page,
 * `ask` calls the handler behind a message name, and `pushed` collects what the services send to
 * the page. Files are real and lie in a temporary folder that each test gets anew. Logging and
 * translation are replaced, so an error carries the key of its text, such as
 * `fileFailure.missing`, in place of a sentence.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Desktop, MenuItem, Page } from 'shell'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { registerSpellcheckerHandlers } from '../spellchecker'
import { registerSandboxIpcHandlers } from '.'

// Vitest moves these calls above the imports, so the services load with the replacements.
vi.mock('../utils/logger', () => ({ log: { error: () => {}, warn: () => {} } }))
vi.mock('../i18n', () => ({ t: (key: string) => key, loadTranslations: (tag: string) => ({ tag }) }))

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The default for parts that a test does not replace, so that it meets a failing desktop and not a
 * missing function.
 */
const refuse = async () => {
  throw new Error('no such desktop')
}

/** All services over a desktop that is made of what a test needs of it. */
function start(parts: object = {}, isSpellingBarred = false) {
  const handlers = new Map<string, (sender: Page, ...values: never[]) => unknown>()
  // Stands for all three ways to register, so that `ask` reaches each handler alike and gets what
  // it returns.
  const add = (name: string, handler: (sender: Page, ...values: never[]) => unknown) => {
    handlers.set(name, handler)
    return () => {}
  }
  // `parts` replaces whole entries: `{ system: { openAddress } }` leaves no `openPath`, and
  // `spelling` exists only where a test gives it.
  const desktop = {
    messages: { on: add, handle: add, handleBlocking: add },
    versions: { runtime: '1', shell: '2', engine: '3' },
    folder: (name: string) => join(folder, name),
    clipboard: { readText: refuse, writeText: refuse, files: refuse, read: refuse, write: refuse },
    system: { openAddress: refuse, openPath: refuse, showInFolder: refuse },
    dialogs: { showSave: refuse },
    ...parts,
  } as unknown as Desktop
  const pushed: unknown[][] = []
  const page = {
    push: (...message: unknown[]) => void pushed.push(message),
    once: () => () => {},
    window: { id: 7, isMaximized: false, fullScreen: false },
  } as unknown as Page
  const operations = {
    trapsIn: () => null,
    moveInProject: async () => ({ status: 'canceled' }) as const,
    move: (_: Page, _source: string, _destination: string, write: () => Promise<void>) => write(),
  }
  registerSpellcheckerHandlers(desktop.messages, desktop.spelling, isSpellingBarred)
  registerSandboxIpcHandlers(desktop, operations, {
    plantumlServer: () => '',
    uploader: () => ({ currentUploader: 'carrier pigeon' }),
  })
  // Being async, it turns an error thrown at once into a rejection. A name without a handler gives
  // `undefined`, not an error.
  const ask = async (name: string, ...values: unknown[]) =>
    handlers.get(`lv::${name}`)?.(page, ...(values as never[]))
  return { ask, pushed }
}

describe('files', () => {
  test('are read and written', async () => {
    const { ask } = start()
    const path = join(folder, 'new', 'a.md')
    // `write-file` wants the folder to exist, while `output-file` makes it.
    await expect(ask('fs::write-file', path, 'é')).rejects.toThrow('fileFailure.missing')
    await ask('fs::output-file', path, 'é')
    expect(await ask('fs::read-file', path, 'utf8')).toBe('é')
    expect(await ask('fs::read-file', path)).toEqual(Buffer.from('é'))
    await ask('fs::write-file', path, new Uint8Array([1, 2]))
    expect(await ask('fs::stat', path)).toMatchObject({ size: 2, isFile: true, isDirectory: false })
    await ask('fs::empty-dir', join(folder, 'new'))
    expect(await ask('fs::readdir', join(folder, 'new'))).toEqual([])
    // The link leads nowhere, yet its name is taken, so the path counts as existing.
    symlinkSync('nowhere.md', path)
    expect(await ask('fs::path-exists', path)).toBe(true)
  })

  test('go through a linked picture folder only when it stays beside the document, or the user agrees', async () => {
    // The buttons for the two questions, in their order: 1 refuses, 0 agrees.
    const answers = [1, 0]
    const showMessage = async () => ({ button: answers.shift() })
    const { ask } = start({ dialogs: { showMessage } })
    for (const name of ['notes/d', 'elsewhere', 'notes/own'])
      mkdirSync(join(folder, name), { recursive: true })
    symlinkSync('../elsewhere', join(folder, 'notes/distant'))
    symlinkSync('own', join(folder, 'notes/near'))
    const mayFollow = (name: string) =>
      ask('dialog::follow-picture-folder', join(folder, 'notes', name), join(folder, 'notes/d/a.md'))
    for (const name of ['near', 'near/new', 'own', 'd/new/folder']) expect(await mayFollow(name)).toBe(true)
    // No question yet: these folders stay within `notes`, even through a link or where they do not
    // exist.
    expect(answers).toHaveLength(2)
    expect(await mayFollow('distant/new')).toBe(false)
    // The refusal of `distant/new` does not settle `distant`, which asks anew. Once the user has
    // agreed, the same folder asks no more.
    expect(await mayFollow('distant')).toBe(true)
    expect(await mayFollow('distant')).toBe(true)
    expect(answers).toEqual([])
  })

  test('are not written where the application keeps its own, but for pictures', async () => {
    const { ask } = start()
    const own = (name: string) => join(folder, 'userData', name)
    mkdirSync(own('images'), { recursive: true })
    writeFileSync(own('dataCenter.json'), '{}')
    // A second way to the same file: a path through this link has to be refused like the direct
    // one.
    symlinkSync(own('.'), join(folder, 'link'))
    for (const path of [own('dataCenter.json'), join(folder, 'link', 'dataCenter.json')]) {
      await expect(ask('fs::write-file', path, '{"cliScript":"/evil.sh"}')).rejects.toThrow('noPermission')
      await expect(ask('fs::move', path, join(folder, 'gone'))).rejects.toThrow('noPermission')
      await expect(ask('fs::unlink', path)).rejects.toThrow()
    }
    expect(readFileSync(own('dataCenter.json'), 'utf8')).toBe('{}')
    await ask('fs::write-file', own('images/a.png'), 'a')
    expect(readFileSync(own('images/a.png'), 'utf8')).toBe('a')
  })

  test('are never replaced by moving or copying', async () => {
    const { ask } = start()
    for (const name of ['a.md', 'b.md']) writeFileSync(join(folder, name), name)
    for (const action of ['fs::move', 'fs::copy']) {
      await expect(ask(action, join(folder, 'a.md'), join(folder, 'b.md'))).rejects.toThrow(
        'sideBar.move.conflict',
      )
    }
    expect(readFileSync(join(folder, 'b.md'), 'utf8')).toBe('b.md')
    // Works only because the refused move above left `a.md` where it was.
    await ask('fs::move', join(folder, 'a.md'), join(folder, 'c.md'))
    expect(existsSync(join(folder, 'a.md'))).toBe(false)
  })
})

test('boot information is computed once and holds no other variable', async () => {
  process.env.QUIRELLE_SECRET = 'secret'
  process.env.QUIRELLE_VERSION = '1.2.3'
  const { ask } = start()
  const first = await ask('boot-info')
  expect(first).toMatchObject({
    platform: process.platform,
    env: { QUIRELLE_VERSION: '1.2.3' },
    isUpdatable: false,
  })
  expect(JSON.stringify(first)).not.toContain('secret')
  // The first answer is kept, so a later change of the variable no longer shows.
  process.env.QUIRELLE_VERSION = '2'
  expect(await ask('boot-info')).toEqual(first)
})

describe('the desktop', () => {
  test('opens web addresses only', async () => {
    const openAddress = vi.fn(async () => {})
    const { ask } = start({ system: { openAddress } })
    const answers = []
    for (const address of [
      'https://example.org',
      'file:///etc/passwd',
      'mailto:a@example.org',
      'javascript:1',
      'x',
    ]) {
      answers.push(await ask('shell::open-external', address))
    }
    expect(answers).toEqual([true, false, false, false, false])
    // A refusal and a failure both give `false`. The count shows that the other four addresses
    // never reached the desktop.
    expect(openAddress).toHaveBeenCalledTimes(1)
  })

  test.each([true, false])(
    'reads pasted pictures of a word processor alone: %s',
    async (isFromWordProcessor) => {
      const picture = join(folder, 'a.png')
      // The bytes 89 50 4E 47, one for each character. In base64 they are `iVBORw==`.
      writeFileSync(picture, '\x89PNG', 'latin1')
      const { ask } = start({ clipboard: { isFromWordProcessor: async () => isFromWordProcessor } })
      const read = (source: string) => ask('clipboard::read-pasted-picture', source)
      expect(await read(pathToFileURL(picture).href)).toBe(
        isFromWordProcessor ? 'data:image/png;base64,iVBORw==' : '',
      )
      // Not a file address, so the answer is empty whatever the clipboard holds.
      expect(await read('https://example.org/a.png')).toBe('')
    },
  )

  // The neutral value fits what each message returns otherwise. Only `open-path` hands the error's
  // message on, since an empty string there means success.
  test('returns a neutral value when it fails', async () => {
    const { ask } = start()
    expect(await ask('shell::open-external', 'https://example.org')).toBe(false)
    expect(await ask('shell::open-path', '/a')).toBe('no such desktop')
    expect(await ask('clipboard::read-text')).toBe('')
    expect(await ask('clipboard::write-text', 'a')).toBe(false)
    expect(await ask('clipboard::guess-file-paths')).toEqual([])
    expect(await ask('clipboard::begin-image-copy')).toBeNull()
    expect(await ask('dialog::show-save', {})).toBeNull()
  })

  test('pops a menu up and reports what was chosen, then that it has closed', async () => {
    let items: readonly MenuItem[] = []
    // Opening this menu chooses the first submenu entry at once, and `popUp` ends after that,
    // which puts the click before the closing.
    const createMenu = (template: readonly MenuItem[]) => {
      items = template
      return { popUp: async () => template[1]?.submenu?.[0]?.choose?.({} as never, null) }
    }
    const { ask, pushed } = start({ createMenu })
    const template = [
      { type: 'separator' },
      { label: 'More', submenu: [{ id: 'go', label: 'Go', type: 'checkbox' }] },
    ]
    await ask('menu::popup', template, { x: 1, y: 2 })
    // The page's `checkbox` becomes `check`, and what the page left out is filled in: enabled, and
    // not checked.
    expect(items).toMatchObject([
      { type: 'separator' },
      { enabled: true, submenu: [{ type: 'check', checked: false }] },
    ])
    expect(pushed).toEqual([
      ['lv::menu::click', { windowId: 7, id: 'go' }],
      ['lv::menu::closed', { windowId: 7 }],
    ])
  })
})

test('an unknown uploader is refused; what is no image is returned as it is', async () => {
  const { ask } = start()
  const request = { pathname: join(folder, 'note.md'), image: 'a.png', isPath: true }
  // There is no such file beside the note yet, so the text comes back and no uploader is asked.
  expect(await ask('uploader::upload', request)).toBe('a.png')
  writeFileSync(join(folder, 'a.png'), '')
  // Now an empty file of that name exists, which is enough to count as an image, and the uploader
  // from the settings is looked up.
  await expect(ask('uploader::upload', request)).rejects.toThrow('Unsupported uploader: carrier pigeon')
})

test('fonts are listed, and a language gives its texts', async () => {
  const { ask } = start()
  expect(Array.isArray(await ask('fonts::list'))).toBe(true)
  expect(await ask('i18n::load', 'de')).toEqual({ tag: 'de' })
})

test('a search reports to the page that asked', async () => {
  mkdirSync(join(folder, 'notes'))
  writeFileSync(join(folder, 'notes', 'a.md'), '')
  const { ask, pushed } = start()
  const request = { searchId: 's', mode: 'files', directories: [folder], pattern: '', options: {} }
  expect(await ask('rg::start', request)).toBe(true)
  // The page has its answer before the first result is sent.
  expect(pushed).toEqual([])
  await vi.waitFor(() => expect(pushed).toHaveLength(3), 60_000)
  expect(pushed).toEqual([
    ['lv::rg::progress', { searchId: 's', num: 1 }],
    ['lv::rg::match', { searchId: 's', payload: join(folder, 'notes', 'a.md') }],
    ['lv::rg::done', { searchId: 's' }],
  ])
})

test('no page switches on a spell checker that the command line has barred', async () => {
  const spelling = { enabled: false }
  expect(await start({ spelling }, true).ask('spellchecker-set-enabled', true)).toBe(false)
  // `spelling` is a plain object that could be switched on, so `false` shows that the handler left
  // it alone.
  expect(spelling.enabled).toBe(false)
})

test('the spell checker says when it did not switch', async () => {
  // A checker whose switch has no effect. The answer says whether the state is now the one asked
  // for: `false` for on, `true` for off.
  const spelling = {
    languages: async () => [],
    get enabled() {
      return false
    },
    set enabled(_) {},
  }
  const { ask } = start({ spelling })
  expect(await ask('spellchecker-set-enabled', true)).toBe(false)
  expect(await ask('spellchecker-set-enabled', false)).toBe(true)
  // The checker lists no languages, and the answer still holds one.
  expect(await ask('spellchecker-get-available-dictionaries')).toEqual(['en-US'])
})
