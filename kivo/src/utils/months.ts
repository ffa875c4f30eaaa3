/** They write a full stop behind the day, as others do behind the number of an item: "2. Mai". */
const LANGUAGES = ['cs', 'da', 'de', 'de-AT', 'et', 'fi', 'hr', 'lv', 'nb', 'sk', 'sl', 'sr', 'sr-Latn']

/** Some languages have another form behind a day than elsewhere, but not everybody uses it. */
const FORMS: readonly Intl.DateTimeFormatOptions[] = [
  { day: 'numeric', month: 'long' },
  { month: 'long' },
  { day: 'numeric', month: 'short' },
]

interface Month {
  readonly names: ReadonlySet<string>
  /** Many write them without accents in a hurry. With a capital, "Maja" is a name. */
  readonly plainNames: ReadonlySet<string>
}

let months: readonly Month[] | undefined

/**
 * Whether a word is a month as it stands behind the day in such a language, with the sign that may end it: "Mai", "mai:", "jan.". A
 * name can be that of two months in two languages: `number` asks for one of them.
 */
export function isMonth(word: string, number?: number): boolean {
  months ??= Array.from({ length: 12 }, (_, index) => monthAt(index))
  const forms = [word, word.replace(/[\s.,:]$/, '')]
  return months.some(
    ({ names, plainNames }, index) =>
      (number === undefined || number === index + 1) &&
      forms.some((form) => names.has(form.toLowerCase()) || plainNames.has(form)),
  )
}

function monthAt(index: number): Month {
  const names = namesOf(new Date(2000, index, 1))
  const plainNames = names.map((name) => name.normalize('NFD').replace(/\p{M}/gu, ''))
  return { names: new Set(names), plainNames: new Set(plainNames) }
}

function namesOf(month: Date): string[] {
  const names = LANGUAGES.flatMap((language) =>
    FORMS.flatMap((form) => {
      const parts = new Intl.DateTimeFormat(language, form).formatToParts(month)
      const name = parts.find(({ type }) => type === 'month')?.value.toLowerCase() ?? ''
      // Without their full stop, many short forms are other words.
      return form.month === 'short' && !name.endsWith('.') ? [] : [name]
    }),
  )
  // So they say in Austria.
  return month.getMonth() === 1 ? [...names, 'feber'] : names
}
