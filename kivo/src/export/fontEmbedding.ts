import { namespace } from '../utils/logger'
import { readDataUrl } from './packageFiles'

const log = namespace('export:')

/**
 * The fonts of formulas and of musical and mathematical notation, by family, weight and style as style sheets name them.
 * Bundlers look for the addresses as they are written here.
 */
const FONT_FILES: Readonly<Record<string, URL>> = {
  'KaTeX_AMS|normal|normal': new URL('katex/dist/fonts/KaTeX_AMS-Regular.woff2', import.meta.url),
  'KaTeX_Caligraphic|bold|normal': new URL('katex/dist/fonts/KaTeX_Caligraphic-Bold.woff2', import.meta.url),
  'KaTeX_Caligraphic|normal|normal': new URL(
    'katex/dist/fonts/KaTeX_Caligraphic-Regular.woff2',
    import.meta.url,
  ),
  'KaTeX_Fraktur|bold|normal': new URL('katex/dist/fonts/KaTeX_Fraktur-Bold.woff2', import.meta.url),
  'KaTeX_Fraktur|normal|normal': new URL('katex/dist/fonts/KaTeX_Fraktur-Regular.woff2', import.meta.url),
  'KaTeX_Main|bold|normal': new URL('katex/dist/fonts/KaTeX_Main-Bold.woff2', import.meta.url),
  'KaTeX_Main|bold|italic': new URL('katex/dist/fonts/KaTeX_Main-BoldItalic.woff2', import.meta.url),
  'KaTeX_Main|normal|italic': new URL('katex/dist/fonts/KaTeX_Main-Italic.woff2', import.meta.url),
  'KaTeX_Main|normal|normal': new URL('katex/dist/fonts/KaTeX_Main-Regular.woff2', import.meta.url),
  'KaTeX_Math|bold|italic': new URL('katex/dist/fonts/KaTeX_Math-BoldItalic.woff2', import.meta.url),
  'KaTeX_Math|normal|italic': new URL('katex/dist/fonts/KaTeX_Math-Italic.woff2', import.meta.url),
  'KaTeX_SansSerif|bold|normal': new URL('katex/dist/fonts/KaTeX_SansSerif-Bold.woff2', import.meta.url),
  'KaTeX_SansSerif|normal|italic': new URL('katex/dist/fonts/KaTeX_SansSerif-Italic.woff2', import.meta.url),
  'KaTeX_SansSerif|normal|normal': new URL('katex/dist/fonts/KaTeX_SansSerif-Regular.woff2', import.meta.url),
  'KaTeX_Script|normal|normal': new URL('katex/dist/fonts/KaTeX_Script-Regular.woff2', import.meta.url),
  'KaTeX_Size1|normal|normal': new URL('katex/dist/fonts/KaTeX_Size1-Regular.woff2', import.meta.url),
  'KaTeX_Size2|normal|normal': new URL('katex/dist/fonts/KaTeX_Size2-Regular.woff2', import.meta.url),
  'KaTeX_Size3|normal|normal': new URL('katex/dist/fonts/KaTeX_Size3-Regular.woff2', import.meta.url),
  'KaTeX_Size4|normal|normal': new URL('katex/dist/fonts/KaTeX_Size4-Regular.woff2', import.meta.url),
  'KaTeX_Typewriter|normal|normal': new URL(
    'katex/dist/fonts/KaTeX_Typewriter-Regular.woff2',
    import.meta.url,
  ),
  'Noto Music|normal|normal': new URL(
    '@fontsource/noto-music/files/noto-music-music-400-normal.woff2',
    import.meta.url,
  ),
  'Noto Sans Math|normal|normal': new URL(
    '@fontsource/noto-sans-math/files/noto-sans-math-latin-400-normal.woff2',
    import.meta.url,
  ),
}

/** The style sheet with the fonts in it that it names, so that a page needs no files beside it. */
export async function embedExportFonts(css: string): Promise<string> {
  const parts = css.split(/(@font-face\s*\{[^}]*\})/)
  const embedded = parts.map((part) => (part.startsWith('@font-face') ? embedFont(part) : part))
  return (await Promise.all(embedded)).join('')
}

async function embedFont(face: string): Promise<string> {
  const family = descriptor(face, 'font-family', '')
  const weight = descriptor(face, 'font-weight', 'normal').toLowerCase().replace('400', 'normal')
  const style = descriptor(face, 'font-style', 'normal').toLowerCase()
  const file = FONT_FILES[`${family}|${weight}|${style}`]
  if (!file) return face
  try {
    const data = await readDataUrl(file, 'font/woff2')
    return face.replace(/src:[^;]*;/, () => `src: url(${data}) format("woff2");`)
  } catch (error) {
    log.warn(`An exported page goes without the font ${family}:`, error)
    return face
  }
}

function descriptor(face: string, name: string, fallback: string): string {
  const value = new RegExp(`${name}:([^;]*);`).exec(face)?.[1]
  return value?.trim().replace(/^["']|["']$/g, '') ?? fallback
}
