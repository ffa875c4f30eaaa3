/** They write a full stop behind the day, as others do behind the number of an item: "2. Mai". */
const LANGUAGES = ['cs', 'da', 'de', 'de-AT', 'et', 'fi', 'hr', 'lv', 'nb', 'sk', 'sl', 'sr', 'sr-Latn']

/** Some languages have another form behind a day than elsewhere, but not everybody uses it. */
const FORMS: readonly Intl.DateTimeFormatOptions[] = [
  { day: 'numeric', month: 'long' },
  { month: 'long' },
  { day: 'numeric', month: 'short' },
]

/** What they say in Austria. */
const OTHERS = ['feber']

let months: ReadonlySet<string> | undefined

/** Whether a word is a month as it stands behind the day in such a language, with the sign that may end it: "Mai", "mai:", "jan.". */
export function isMonth(word: string): boolean {
  months ??= new Set([
    ...LANGUAGES.flatMap((language) => FORMS.flatMap((form) => monthsIn(language, form))),
    ...OTHERS,
  ])
  const name = word.toLowerCase()
  return months.has(name) || months.has(name.replace(/[\s.,:]$/, ''))
}

function monthsIn(language: string, form: Intl.DateTimeFormatOptions): string[] {
  const format = new Intl.DateTimeFormat(language, form)
  const names = Array.from({ length: 12 }, (_, index) => {
    const parts = format.formatToParts(new Date(2000, index, 1))
    return parts.find(({ type }) => type === 'month')?.value.toLowerCase() ?? ''
  })
  // Without their full stop, many short forms are other words.
  return form.month === 'short' ? names.filter((name) => name.endsWith('.')) : names
}
