/**
 * Turns byte counts and timestamps into table text, using formatters built once per locale because
 * rows are redrawn on each scroll. The position of a unit is its power of 1000, so the order
 * matters.
 */
const UNITS = ['byte', 'kilobyte', 'megabyte', 'gigabyte', 'terabyte'] as const

/** Writes sizes and dates as people of a locale do. */
export class FileTexts {
  readonly #sizes: readonly Intl.NumberFormat[]
  readonly #time: Intl.DateTimeFormat
  readonly #date: Intl.DateTimeFormat

  constructor(locale: string) {
    this.#sizes = UNITS.map((unit) => {
      const unitDisplay = unit === 'byte' ? 'long' : 'short'
      return new Intl.NumberFormat(locale, { style: 'unit', unit, unitDisplay, maximumSignificantDigits: 3 })
    })
    this.#time = new Intl.DateTimeFormat(locale, { timeStyle: 'short' })
    this.#date = new Intl.DateTimeFormat(locale, { dateStyle: 'medium' })
  }

  size(bytes: number): string {
    // 1,500,000 gives floor(6.18 / 3) = 2, so 1.5 megabytes. Zero must skip the logarithm, which
    // would be -Infinity; the upper limit keeps huge sizes in terabytes.
    const step = Math.min(UNITS.length - 1, bytes < 1000 ? 0 : Math.floor(Math.log10(bytes) / 3))
    return this.#sizes[step]?.format(bytes / 1000 ** step) ?? ''
  }

  /** Today's files show the time, older ones the date. */
  modified(milliseconds: number): string {
    // Compares local calendar days, not 24 hours: at 00:10, a file from 23:50 already shows its
    // date.
    const isToday = new Date(milliseconds).toDateString() === new Date().toDateString()
    return (isToday ? this.#time : this.#date).format(milliseconds)
  }
}
