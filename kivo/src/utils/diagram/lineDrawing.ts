/** Drawings in black on white, which style sheets show in the colours of the text around them. */
export const LINE_DRAWING = 'pk-line-drawing'
