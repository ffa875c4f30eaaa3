/**
 * Plain constants for styling: two ids and two default font lists.
 */
export const THEME_STYLE_ID = 'ag-theme'
export const COMMON_STYLE_ID = 'ag-common-style'

export const DEFAULT_CODE_FONT_FAMILY = '"DejaVu Sans Mono", "Source Code Pro", "Droid Sans Mono", monospace'
/**
 * A browser falls back per character, so the fonts behind `sans-serif` still serve symbols and
 * emoji that it lacks.
 */
export const DEFAULT_EDITOR_FONT_FAMILY =
  '"Open Sans", "Clear Sans", "Helvetica Neue", Helvetica, Arial, sans-serif, "Noto Music", "Noto Sans Math", Segoe UI Emoji, Apple Color Emoji, "Noto Color Emoji"'
