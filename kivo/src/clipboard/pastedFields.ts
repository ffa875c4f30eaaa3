const FIELDS = 'select, input[type="number"], input[type="text"], input:not([type])'
const NUMBER = /^\d+(?:[.,]\d+)?$/

/**
 * Puts words in the place of the fields of a page, as that for how many a recipe is. The HTML has those with which a field
 * began; what it shows now stands on a line of its own in the text beside it, below the words before the field.
 */
export function restoreFields(body: Element, text: string): void {
  const lines = text.split('\n').flatMap((line) => line.trim() || [])
  for (const field of body.querySelectorAll<HTMLSelectElement | HTMLInputElement>(FIELDS)) {
    const { value } = field
    const choices = 'options' in field ? Array.from(field.options, (option) => option.text) : [value]
    const above = wordsBefore(field, body)
    const line = lines.findIndex(
      (words, index) =>
        (choices.includes(words) || (NUMBER.test(value) && NUMBER.test(words))) &&
        (above ? lines[index - 1]?.endsWith(above) : index === 0),
    )
    const chosen = 'options' in field ? field.selectedOptions[0]?.text : value
    field.replaceWith(lines[line] ?? chosen ?? '')
    // The next field stands below it.
    lines.splice(0, line)
  }
}

/** The last text that stands before a field. */
function wordsBefore(field: Element, body: Element): string {
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  texts.currentNode = field
  for (let text = texts.previousNode(); text instanceof Text; text = texts.previousNode()) {
    const words = text.data.trim()
    if (words) return words
  }
  return ''
}
