/*
 * Drives the mounted palette with key presses and clicks in a browser, against a faked main
 * process. Before each test a fresh page gets `/tabs/open.md` as its current document, and the
 * palette is mounted along with the bus listeners that feed it. A test opens the palette through
 * `open`, then reads rows and selection from the DOM and the outcome from the messages in
 * `main.sent`. Keys go to whatever has the focus, so nothing may be typed before `open` has
 * resolved.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { defineComponent, h, nextTick, shallowRef } from 'vue'
import { COMMAND_KEY_MAP } from '#common/commands'
import { emitter, subscribe } from '../../bus'
import { useCommandCenterStore } from '../../commands/commandCenter'
import { commandDescription } from '../../commands/descriptions'
import { FileEncodingCommand, TrailingNewlineCommand } from '../../commands/documentFormat'
import { QuickOpenCommand, QuickOpenRecentCommand } from '../../commands/quickOpen'
import { setLanguage } from '../../i18n'
import { FileSearcher } from '../../node/ripgrepSearcher'
import { notification } from '../../notification'
import { createDocumentState, type IFileState, useEditorStore } from '../../store/editor'
import { loadSourceView } from '../../store/editor/sourceView'
import { usePreferencesStore } from '../../store/preferences'
import { beginPage, main } from '../../testing/fakeMain'
import { mount } from '../../testing/mount'
import Palette from './index.vue'

let center: ReturnType<typeof useCommandCenterStore>
let tab: IFileState

beforeEach(() => {
  beginPage()
  vi.restoreAllMocks()
  const editor = useEditorStore()
  editor.UPDATE_CURRENT_FILE(createDocumentState({ pathname: '/tabs/open.md' }))
  // Taken back from the store, so that a test which sets `readOnly` here changes the document that
  // the palette asks about.
  tab = editor.currentFile ?? expect.fail()
  center = useCommandCenterStore()
  mount(
    defineComponent(() => {
      const palette = shallowRef<InstanceType<typeof Palette>>()
      center.LISTEN_COMMAND_CENTER_BUS()
      editor.LISTEN_FOR_FORMATS()
      subscribe('show-command-palette', (command) => palette.value?.open(command))
      return () => h(Palette, { ref: palette })
    }),
  )
})

const texts = (selector: string) =>
  [...document.querySelectorAll(`.palette ${selector}`)].map(({ textContent }) => textContent.trim())
/**
 * Group headings count as rows too, in the order of the page.
 */
const rows = () => texts(':is(.group, .description)')
const selected = () => texts('.active .description')[0]
const input = () => document.querySelector<HTMLInputElement>('.palette input')

async function open(id?: string): Promise<void> {
  if (id) center.executeCommand(id)
  else emitter.emit('show-command-palette')
  // A command may prepare its rows asynchronously before the palette shows, so this polls for the
  // focus instead of expecting it at once.
  await vi.waitFor(() => expect(document.activeElement).toBe(input()), 60_000)
}

describe('the command centre', () => {
  const entry = (id: string) => center.rootCommand.subcommands.find((command) => command.id === id)

  test('has a description for every command', () => {
    // A description equal to the id counts as lacking.
    const lacking = [...COMMAND_KEY_MAP.keys()].filter((id) => commandDescription(id) === id)
    expect(lacking).toEqual([])
    expect(center.rootCommand.subcommands.filter(({ description }) => !description)).toEqual([])
  })

  test('follows keybindings and language', async () => {
    main.push('lv::keybindings-response', { 'format.strong': 'Shift+Ctrl+b' })
    vi.spyOn(i18nUtils, 'loadTranslations').mockResolvedValue({ commands: { format: { strong: 'Aaa' } } })
    onTestFinished(() => setLanguage('en'))
    await setLanguage('de')
    emitter.emit('language-changed', 'de')
    // The row is looked up by position: the new name `Aaa` has to bring it to the front.
    // `Shift+Ctrl+b` must come out with Ctrl first and the letter in upper case.
    expect(center.rootCommand.subcommands[0]).toMatchObject({
      description: 'Aaa',
      shortcut: ['Ctrl', 'Shift', 'B'],
    })
    main.push('lv::keybindings-response', {})
    expect(entry('format.strong')?.shortcut).toEqual([])
  })

  test('runs a command that was asked for once it is registered, and fails for one that never will be', () => {
    const execute = vi.fn()
    main.push('lv::execute-command-by-id', 'file.quick-open')
    // The second registration must not run the command again: the waiting request is used up by
    // the first.
    for (const _ of [1, 2]) emitter.emit('cmd::register-command', { id: 'file.quick-open', execute })
    expect(execute).toHaveBeenCalledOnce()
    expect(() => center.executeCommand('file.zoom-3')).toThrow('"file.zoom-3" because it\'s missing')
  })
})

describe('the root', () => {
  test('opens without a selection; the arrows go round', async () => {
    await open()
    expect(selected()).toBeUndefined()
    // With no row selected, Enter only filters again, which selects the first row; nothing runs
    // and the palette stays open.
    await userEvent.keyboard('{Enter}')
    expect(selected()).toBe(rows()[0])
    await userEvent.keyboard('{ArrowUp}')
    // One step up from row 0 of n rows is (0 - 1 + n) % n = n - 1, the last row.
    expect(selected()).toBe('Zoom')
    await userEvent.keyboard('{ArrowDown}')
    expect(selected()).toBe(rows()[0])
    await userEvent.keyboard('{Escape}')
    expect(input()).toBeNull()
  })

  test('enters a group and hands over the chosen value; the Enter of a composition runs nothing', async () => {
    await open()
    // The Enter in the middle enters the group that `change th` has found. Entering empties the
    // query, so `one` filters the group's own rows.
    await userEvent.keyboard('change th{Enter}one')
    input()?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true }))
    await nextTick()
    expect(rows()).toEqual(['One Dark'])
    await userEvent.keyboard('{Enter}')
    const stored = { theme: 'one-dark', followSystemTheme: false }
    expect(main.sent.at(-1)).toEqual(['lv::set-user-preference', stored])
    expect(input()).toBeNull()
  })

  test('finds Turkish words in the lower case of their language', async () => {
    // Plain lower case turns `İ` into an i with a combining dot, which `italik` does not match;
    // Turkish lower case turns `I` into a dotless ı, which `iso` does not match. Both queries have
    // to succeed, so neither conversion is enough by itself.
    const commands = { format: { emphasis: 'İtalik', strong: 'ISO' } }
    vi.spyOn(i18nUtils, 'loadTranslations').mockResolvedValue({ commands })
    onTestFinished(() => setLanguage('en'))
    await setLanguage('tr')
    emitter.emit('language-changed', 'tr')
    await open()
    for (const [query, found] of [
      ['italik', 'İtalik'],
      ['iso', 'ISO'],
    ] as const) {
      // Ctrl+A selects the previous query, so that the new one replaces it.
      await userEvent.keyboard(`{Control>}a{/Control}${query}`)
      expect(rows()).toEqual([found])
    }
  })

  test('refuses to edit in reading mode', async () => {
    tab.readOnly = true
    await open()
    await userEvent.keyboard('bold{Enter}')
    // The row stays listed with its notice, and the palette stays open: `run` returns before it
    // closes anything.
    expect(rows()).toEqual(['Bold · Unavailable in Reading Mode'])
  })

  test('leaves out what does nothing in the source view', async () => {
    await loadSourceView()
    usePreferencesStore().SET_MODE({ type: 'sourceCode', checked: true })
    await open()
    await userEvent.keyboard('mode')
    // Shows that the filter still finds rows in this view, so the empty list for `heading` means
    // that those commands were left out.
    expect(rows()).toContain('Source Code Mode')
    await userEvent.keyboard('{Control>}a{/Control}heading')
    expect(rows()).toEqual([])
  })
})

describe('the format of the document', () => {
  test('plain UTF-8 takes the byte-order mark away', async () => {
    tab.encoding.isBom = true
    center.REGISTER_COMMAND(new FileEncodingCommand({ currentFile: tab }))
    await open('file.change-encoding')
    // The current encoding is selected on opening, so a single ArrowDown leads to plain UTF-8.
    expect([selected(), rows()[1]]).toEqual(['UTF-8 with BOM - current', 'UTF-8'])
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect(tab).toMatchObject({ encoding: { encoding: 'utf8', isBom: false }, isSaved: false })
  })

  test('a list that is open runs nothing once reading mode is on', async () => {
    tab.trimTrailingNewline = 2
    center.REGISTER_COMMAND(new TrailingNewlineCommand({ currentFile: tab }))
    await open('file.trailing-newline')
    expect(selected()).toBe('Disabled - current')
    // Switched on after the rows were listed: the refusal has to be decided when a row is chosen,
    // not when the list opens.
    tab.readOnly = true
    await userEvent.keyboard('{Enter}')
    expect(input()).not.toBeNull()
  })
})

describe('quick open', () => {
  // Brackets and braces have a meaning in glob patterns; in these names they must be found as
  // plain characters.
  const RECENT = ['/notes/plan.md', '/other/notes.md', '/other/notes [draft].md', '/other/a{2,1}.md']

  beforeEach(() => {
    main.handlers['lv::get-recently-used-documents'] = () => [
      ...RECENT.map((pathname) => ({ pathname, isDirectory: false })),
      { pathname: '/notes/Project', isDirectory: true },
    ]
    Object.assign(fileUtils, { MARKDOWN_INCLUSIONS: ['*.md'], hasMarkdownExtension: () => false })
  })

  /** With `files` the window has a folder, in which every search finds them. */
  async function quickOpen(files?: readonly string[], failure?: Error): Promise<QuickOpenCommand> {
    vi.spyOn(FileSearcher, 'search').mockImplementation(
      (_folders, _pattern, { didMatch, didSearchPaths }) => {
        // The matches are reported in a later microtask, when the caller already holds the promise
        // and its `cancel`.
        const search = Promise.resolve().then(() => {
          for (const [index, file] of files?.entries() ?? []) {
            didSearchPaths?.(index + 1)
            didMatch?.(file)
          }
          // Thrown after the files were reported, so a failing search has still delivered its
          // matches.
          if (failure) throw failure
        })
        return Object.assign(search, { cancel() {} })
      },
    )
    const project = { availableRoots: files ? [{ pathname: '/root' }] : [], FILE_LABEL: String }
    const command = new QuickOpenCommand(useEditorStore(), project)
    center.REGISTER_COMMAND(command)
    await open(command.id)
    return command
  }

  // The order counts: for `notes`, the two files with that name precede `/notes/plan.md`, where
  // only the folder matches. `*` stands for any characters, even across a slash, and case is
  // ignored, so `O*N.md` also finds `/notes/plan.md`. A dot is just a dot: `pl.n` does not find
  // `plan`. Recent folders never appear here, although `/notes/Project` contains `notes`.
  test.each([
    ['notes', [RECENT[1], RECENT[2], RECENT[0]]],
    ['notes/', [RECENT[0]]],
    ['notes [draft]', [RECENT[2]]],
    ['a{2,1}', [RECENT[3]]],
    ['O*N.md', ['/tabs/open.md', RECENT[0]]],
    ['pl.n', []],
  ])('finds what is known by "%s"', async (query, found) => {
    const command = await quickOpen()
    expect((await command.search(query)).map(({ id }) => id)).toEqual(found)
  })

  test('Enter waits for the rows of what was typed', async () => {
    await quickOpen(['/root/x [1].md'])
    // `[[` is how `userEvent` writes a single `[`, so the query is `x [1]`. Enter follows while
    // the search is still pending; the palette has to remember it and open the first row once the
    // rows arrive.
    await userEvent.keyboard('{ArrowDown}x [[1]{Enter}')
    await vi.waitFor(() => expect(input()).toBeNull(), 60_000)
    expect(main.sent.at(-1)).toEqual(['lv::open-file-by-window-id', 7, '/root/x [1].md'])
    expect(vi.mocked(FileSearcher.search).mock.lastCall?.[2].inclusions).toEqual(['*x [1]*.md'])
  })

  test('finds what is being composed, and keeps its rows when a click ends that', async () => {
    await quickOpen(['/root/일기.md', '/root/일지.md'])
    // Begins a real composition in the browser, so the text is in the input without being
    // committed.
    await cdp().send('Input.imeSetComposition', { text: '일', selectionStart: 1, selectionEnd: 1 })
    await vi.waitFor(() => expect(rows()).toContain('/root/일지.md'), 60_000)
    // Stands for the end of composition that a click brings about. The rows must survive it, or
    // the click that follows would miss its target.
    input()?.dispatchEvent(new CompositionEvent('compositionend', { data: '일' }))
    await nextTick()
    await userEvent.click([...document.querySelectorAll('.palette .entry')].at(-1) ?? expect.fail())
    expect(main.sent.at(-1)).toEqual(['lv::open-file-by-window-id', 7, '/root/일지.md'])
  })

  // Of 40 matches 30 are listed, with an informative notice. An error after 2 matches keeps both
  // and gives a warning.
  test.each([
    ['is cut off', 40, undefined, 30, 'info'],
    ['fails half way', 2, new Error('No access'), 2, 'warning'],
  ])('says when the search %s', async (_, count, failure, listed, type) => {
    const notify = vi.spyOn(notification, 'notify').mockResolvedValue()
    const files = Array.from({ length: count }, (_, index) => `/root/day-${index}.md`)
    expect(await (await quickOpen(files, failure)).search('day')).toHaveLength(listed)
    // The outer array holds the calls, so this also demands exactly one notice.
    expect(notify.mock.calls).toMatchObject([[{ title: 'Quick Open', type }]])
  })

  test('the note that has the very name comes first, however many others there are', async () => {
    const letters = Array.from({ length: 40 }, (_, index) => `/root/brief ${index}.md`)
    // The exact name is reported last and the others in descending order, so the expected result
    // cannot come from the order of arrival.
    const command = await quickOpen(['/root/a brief.md', ...letters.toReversed(), '/root/2024/Brief.md'])
    const found = (await command.search('brief')).map(({ id }) => id)
    // 30 rows again: the exact name, whatever its case, and 29 others. These run from 0 to 28 by
    // number, where plain text order would put `brief 10` before `brief 2`. `a brief.md` falls off
    // the end, as it does not begin with the query.
    expect(found).toEqual(['/root/2024/Brief.md', ...letters.slice(0, 29)])
  })

  test('recent folders come first, and a row can be removed', async () => {
    center.REGISTER_COMMAND(new QuickOpenRecentCommand())
    await open('file.quick-open-recent')
    expect(rows().slice(0, 4)).toEqual(['folders', 'Project', 'files', 'plan.md'])
    await userEvent.keyboard('PLAN')
    await userEvent.click(document.querySelector('.palette .active button') ?? expect.fail())
    expect(main.sent.at(-1)).toEqual(['lv::remove-recently-used-document', RECENT[0]])
    expect(texts('[role=status]')).toEqual(['No matching results'])
    // Three Backspaces leave `P`. `plan.md` would match that as well but has been removed, and the
    // folder comes first, so Enter opens `Project` with the message for directories.
    await userEvent.keyboard('{Backspace}{Backspace}{Backspace}{Enter}')
    expect(main.sent.at(-1)).toEqual(['lv::open-directory-by-window-id', 7, '/notes/Project'])
  })
})
