/*
 * Checks how the engine picks its dictionary, and that a change of language or syntax, which
 * redraws the blocks, costs the user nothing. The tests keep an element from before the change:
 * the same element afterwards means nothing was redrawn, another one means the blocks were made
 * anew. Text, undo history, caret and scroll position are then compared.
 */
import { getKivoLocale } from 'kivo'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { emitter } from '../../bus'
import { usePreferencesStore } from '../../store/preferences'
import { mountEditorArea } from './testing/editorArea'

const paragraph = () => document.querySelector('[empty-hint]')

// A tag has to match exactly: neither a region that is left over nor another case is forgiven, and
// the rest falls back to English.
test.each([
  ['pt', 'pt'],
  ['zh-TW', 'zh-TW'],
  ['pt-BR', 'en'],
  ['zh-cn', 'en'],
  ['', 'en'],
])('the tag "%s" has the dictionary %s', (tag, name) => {
  expect(getKivoLocale(tag).name).toBe(name)
})

test('the engine follows the language of the window; text, caret and history stay', async () => {
  const area = await mountEditorArea('text\n')
  onTestFinished(area.unmount)
  const drawn = paragraph()
  emitter.emit('language-changed', 'en')
  expect(paragraph()).toBe(drawn)
  emitter.emit('language-changed', 'fr')
  expect([area.text(), area.store.currentFile?.isSaved]).toEqual(['text\n', true])

  await userEvent.keyboard('a')
  emitter.emit('language-changed', 'de')
  expect(paragraph()?.getAttribute('empty-hint')).toBe('/ eingeben zum Einfügen...')
  expect(area.text()).toBe('atext\n')
  // Takes back the letter typed before the change to German, so the history has outlived the
  // redrawing.
  emitter.emit('undo')
  expect(area.text()).toBe('text\n')
  await userEvent.keyboard('b')
  expect(area.text()).toBe('btext\n')
})

test.each([
  ['another language', () => emitter.emit('language-changed', 'de')],
  ['another syntax', () => Object.assign(usePreferencesStore(), { superSubScript: true, footnote: true })],
])('%s leaves the text where it stands, far down in a long document', async (_, change) => {
  // The length varies from 0 to 89 repetitions, so the height of blocks not yet drawn cannot be
  // guessed well.
  const section = (index: number) => `## ${index}\n\n${'Some words. '.repeat(index % 90)}\n\n- a\n- b\n\n`
  const area = await mountEditorArea(Array.from({ length: 400 }, (_, index) => section(index)).join(''))
  onTestFinished(area.unmount)
  const frames = async () => {
    for (let frame = 0; frame < 15; frame += 1) await new Promise(requestAnimationFrame)
  }
  const heading = () => document.querySelectorAll('.editor-component h2')[300]
  await expect.poll(heading).toBeDefined()
  heading()?.scrollIntoView()
  await frames()
  const drawn = heading()
  const place = drawn?.getBoundingClientRect().top ?? Number.NaN
  change()
  await frames()
  // Without new elements the comparison of places below would prove nothing.
  expect(heading()).not.toBe(drawn)
  // A missing heading gives NaN, which is not less than 2, so the test fails then too.
  expect(Math.abs((heading()?.getBoundingClientRect().top ?? Number.NaN) - place)).toBeLessThan(2)
})
