/**
 * What the pages of all formats have room for below a heading, in points. Pandoc writes pictures as large as they are, and
 * pages cut them.
 */
const WIDTH = 430
const HEIGHT = 540

/** Where a format has the width and the height of a picture, and how many of its units make a point. */
const SIZES: Readonly<Record<string, readonly (readonly [RegExp, number])[]>> = {
  docx: [[/(<(?:wp:extent|a:ext) cx=")(\d+)(" cy=")(\d+)/g, 12_700]],
  odt: [
    [/(<draw:frame [^<>]*svg:width=")([\d.]+)(pt" svg:height=")([\d.]+)(?=pt")/g, 1],
    [/(<draw:frame [^<>]*svg:width=")([\d.]+)(in" svg:height=")([\d.]+)(?=in")/g, 1 / 72],
  ],
  rtf: [[/(\\picwgoal)(\d+)(\\pichgoal)(\d+)/g, 20]],
}

/** A text of a format, in which no picture is larger than its page. */
export const withFittingPictures = (text: string, target: string): string =>
  (SIZES[target] ?? []).reduce(
    (fitting, [size, unit]) =>
      fitting.replace(size, (found, start: string, width: string, between: string, height: string) => {
        const scale = Math.min((WIDTH * unit) / +width, (HEIGHT * unit) / +height)
        const scaled = (length: string) => (+length * scale).toFixed(unit > 1 ? 0 : 2)
        return scale < 1 ? start + scaled(width) + between + scaled(height) : found
      }),
    text,
  )
