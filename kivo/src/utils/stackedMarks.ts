/** Marks, the invisible characters that leave them on their letter, and references that may stand for either. */
const STACK = /(?:[\p{M}\p{Cf}]|&#\w{3,8};){10}/u

/**
 * Whether more accents stand on one letter than any script has: Tibetan, the richest, has eight. Each is drawn above or
 * below the last and takes no room, so they reach into other blocks.
 */
export const hasStackedMarks = (text: string): boolean => STACK.test(text)
