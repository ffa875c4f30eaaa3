/*
 * Runs palette commands in a real browser on a mounted editor whose document holds only `word`,
 * and compares the Markdown that comes out. Commands are looked up by their description, so the
 * names in the table must equal the labels in the palette.
 */
import '../testing/fakeMain'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { type EditorArea, mountEditorArea } from '../components/editorWithTabs/testing/editorArea'
import { useListenForMainStore } from '../store/listenForMain'
import { useCommandCenterStore } from './commandCenter'

let area: EditorArea

beforeAll(async () => {
  area = await mountEditorArea('')
  useListenForMainStore().LISTEN_FOR_PARAGRAPH_INLINE_STYLE()
})
afterAll(() => area.unmount())

test.each([
  ['Bold', '**word**'],
  ['Italic', '*word*'],
  ['Underline', '<u>word</u>'],
  ['Strikethrough', '~~word~~'],
  ['Highlight', '<mark>word</mark>'],
  ['Superscript', '<sup>word</sup>'],
  ['Subscript', '<sub>word</sub>'],
  ['Inline Code', '`word`'],
  ['Inline Math', '$word$'],
  ['Hyperlink', '[word]()'],
  ['Heading 3', '### word'],
  ['Quote Block', '> word'],
  ['Ordered List', '1. word'],
  ['Bullet List', '- word'],
  ['Task List', '- [ ] word'],
])('the command "%s" does what its name says', async (name, markdown) => {
  await area.open(name, 'word')
  await userEvent.click(document.querySelector('.pk-editor p') ?? expect.fail())
  // Selects the whole word, so that the inline formats have something to wrap.
  await userEvent.keyboard('{Control>}a{/Control}')
  const { subcommands } = useCommandCenterStore().rootCommand
  subcommands.find(({ description }) => description === name)?.execute?.()
  // Commands can act after a delay, so the result is polled. A name that matches no command leaves
  // `word` as it was and fails here.
  await expect.poll(() => area.text()?.trim()).toBe(markdown)
})
