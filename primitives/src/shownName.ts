/** They turn the text after them around, or take no room; those that join the parts of letters and emoji are left out. */
const HIDDEN = String.raw`\p{Cc}\u00ad\u061c\u115f\u1160\u180e\u200b\u200e\u200f\u2028-\u202e\u2060-\u206f\u2800\u3164\ufeff\uffa0\ufff9-\ufffb`
const HIDDEN_SIGN = new RegExp(`[${HIDDEN}]`, 'gu')
/** The same in a message, but for its line feeds and for names that stand there as they are shown. */
const HIDDEN_IN_TEXT = new RegExp(`\\u2068[^${HIDDEN}]*\\u2069|(?!\\n)[${HIDDEN}]`, 'gu')
const READ_FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u

/**
 * A name, a path or another text from outside as it stands among the words of a question, notice or menu: it can neither
 * pass for another one nor change how the words around it are read.
 */
export function shownName(name: string): string {
  const visible = name.replace(HIDDEN_SIGN, inSight)
  return READ_FROM_RIGHT.test(visible) ? `\u2068${visible}\u2069` : visible
}

/** A whole message. What a program says of a failure may hold names as they are. */
export const shownText = (message: string): string =>
  message.replace(HIDDEN_IN_TEXT, (found) => (found.length > 1 ? found : inSight(found)))

function inSight(sign: string): string {
  const code = sign.charCodeAt(0)
  // Unicode has a picture for each of the oldest control characters.
  return code < 0x20
    ? String.fromCharCode(0x2400 + code)
    : `[U+${code.toString(16).toUpperCase().padStart(4, '0')}]`
}
