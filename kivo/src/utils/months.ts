/** They write a full stop behind the day, as others do behind the number of an item: "2. Mai". */
const LANGUAGES = ['cs', 'da', 'de', 'de-AT', 'et', 'fi', 'hr', 'lv', 'nb', 'sk', 'sl', 'sr', 'sr-Latn']

let months: ReadonlySet<string> | undefined

/** Whether a word is the name of a month, as it stands behind the day in such a language. */
export function isMonth(word: string): boolean {
  months ??= new Set(LANGUAGES.flatMap(monthsIn))
  return months.has(word.toLowerCase())
}

function monthsIn(language: string): string[] {
  const format = new Intl.DateTimeFormat(language, { day: 'numeric', month: 'long' })
  return Array.from({ length: 12 }, (_, month) => {
    const parts = format.formatToParts(new Date(2000, month, 1))
    return parts.find(({ type }) => type === 'month')?.value.toLowerCase() ?? ''
  })
}
