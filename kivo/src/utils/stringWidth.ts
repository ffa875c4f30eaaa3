/** Code points that are drawn twice as wide as a letter. */
const WIDE_RANGES = [
  [0x1100, 0x115f],
  [0x2e80, 0x303e],
  [0x3041, 0x33ff],
  [0x3400, 0x4dbf],
  [0x4e00, 0x9fff],
  [0xa000, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe10, 0xfe19],
  [0xfe30, 0xfe6f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x1f300, 0x1f64f],
  [0x1f900, 0x1f9ff],
  [0x20000, 0x3fffd],
] as const

const WITHOUT_WIDTH = /[\u200b-\u200f\ufeff\p{Mn}\p{Me}]/u
const LATIN = /^[\u0020-\u02ff]*$/

/** The columns that a text takes in a font where all letters are equally wide. */
export function stringWidth(text: string): number {
  if (LATIN.test(text)) return text.length
  let width = 0
  for (const character of text) {
    const code = character.codePointAt(0) ?? 0
    if (WITHOUT_WIDTH.test(character)) continue
    width += WIDE_RANGES.some(([first, last]) => code >= first && code <= last) ? 2 : 1
  }
  return width
}
