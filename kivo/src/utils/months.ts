/** They write a full stop behind the day, as others do behind the number of an item: "2. Mai". */
const LANGUAGES = ['cs', 'da', 'de', 'de-AT', 'et', 'fi', 'hr', 'lv', 'nb', 'sk', 'sl', 'sr', 'sr-Latn']

let months: ReadonlySet<string> | undefined

/** Whether a word is a month as it stands behind the day in such a language, with the sign that may end it: "Mai", "mai:", "jan.". */
export function isMonth(word: string): boolean {
  months ??= new Set(LANGUAGES.flatMap((language) => [...namesIn(language), ...shortFormsIn(language)]))
  const name = word.toLowerCase()
  return months.has(name) || months.has(name.replace(/[\s.,:]$/, ''))
}

const namesIn = (language: string): string[] => monthsIn(language, 'long')

/** Without their full stop, many of them are other words. */
const shortFormsIn = (language: string): string[] =>
  monthsIn(language, 'short').filter((name) => name.endsWith('.'))

function monthsIn(language: string, month: 'long' | 'short'): string[] {
  const format = new Intl.DateTimeFormat(language, { day: 'numeric', month })
  return Array.from({ length: 12 }, (_, index) => {
    const parts = format.formatToParts(new Date(2000, index, 1))
    return parts.find(({ type }) => type === 'month')?.value.toLowerCase() ?? ''
  })
}
