import { decodeHTMLStrict } from 'entities/decode'
import { isBalanced } from './markdown/referenceDefinition'

/** `&amp;`, `&#38;` or `&#x26;`, whether or not the name exists. */
export const CHARACTER_REFERENCE = /&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z][a-z\d]*);/i

const ESCAPE_OR_REFERENCE = new RegExp(`\\\\([!-/:-@[-\`{-~])|${CHARACTER_REFERENCE.source}`, 'gi')

const REPLACEMENT_CHARACTER = '\ufffd'
const HIGHEST_CODE_POINT = 0x10ffff

export const isAsciiPunctuation = (code: number): boolean =>
  (code >= 0x21 && code <= 0x2f) ||
  (code >= 0x3a && code <= 0x40) ||
  (code >= 0x5b && code <= 0x60) ||
  (code >= 0x7b && code <= 0x7e)

/** Whether the character at `index` is a backslash that escapes the next one. */
export const isPunctuationEscape = (text: string, index: number): boolean =>
  text[index] === '\\' && isAsciiPunctuation(text.charCodeAt(index + 1))

/** The text that a complete reference stands for; an unknown name stands for itself. */
export function decodeCharacterReference(reference: string): string {
  if (reference[1] !== '#') return decodeHTMLStrict(reference)
  const isHexadecimal = reference[2] === 'x' || reference[2] === 'X'
  const code = Number.parseInt(reference.slice(isHexadecimal ? 3 : 2), isHexadecimal ? 16 : 10)
  const isCharacter = code > 0 && code <= HIGHEST_CODE_POINT && !(code >= 0xd800 && code <= 0xdfff)
  return isCharacter ? String.fromCodePoint(code) : REPLACEMENT_CHARACTER
}

/** Resolves backslash escapes and character references, each once. */
export const decodeMarkdownString = (text: string): string =>
  text.replace(
    ESCAPE_OR_REFERENCE,
    (match, escaped: string | undefined) => escaped ?? decodeCharacterReference(match),
  )

/** What means something else than its letters in a destination or a title. */
const READ_OTHERWISE = new RegExp(`\\\\(?=[!-/:-@[-\`{-~]|$)|^<|${CHARACTER_REFERENCE.source}`, 'gi')

/** Keeps a destination or a title from being read as another, with as few backslashes as possible: searches find its letters. */
export const escapeLinkAttribute = (text: string): string =>
  text.replace(READ_OTHERWISE, '\\$&').replace(/\p{Cc}/gu, (control) => `&#${control.charCodeAt(0)};`)

/** A title as it stands between double quotation marks. */
export const encodeLinkTitle = (title: string): string => escapeLinkAttribute(title).replaceAll('"', '\\"')

/** An address as the destination of a link. */
export function encodeLinkDestination(address: string): string {
  const destination = escapeLinkAttribute(address.trim().replace(/[\s\p{Cc}|]/gu, encodeURIComponent))
  return isBalanced(destination) ? destination : destination.replace(/[()]/g, '\\$&')
}
