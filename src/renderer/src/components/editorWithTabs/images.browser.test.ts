/*
 * Checks that pictures and their addresses survive what happens to a document in the meantime: a
 * move to another folder, or a switch of tab or view while an upload is running. The upload is a
 * promise that the test itself resolves, so each story decides at which moment it ends. The final
 * text must then hold the address in place of the loading mark.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { emitter } from '../../bus'
import { type EditorArea, mountEditorArea } from './testing/editorArea'

const ADDRESS = 'https://host.invalid/a.png'
const STORED = `![](${ADDRESS})`
const PATIENCE = { timeout: 10_000 }

let area: EditorArea
afterEach(() => area.unmount())

test('a document that has been moved shows the pictures of its new place, and keeps the caret', async () => {
  area = await mountEditorArea('![](p.png)\n\nb\n', { pathname: '/old/a.md' })
  // Records each address that is given to an image element, so that a reload can be seen without
  // any file being there.
  const loaded = vi.spyOn(HTMLImageElement.prototype, 'src', 'set')
  onTestFinished(() => loaded.mockRestore())
  emitter.emit('editor-focus')
  await typeAtEnd('c')
  if (area.store.currentFile) area.store.currentFile.pathname = '/new/a.md'
  await expect.poll(() => loaded.mock.lastCall?.[0], PATIENCE).toContain('/new/p.png')
  // Typed without moving the caret: "bcd" shows that it still stood behind the c after the reload.
  await userEvent.keyboard('d')
  expect(area.text()).toBe('![](p.png)\n\nbcd\n')
})

const typeAtEnd = (text: string) => userEvent.keyboard(`{Control>}{End}{/Control}${text}`)

/**
 * Gets a function that ends the upload, and calls it once at the point the case is about.
 */
type Story = (endUpload: () => Promise<void>) => Promise<void>

test.each<[string, Story, string]>([
  [
    'in the source',
    async (endUpload) => {
      await area.toggleSource()
      await endUpload()
      await area.toggleSource()
    },
    `${STORED}text\n`,
  ],
  [
    'in the source, which stays on',
    async (endUpload) => {
      await area.toggleSource()
      await endUpload()
    },
    `${STORED}text\n`,
  ],
  [
    'in the source of another tab, from where its own is shown',
    async (endUpload) => {
      await area.toggleSource()
      await area.open('b', 'other\n')
      await endUpload()
      await area.show('a')
    },
    `${STORED}text\n`,
  ],
  [
    'in the source, which is edited',
    async (endUpload) => {
      await area.toggleSource()
      await endUpload()
      await typeAtEnd('more')
      await area.toggleSource()
    },
    `${STORED}text\nmore`,
  ],
  [
    'in the source of another tab',
    async (endUpload) => {
      await area.toggleSource()
      await area.open('b', 'other\n')
      await endUpload()
      await area.toggleSource()
      expect(area.text()).toBe('other\n')
      await area.show('a')
    },
    `${STORED}text\n`,
  ],
  [
    'in another tab',
    async (endUpload) => {
      await area.open('b', 'other\n')
      await endUpload()
      await area.show('a')
    },
    `${STORED}text\n`,
  ],
])('an upload that ends %s gives the image its address', async (_, story, after) => {
  // Replaced by the promise's own resolve in the next statement, which runs at once, so the upload
  // stays open until a story calls this.
  let endUpload = (_address: string) => {}
  const upload = new Promise<string>((resolve) => {
    endUpload = resolve
  })
  vi.stubGlobal('uploader', { uploadImage: () => upload })
  area = await mountEditorArea('text\n')
  area.preferences.imageInsertAction = 'upload'
  emitter.emit('screenshot-captured', '/shot.png')
  // The upload must be under way before the story starts, which the loading mark in the text
  // shows.
  await expect.poll(area.text, PATIENCE).toContain('![loading-')
  await story(async () => {
    endUpload(ADDRESS)
    await new Promise(requestAnimationFrame)
  })
  // Blank ends are cut on both sides, since the cases differ in whether a last newline remains.
  await expect.poll(() => area.text()?.trimEnd(), PATIENCE).toBe(after.trimEnd())
})
