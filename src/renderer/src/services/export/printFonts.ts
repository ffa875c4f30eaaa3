import windowFonts from '../../assets/styles/fonts.css?inline'

/** By the text of their rule. */
const faces = new Map<string, FontFace>()

/**
 * Loads the window's fonts and those of the sheets. The browser drops the faces that style sheets declare at the moment
 * it begins to print, and prints blanks instead of waiting for them; faces that a script has added stay. Returns the
 * function that removes those of a user's theme again.
 */
export async function loadPrintFonts(sheets: readonly CSSStyleSheet[]): Promise<() => void> {
  const bundled = new CSSStyleSheet()
  bundled.replaceSync(windowFonts)
  const lasting = [bundled, ...sheets].flatMap(takeFaces)
  // A theme stands in a media rule.
  const ofTheme = sheets
    .flatMap((sheet) => [...sheet.cssRules].filter((rule) => rule instanceof CSSMediaRule))
    .flatMap(takeFaces)
  await Promise.allSettled(
    [...lasting, ...ofTheme].map(async (face) => document.fonts.add(await face.load())),
  )
  return () => {
    for (const face of ofTheme) document.fonts.delete(face)
  }
}

function takeFaces(parent: CSSStyleSheet | CSSMediaRule): FontFace[] {
  const rules = [...parent.cssRules]
  for (let index = rules.length - 1; index >= 0; index -= 1)
    if (rules[index] instanceof CSSFontFaceRule) parent.deleteRule(index)
  return rules.filter((rule) => rule instanceof CSSFontFaceRule).map(faceOf)
}

function faceOf({ cssText, style }: CSSFontFaceRule): FontFace {
  const value = (name: string) => style.getPropertyValue(name)
  const face =
    faces.get(cssText) ??
    new FontFace(value('font-family').replace(/^"|"$/g, ''), value('src'), {
      style: value('font-style') || 'normal',
      weight: value('font-weight') || 'normal',
      unicodeRange: value('unicode-range') || 'U+0-10FFFF',
    })
  faces.set(cssText, face)
  return face
}
