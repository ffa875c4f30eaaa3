/*
 * Reads the type of an alert from its first line, and gives the marker, title and icon for a type.
 * Names from a text pass through the list of known types, so the table of drawings is asked only
 * for types that it has.
 */
import { ALERT_TYPES, type AlertType, type GithubAlertMeta } from '../config/blockKinds'

/** Shapes in a box of 16 by 16, drawn as lines. */
const EXCLAMATION_MARK = '<path d="M8 5v3.5M8 11v.01"/>'
const DRAWINGS: Readonly<Record<AlertType, string>> = {
  NOTE: '<circle cx="8" cy="8" r="6.5"/><path d="M8 7.5V11M8 5v.01"/>',
  TIP: '<path d="M5.75 10.5a4.75 4.75 0 1 1 4.5 0V12h-4.5zM6 14h4M6.75 15.25h2.5"/>',
  IMPORTANT: '<path d="M2 2h12v9.5H7L4 14.25V11.5H2z"/><path d="M8 4.25v3M8 9.25v.01"/>',
  WARNING: '<path d="M8 1.75 15 14H1z"/><path d="M8 6v3.5M8 11.75v.01"/>',
  CAUTION: `<path d="M5.25 1.5h5.5l3.75 3.75v5.5l-3.75 3.75h-5.5L1.5 10.75v-5.5z"/>${EXCLAMATION_MARK}`,
}

/**
 * Case does not count: "tip" is compared as TIP. An unknown name gives null.
 */
export const githubAlertType = (name: string): AlertType | null =>
  ALERT_TYPES.find((type) => type === name.toUpperCase()) ?? null

/** The type that the first line of an alert names, such as "[!NOTE]"; null for any other text. */
export function matchGithubAlertMarker(text: string): AlertType | null {
  // Backslashes before brackets and the exclamation mark go first, so "\[!note\]" is read like
  // "[!note]".
  const name = /^[ \t]*\[!([a-z]+)\][ \t]*$/i.exec(text.replace(/\\(?=[![\]])/g, ''))?.[1]
  return name === undefined ? null : githubAlertType(name)
}

/**
 * A marker kept from the text wins, so its spelling stays.
 */
export const githubAlertMarker = ({ marker, type }: GithubAlertMeta): string => marker ?? `[!${type}]`

export const githubAlertTitle = (type: AlertType): string => type.charAt(0) + type.slice(1).toLowerCase()

export const githubAlertIcon = (type: AlertType): string =>
  '<svg class="pk-alert-icon" xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" width="16" height="16" fill="none" ' +
  'stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">' +
  `${DRAWINGS[type]}</svg>`
