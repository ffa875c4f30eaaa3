import { decode, encode } from './codec'

interface Writing {
  /** What programs wrote files of this language in before Unicode, the usual one first. */
  readonly encodings: readonly string[]
  /** The letters beyond ASCII, as a range of a regular expression without regard to case. */
  readonly letters: string
}

const CENTRAL = ['windows1250', 'iso88592']
const NORWEGIAN = 'æøåéèòôö'

const WESTERN: Readonly<Record<string, string>> = {
  de: 'äöüßéè',
  fr: 'àâçéèêëîïôùûüœæ',
  es: 'áéíóúüñç',
  it: 'àèéìíòóùú',
  pt: 'àáâãçéêíóôõúü',
  nl: 'áèéëïíóöúü',
  sv: 'åäöéà',
  da: 'æøåéèö',
  nb: NORWEGIAN,
  fi: 'äöåé',
  ca: 'àçèéíïòóúü',
}

const OTHERS: Readonly<Record<string, Writing>> = {
  is: { encodings: ['cp1252'], letters: 'áæðéíóöþúý' },
  pl: { encodings: CENTRAL, letters: 'ąćęłńóśźż' },
  cs: { encodings: CENTRAL, letters: 'áčďéěíňóřšťúůýž' },
  sk: { encodings: CENTRAL, letters: 'áäčďéíĺľňóôŕšťúýž' },
  hu: { encodings: CENTRAL, letters: 'áéíóöőúüű' },
  ro: { encodings: CENTRAL, letters: 'ăâîşţ' },
  hr: { encodings: CENTRAL, letters: 'čćđšž' },
  sl: { encodings: CENTRAL, letters: 'čšž' },
  ru: { encodings: ['cp1251', 'koi8r'], letters: 'а-яё' },
  uk: { encodings: ['cp1251', 'koi8u'], letters: 'а-щьюяґєії' },
  bg: { encodings: ['cp1251'], letters: 'а-ъьюя' },
  el: { encodings: ['cp1253'], letters: 'α-ωά-ώϊϋΐΰ' },
  tr: { encodings: ['cp1254'], letters: 'âçğıİîöşüû' },
  he: { encodings: ['cp1255'], letters: 'א-ת׳״־' },
  lt: { encodings: ['cp1257'], letters: 'ąčęėįšųūž' },
  lv: { encodings: ['cp1257'], letters: 'āčēģīķļņšūž' },
  ar: { encodings: ['cp1256'], letters: 'ء-ْ،؟؛' },
  ja: { encodings: ['shiftjis', 'eucjp'], letters: 'ぁ-ヾ一-龠々、。「」（）　！？' },
  et: { encodings: ['cp1257'], letters: 'äöõüšž' },
}

const WESTERN_WRITINGS = Object.values(WESTERN).map((letters) => ({ encodings: ['cp1252'], letters }))

/**
 * The encoding in which the text reads like one in the user's own languages, or else in one of Western Europe. Null when
 * it reads like neither: then statistics have to decide, which know little about a few words.
 */
export function encodingByLetters(bytes: Buffer, languages: readonly string[]): string | null {
  const own = languages.flatMap((language) => OTHERS[language.split('-')[0] ?? ''] ?? [])
  for (const { encodings, letters } of [...own, ...WESTERN_WRITINGS]) {
    const encoding = encodings.find((encoding) => isWritten(bytes, encoding, letters))
    if (encoding) return encoding
  }
  return null
}

const SIGNS = '\u00A0–—‘’‚“”„‹›«»…•·°§€£©®™ªº¿¡×½¼¾²³'

/**
 * What no word has: a sign or a capital inside, two capitals beyond ASCII, letters of two scripts, and letters where they
 * do not stand.
 */
const FAULTS = [
  /\p{L}[^\0-\x7f\p{L}’–—·\u00A0]\p{L}/u,
  /\p{L}[¿¡£¼½¾]|[³£]\p{L}|(?<!m)³/u,
  /(?=[^\0-\x7f])\p{Ll}\p{Lu}|\p{Ll}(?=[^\0-\x7f])\p{Lu}/u,
  /((?=[^\0-\x7f])\p{Lu}){2}/u,
  /[a-z](?!\p{Script=Latin})\p{L}|(?!\p{Script=Latin})\p{L}[a-z]/u,
  /œ(?![cdinstu])|\p{L}œ(?![itu])|õ(?!e)|ì(?=\p{L})/iu,
]

function isWritten(bytes: Buffer, encoding: string, letters: string): boolean {
  const text = decode(bytes, encoding)
  return (
    new RegExp(`^[\\0-\\x7f${letters}${SIGNS}]*$`, 'iu').test(text) &&
    !FAULTS.some((fault) => fault.test(text)) &&
    encode(text, encoding).equals(bytes)
  )
}
