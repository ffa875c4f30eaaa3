/*
 * Checks that the chosen theme, the system's scheme and what pages are shown stay in step. A small
 * emitter plays the desktop, while the preferences are real and live in a temporary folder. The
 * main test records the announcements of changed preferences, so it proves their order as well as
 * the absence of repeated ones.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { TypedEmitter } from '@quirelle/primitives'
import type { ColorScheme, DesktopEvents } from 'shell'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { mainEvents } from '../events'
import { Preference } from '../preferences'
import { followTheme, getNativeThemeSource } from './theme'

/** Like the desktop, it announces every change of what pages see as well as the system's own. */
class Colours extends TypedEmitter<DesktopEvents> {
  systemColorScheme: ColorScheme = 'light'
  #shown: 'system' | ColorScheme = 'system'

  get colorScheme() {
    return this.#shown
  }

  /**
   * Announces even an assignment that changes nothing, so the code under test has to cope with
   * events it caused itself.
   */
  set colorScheme(scheme) {
    this.#shown = scheme
    this.emit('colorSchemeChanged')
  }

  turn(scheme: ColorScheme) {
    this.systemColorScheme = scheme
    this.emit('colorSchemeChanged')
  }
}

let folder: string
let preferences: Preference
let announced: unknown[]
const desktop = new Colours()

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-theme-'))
  preferences = new Preference(folder)
  announced = []
})
afterEach(() => {
  rmSync(folder, { recursive: true })
  // `mainEvents` and `desktop` outlive a single test; listeners left on them would react in the
  // next one.
  mainEvents.unsubscribeAll()
  desktop.unsubscribeAll()
})

test('the theme follows the system, and each change is announced once', () => {
  preferences.setItems({ darkModeTheme: 'nord', lightModeTheme: 'graphite' })
  desktop.turn('dark')
  // Subscribed before `followTheme`, so that a change is recorded ahead of the theme change it
  // leads to.
  mainEvents.on('broadcast-preferences-changed', (changed) => announced.push(changed))

  followTheme(desktop, preferences)
  desktop.turn('light')
  // The second turn to light adds no announcement, since `graphite` is already the theme. The
  // later turn to dark adds none either, because the system is not followed at that point.
  desktop.turn('light')
  preferences.setItem('lightModeTheme', 'ulysses')
  preferences.setItem('followSystemTheme', false)
  desktop.turn('dark')
  preferences.setItem('followSystemTheme', true)

  expect(announced).toEqual([
    { theme: 'nord' },
    { theme: 'graphite' },
    { lightModeTheme: 'ulysses' },
    { theme: 'ulysses' },
    { followSystemTheme: false },
    { followSystemTheme: true },
    { theme: 'nord' },
  ])
})

test.each([
  [{ followSystemTheme: true, theme: 'nord' }, 'system'],
  [{ followSystemTheme: false, theme: 'nord' }, 'dark'],
  [{ followSystemTheme: false, theme: 'no-such-theme' }, 'light'],
])('%j shows pages %s', (chosen, source) => {
  expect(getNativeThemeSource(chosen)).toBe(source)
})
