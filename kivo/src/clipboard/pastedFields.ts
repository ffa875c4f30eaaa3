const FIELDS = 'select, input[type="number"], input[type="text"], input:not([type])'
const NUMBER = /^\d+(?:[.,]\d+)?$/

/**
 * Puts words in the place of the fields of a page, as that for how many a recipe is. The HTML has those with which a field
 * began; what it shows now stands on a line of its own in the text beside it.
 */
export function restoreFields(body: Element, text: string): void {
  const lines = text.split('\n').map((line) => line.trim())
  for (const field of body.querySelectorAll<HTMLSelectElement | HTMLInputElement>(FIELDS)) {
    const { value } = field
    const choices = 'options' in field ? Array.from(field.options, (option) => option.text) : [value]
    const line = lines.findIndex(
      (words) => choices.includes(words) || (NUMBER.test(value) && NUMBER.test(words)),
    )
    // The next field stands below it.
    const [shown] = line < 0 ? [] : lines.splice(0, line + 1).slice(-1)
    const chosen = 'options' in field ? field.selectedOptions[0]?.text : value
    field.replaceWith(shown ?? chosen ?? '')
  }
}
