/*
 * Switches the emulated colour scheme through the browser's debugging protocol and checks both the
 * direct reading and the report of a change.
 */
import type {} from '@vitest/browser-playwright'
import { expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { colorScheme, reportColorScheme } from './colorScheme'

test('every change between light and dark is reported', async () => {
  const turn = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  const report = vi.fn()
  await turn('dark')
  expect(colorScheme()).toBe('dark')
  // Registered only after the turn to dark, so the awaited report comes from the turn to light.
  reportColorScheme(report)
  await turn('light')
  await vi.waitFor(() => expect(report).toHaveBeenLastCalledWith('colorScheme', 'light'), 60_000)
  await turn('')
})
