/**
 * Finds closing marks. It remembers the last result for each mark, so that thousands of openers without a closer search
 * the text once and not once each.
 */
export class MarkFinder {
  private readonly results = new Map<string, { readonly from: number; readonly found: number }>()

  constructor(private readonly text: string) {}

  /** Where `mark` stands next at or after `from`; -1 when it doesn't. */
  next(mark: string, from: number): number {
    return this.remember(mark, from, () => this.text.indexOf(mark, from))
  }

  /** The same, leaving out marks behind a backslash that is not escaped itself. */
  nextUnescaped(mark: string, from: number): number {
    return this.remember(`\\${mark}`, from, () => {
      let found = this.text.indexOf(mark, from)
      while (found >= 0 && this.isEscaped(found, from)) found = this.text.indexOf(mark, found + 1)
      return found
    })
  }

  private isEscaped(index: number, from: number): boolean {
    let start = index
    while (start > from && this.text[start - 1] === '\\') start--
    return (index - start) % 2 === 1
  }

  private remember(key: string, from: number, search: () => number): number {
    const last = this.results.get(key)
    if (last && last.from <= from && (last.found < 0 || from <= last.found)) return last.found
    const found = search()
    this.results.set(key, { from, found })
    return found
  }
}
