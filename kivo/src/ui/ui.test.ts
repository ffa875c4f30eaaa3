/*
 * Checks how Ui keeps track of the shown tools and claims keys for them, and how I18n falls back
 * when a translation is missing. The tools are plain objects that report through a real
 * EventCenter.
 */
import { expect, test, vi } from 'vitest'
import { EventCenter } from '../event/eventCenter'
import { I18n } from '../i18n/i18n'
import { type FloatingTool, Ui } from './ui'

function showTools(events: EventCenter, count: number, capturesContentKeydown: boolean): FloatingTool[] {
  return Array.from({ length: count }, (_, index) => {
    // Hiding emits the event that takes the tool off the list, so hideAllFloatTools has to loop
    // over a copy.
    const tool: FloatingTool = {
      name: `tool ${index}`,
      capturesContentKeydown,
      hide: vi.fn(() => events.emit('kivo-float', tool, false)),
    }
    events.emit('kivo-float', tool, true)
    return tool
  })
}

test('all tools can be hidden, though each leaves the list while it is read', () => {
  const eventCenter = new EventCenter()
  const ui = new Ui({ eventCenter })
  const tools = showTools(eventCenter, 3, true)
  ui.hideAllFloatTools()
  for (const { hide } of tools) expect(hide).toHaveBeenCalledOnce()
  expect(ui.shownFloat.size).toBe(0)
})

test.each([
  ['Enter', false, true, true],
  ['ArrowDown', false, true, true],
  ['ArrowDown', true, true, false],
  ['ArrowLeft', false, true, false],
  ['Enter', false, false, false],
])('%s (Shift %s) with a tool that wants keys (%s) is taken: %s', (key, shiftKey, wantsKeys, isTaken) => {
  const eventCenter = new EventCenter()
  const ui = new Ui({ eventCenter })
  showTools(eventCenter, 1, wantsKeys)
  // Must be cancelable, or preventDefault would leave defaultPrevented false.
  const event = Object.assign(new Event('keydown', { cancelable: true }), { key, shiftKey })
  expect(ui.handleContentKeydown(event)).toBe(isTaken)
  expect(event.defaultPrevented).toBe(isTaken)
})

test('a text without a translation is English', () => {
  const german = { name: 'de', resource: { Document: 'Dokument' } }
  const i18n = new I18n(german)
  expect([i18n.t('Document'), i18n.t('Copy failed')]).toEqual(['Dokument', 'Copy failed'])
  // The English resource stays known after the switch back to German, so its wording now comes
  // before the bare key.
  i18n.locale({ name: 'en', resource: { 'Copy failed': 'Copy failed. Please try again.' } })
  i18n.locale(german)
  expect(i18n.t('Copy failed')).toBe('Copy failed. Please try again.')
})
