import notoMusic from '@fontsource/noto-music/files/noto-music-music-400-normal.woff2?inline'
import notoSansMath from '@fontsource/noto-sans-math/files/noto-sans-math-latin-400-normal.woff2?inline'
import amsRegular from 'katex/dist/fonts/KaTeX_AMS-Regular.woff2?inline'
import caligraphicBold from 'katex/dist/fonts/KaTeX_Caligraphic-Bold.woff2?inline'
import caligraphicRegular from 'katex/dist/fonts/KaTeX_Caligraphic-Regular.woff2?inline'
import frakturBold from 'katex/dist/fonts/KaTeX_Fraktur-Bold.woff2?inline'
import frakturRegular from 'katex/dist/fonts/KaTeX_Fraktur-Regular.woff2?inline'
import mainBold from 'katex/dist/fonts/KaTeX_Main-Bold.woff2?inline'
import mainBoldItalic from 'katex/dist/fonts/KaTeX_Main-BoldItalic.woff2?inline'
import mainItalic from 'katex/dist/fonts/KaTeX_Main-Italic.woff2?inline'
import mainRegular from 'katex/dist/fonts/KaTeX_Main-Regular.woff2?inline'
import mathBoldItalic from 'katex/dist/fonts/KaTeX_Math-BoldItalic.woff2?inline'
import mathItalic from 'katex/dist/fonts/KaTeX_Math-Italic.woff2?inline'
import sansSerifBold from 'katex/dist/fonts/KaTeX_SansSerif-Bold.woff2?inline'
import sansSerifItalic from 'katex/dist/fonts/KaTeX_SansSerif-Italic.woff2?inline'
import sansSerifRegular from 'katex/dist/fonts/KaTeX_SansSerif-Regular.woff2?inline'
import scriptRegular from 'katex/dist/fonts/KaTeX_Script-Regular.woff2?inline'
import size1Regular from 'katex/dist/fonts/KaTeX_Size1-Regular.woff2?inline'
import size2Regular from 'katex/dist/fonts/KaTeX_Size2-Regular.woff2?inline'
import size3Regular from 'katex/dist/fonts/KaTeX_Size3-Regular.woff2?inline'
import size4Regular from 'katex/dist/fonts/KaTeX_Size4-Regular.woff2?inline'
import typewriterRegular from 'katex/dist/fonts/KaTeX_Typewriter-Regular.woff2?inline'

/**
 * The fonts of formulas and of musical and mathematical notation as addresses that hold all of them, by family, weight and
 * style as style sheets name them. They are large: load this module on demand only.
 */
const FONTS: Readonly<Record<string, string>> = {
  'KaTeX_AMS|normal|normal': amsRegular,
  'KaTeX_Caligraphic|bold|normal': caligraphicBold,
  'KaTeX_Caligraphic|normal|normal': caligraphicRegular,
  'KaTeX_Fraktur|bold|normal': frakturBold,
  'KaTeX_Fraktur|normal|normal': frakturRegular,
  'KaTeX_Main|bold|normal': mainBold,
  'KaTeX_Main|bold|italic': mainBoldItalic,
  'KaTeX_Main|normal|italic': mainItalic,
  'KaTeX_Main|normal|normal': mainRegular,
  'KaTeX_Math|bold|italic': mathBoldItalic,
  'KaTeX_Math|normal|italic': mathItalic,
  'KaTeX_SansSerif|bold|normal': sansSerifBold,
  'KaTeX_SansSerif|normal|italic': sansSerifItalic,
  'KaTeX_SansSerif|normal|normal': sansSerifRegular,
  'KaTeX_Script|normal|normal': scriptRegular,
  'KaTeX_Size1|normal|normal': size1Regular,
  'KaTeX_Size2|normal|normal': size2Regular,
  'KaTeX_Size3|normal|normal': size3Regular,
  'KaTeX_Size4|normal|normal': size4Regular,
  'KaTeX_Typewriter|normal|normal': typewriterRegular,
  'Noto Music|normal|normal': notoMusic,
  'Noto Sans Math|normal|normal': notoSansMath,
}

/** The style sheet with the fonts in it that it names, so that a page needs no files beside it. */
export const embedExportFonts = (css: string): string => css.replace(/@font-face\s*\{[^{}]*\}/g, embedFont)

/**
 * A face that has no entry in `FONTS` comes back unchanged, with the source it had.
 */
function embedFont(face: string): string {
  const family = descriptor(face, 'font-family', '')
  // The keys know `normal` and `bold` only. `400` is turned into the former, so the face of Noto
  // Music gives `Noto Music|normal|normal`; another number, such as `700`, finds nothing.
  const weight = descriptor(face, 'font-weight', 'normal').toLowerCase().replace('400', 'normal')
  const style = descriptor(face, 'font-style', 'normal').toLowerCase()
  const data = FONTS[`${family}|${weight}|${style}`]
  // The whole list of sources up to its semicolon goes, other formats and `local()` included,
  // while descriptors such as `unicode-range` stay. A source without a closing semicolon is not
  // matched. As the replacement is a function, no `$` in the data could be read as a pattern.
  return data ? face.replace(/src:(?:(?!src:)[^;])*;/, () => `src: url(${data}) format("woff2");`) : face
}

/**
 * Reads one descriptor of a face. `name` goes into the expression as it is, so it must not hold
 * characters with a meaning there.
 */
function descriptor(face: string, name: string, fallback: string): string {
  // Needs the colon right behind the name and a semicolon at the end; otherwise the descriptor
  // counts as missing.
  const value = new RegExp(`${name}:([^;]*);`).exec(face)?.[1]
  // Blanks go first, so that the quotes stand at the ends: ` "Noto Music"` becomes `Noto Music`.
  // The fallback is for a missing descriptor, not for an empty one.
  return value?.trim().replace(/^["']|["']$/g, '') ?? fallback
}
