import type { ContextMenuRequest, Desktop, DesktopWindow, MenuItem } from 'shell'
import { expect, test } from 'vitest'
import { showEditorContextMenu } from './editor'

/**
 * Passes each condition for showing a menu, so a test overrides just the field it is about.
 */
const IN_TEXT: ContextMenuRequest = {
  x: 0,
  y: 0,
  isEditable: true,
  inputFieldType: '',
  canEditRichly: true,
  canCut: true,
  canCopy: true,
  hasImage: false,
  selectedText: ' ',
  misspelledWord: '',
  suggestions: [],
}

function menuFor(request: Partial<ContextMenuRequest>, checksSpelling = false): readonly MenuItem[] {
  let shown: readonly MenuItem[] = []
  // The body of an async function runs at once up to its first await, so `shown` is set before
  // `menuFor` returns.
  const createMenu = (items: readonly MenuItem[]) => ({ popUp: async () => (shown = items) })
  const desktop = { createMenu, spelling: { enabled: checksSpelling } } as unknown as Desktop
  showEditorContextMenu(desktop, {} as DesktopWindow, { ...IN_TEXT, ...request })
  return shown
}

const labels = (items: readonly MenuItem[] = []) => items.map(({ label }) => label ?? '-').join(', ')

test.each([{ inputFieldType: 'text' }, { hasImage: true }, { isEditable: false }])(
  'no menu for %j',
  (request) => {
    expect(menuFor(request)).toEqual([])
  },
)

test('text and cells can be copied, blanks alone cannot', () => {
  const disabled = (selectedText: string) =>
    labels(menuFor({ selectedText }).filter(({ enabled }) => enabled === false))
  expect(disabled(' ')).toBe('Cut, Copy, Copy As Rich Text, Copy As HTML')
  // An empty selection stands for table cells, so it must leave copying enabled, as a word does.
  expect([disabled('word'), disabled('')]).toEqual(['', ''])
})

test.each([
  ['', [], 'Edit Dictionary...'],
  ['qwzx', [], 'Add to Dictionary'],
  ['ATT', ['AT&T', 'ART'], 'Add to Dictionary, -, AT&&T, ART'],
])('the spelling of "%s"', (misspelledWord, suggestions, expected) => {
  // Labels are compared whatever `visible` says, so "Change Language..." is expected on macOS too.
  const [spelling] = menuFor({ misspelledWord, suggestions }, true)
  expect(labels(spelling?.submenu)).toBe(`Change Language..., ${expected}`)
})
