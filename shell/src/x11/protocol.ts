// Apart from the display, whose package is large: a start loads only this before its browser.

/** A button of the pointer was released, anywhere on the display. */
export const CLICK = 'XIRawButtonRelease'

export function numbersIn(property: Buffer): number[] {
  return Array.from({ length: Math.floor(property.length / 4) }, (_, index) =>
    property.readUInt32LE(index * 4),
  )
}
