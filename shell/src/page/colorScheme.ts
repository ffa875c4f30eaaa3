/*
 * Reads the light or dark preference from one media query, whose change events also trigger the
 * reports.
 */
import type { ColorScheme } from '../desktop'
import type { Report } from './index'

const dark = matchMedia('(prefers-color-scheme: dark)')

/** What the page sees. */
export function colorScheme(): ColorScheme {
  return dark.matches ? 'dark' : 'light'
}

export function reportColorScheme(report: Report): void {
  dark.addEventListener('change', () => report('colorScheme', colorScheme()))
}
