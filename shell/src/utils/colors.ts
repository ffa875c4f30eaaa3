export interface Color {
  readonly r: number
  readonly g: number
  readonly b: number
}

/** Reads "#rgb", "#rrggbb" and "rgb(…)", each with or without an alpha part, which a window has no use for. */
export function parseColor(text: string | undefined): Color | null {
  const digits = /^#(?:([\da-f]{3})[\da-f]?|([\da-f]{6})(?:[\da-f]{2})?)$/i.exec(text ?? '')
  const short = digits?.[1]?.replaceAll(/./g, '$&$&')
  const [r, g, b] = digits
    ? [0, 2, 4].map((start) => Number.parseInt((short ?? digits[2] ?? '').slice(start, start + 2), 16))
    : [...(text ?? '').matchAll(/\d+(?:\.\d+)?/g)].map(([number]) => Math.round(Number(number)))
  return r === undefined || g === undefined || b === undefined ? null : { r, g, b }
}
