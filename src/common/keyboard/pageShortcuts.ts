import type { KeyEvent } from './keyEvent'

/** A shortcut as the page knows it: which key press it is, and which number to report. */
export interface PageShortcut {
  readonly id: number
  readonly event: KeyEvent
}

/** Shortcuts are matched in the page, since only there a key can be withheld in time. */
export const SHORTCUT_CHANNELS = {
  /** Page to main: a bridge has started and needs its window's shortcuts. */
  request: 'lv::shortcuts::request',
  /** Main to page: all shortcuts of the window, in the order in which they are tried. */
  changed: 'lv::shortcuts::changed',
  /** Page to main: the shortcut with this id was pressed. */
  pressed: 'lv::shortcuts::pressed',
  /** Page to main: the keyboard's layout, as far as the page can tell. */
  layout: 'lv::shortcuts::keyboard-layout',
} as const
