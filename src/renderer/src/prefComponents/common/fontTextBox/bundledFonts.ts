/** The names under which the application's style sheets declare its own fonts. */
const BUNDLED_PROPORTIONAL_FONTS = ['Open Sans']
const BUNDLED_MONOSPACE_FONTS = ['DejaVu Sans Mono']

/** The system's fonts, after those of the application that are not installed. */
export function withBundledFonts(systemFonts: readonly string[], onlyMonospace = false): string[] {
  const bundled = onlyMonospace ? BUNDLED_MONOSPACE_FONTS : BUNDLED_PROPORTIONAL_FONTS
  return [...bundled.filter((name) => !systemFonts.includes(name)), ...systemFonts]
}
