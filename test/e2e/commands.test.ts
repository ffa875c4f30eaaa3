import { rmSync } from 'node:fs'
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import { COMMAND_TABLE, type PaletteId } from '#common/commands'
import { CommandWindow } from './commandWindow'
import { chooseInMenu } from './shellControls'

interface State {
  /** Brings the window there. Its document has had the commands `first`, and its one word is selected. */
  enter(window: CommandWindow, first: readonly PaletteId[]): Promise<unknown>
  /** Whether the command changes the text. */
  rewrites(id: PaletteId): boolean
  /** The commands whose dialogs end in a new file. */
  readonly writes: readonly PaletteId[]
  /** The error that a command has to end in there. */
  readonly failure?: string
}

/** The first ends each window that a command has opened, the second the application. */
const LAST = ['file.close-window', 'file.quit']
const COMMANDS = Object.keys(COMMAND_TABLE).filter((id) => !LAST.includes(id)) as PaletteId[]

/** These find nothing to do in a plain paragraph that nobody has edited. */
const FIRST: { readonly [Id in PaletteId]?: readonly PaletteId[] } = {
  'edit.undo': ['edit.cut'],
  'edit.redo': ['edit.cut', 'edit.undo'],
  'edit.paste': ['edit.cut'],
  'edit.paste-as-plaintext': ['edit.cut'],
  'paragraph.degrade-heading': ['paragraph.heading-1'],
  'paragraph.loose-list-item': ['paragraph.bullet-list'],
  'paragraph.paragraph': ['paragraph.heading-1'],
  'paragraph.reset-paragraph': ['paragraph.heading-1'],
  'format.clear-format': ['format.strong'],
}

/** The others that edit change how the document is shown or saved, or only begin to. */
const rewrites = (id: PaletteId) =>
  COMMAND_TABLE[id].edits === true &&
  /^(edit|format|paragraph)\./.test(id) &&
  !['edit.replace', 'edit.screenshot', 'format.image'].includes(id)
const rewritesSource = (id: PaletteId) => rewrites(id) && COMMAND_TABLE[id].needsRendering !== true
const rewritesNothing = () => false

const EXPORTS = ['file.export-file', 'file.export-file.pdf'] as const

const STATES: Readonly<Record<string, State>> = {
  'with a saved document': {
    async enter(window, first) {
      await window.openFile()
      await window.edit(...first)
    },
    rewrites,
    writes: [...EXPORTS, 'file.move-file', 'file.save-as'],
  },
  'with an untitled document': {
    async enter(window, first) {
      await window.run('file.new-tab')
      await window.page.keyboard.type('words')
      await window.edit(...first)
    },
    rewrites,
    writes: ['file.close-tab', ...EXPORTS, 'file.move-file', 'file.rename-file', 'file.save', 'file.save-as'],
  },
  'with a file that was removed': {
    async enter(window, first) {
      rmSync(await window.openFile())
      await window.edit(...first)
    },
    rewrites,
    writes: [...EXPORTS, 'file.save-as'],
    failure: 'The file or its folder is no longer there.',
  },
  'in source mode': {
    async enter(window, first) {
      await window.openFile()
      if ((await window.shown()).view !== '.cm-editor') await window.run('view.source-code-mode')
      await window.edit(...first)
    },
    rewrites: rewritesSource,
    writes: [...EXPORTS, 'file.move-file', 'file.save-as'],
  },
  'in reading mode': {
    async enter(window, first) {
      await window.openFile()
      await window.edit(...first)
      await window.run('view.read-only-mode')
    },
    rewrites: rewritesNothing,
    writes: [...EXPORTS, 'file.move-file'],
  },
  'behind a dialog': {
    async enter(window, first) {
      await window.page.keyboard.press('Escape')
      await window.openFile()
      await window.edit(...first)
      await chooseInMenu(window.page, 'Help', 'About')
      await window.page.waitForSelector('.modal-dialog:focus')
    },
    rewrites: rewritesNothing,
    writes: [],
  },
  'without a document': {
    async enter(window) {
      while ((await window.page.locator('.tabs-container > li').count()) > 0)
        await window.run('file.close-tab')
    },
    rewrites: rewritesNothing,
    writes: [],
  },
}

// Each has an application of its own, and waits for it most of the time.
test.concurrent.each(Object.entries(STATES))(
  'every command ends well %s',
  { timeout: 600_000 },
  async (_, { enter, rewrites, writes, failure }) => {
    const window = await CommandWindow.open()
    const rewriting: PaletteId[] = []
    const faults: string[] = []
    /** What a document looks like that serves for the next command too. */
    let untouched: unknown
    try {
      for (const id of COMMANDS) {
        const { [id]: first = [] } = FIRST
        if (first.length > 0 || !isDeepStrictEqual(await window.shown(), untouched))
          await enter(window, first)
        const before = await window.shown()
        untouched = first.length > 0 ? null : before
        await (rewrites(id) ? window.edit(id) : window.run(id))
        const after = await window.shown()
        if (after.text !== before.text && isDeepStrictEqual({ ...after, text: before.text }, before))
          rewriting.push(id)
        if (rewrites(id)) await window.edit('edit.undo')
        faults.push(...(await window.newFaults()).map((fault) => `${id}: ${fault}`))
      }
      expect(faults.filter((fault) => !failure || !fault.includes(failure))).toEqual([])
      expect(rewriting).toEqual(COMMANDS.filter(rewrites))
      expect(window.written()).toEqual(writes)
      await window.quit()
    } finally {
      await window.end()
    }
  },
)
