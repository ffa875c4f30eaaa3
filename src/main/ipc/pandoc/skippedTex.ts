/** Commands that say how a page looks, or where something is to be found. What stands in their braces is no text. */
const LAYOUT = new RegExp(
  [
    '^(?:begin|end|index|typeout|tiny|small|large|huge|vtop|mark(?:both|right)|[lrcioe]{1,2}(?:head|foot))$',
    '^(?:addto|addcontents|babel|declare|define|fancy|if|new|renew|pgf|provide|set|use)',
    '(?:bookmark|cmd|colou?r|counter|env|exists|family|features|file|font|format|geometry|hyphenation|label|language)$',
    '(?:length|library|message|numbering|options?|package|page|phantom|ref|resource|rule|series|set|setup|shape)$',
    '(?:size|skip|space|spread|style|template|theme|width)$',
  ].join('|'),
  'i',
)
const SKIPPED = /^\[INFO] Skipped '(\\([a-z]+)\*?)(.*)' at [^']*$/is
const COMMAND_OR_LENGTH = /\\[a-z@]+|[\d.]+\s*(?:[cem]m|ex|in|p[ct])(?![a-z])/gi
const LONGEST_NAME = 60

/**
 * What pandoc has said of a text in LaTeX: its warnings, and apart from them the commands that it has skipped together with the
 * words in their braces.
 */
export function skippedTex(complaint: string, text: string) {
  const withBraces = new Set(text.match(/\\[a-z]+\*?(?=\{[^}])/gi))
  const skipped = new Set<string>()
  const messages = complaint.split(/\n(?=\[[A-Z]+] )/)
  for (const message of messages) {
    const [, command = '', name = '', rest = ''] = SKIPPED.exec(message) ?? []
    // In the cells of a table, pandoc does not say what was in the braces.
    const hasWords = rest
      ? /\{[^{}]*\p{L}/u.test(rest.replace(COMMAND_OR_LENGTH, ''))
      : withBraces.has(command)
    if (hasWords && !LAYOUT.test(name)) skipped.add(shortened(command + rest))
  }
  return {
    warnings: messages.filter((message) => !message.startsWith('[INFO]')).join('\n'),
    skipped: [...skipped],
  }
}

function shortened(command: string): string {
  const line = command.replace(/\s+/g, ' ')
  return line.length > LONGEST_NAME ? `${line.slice(0, LONGEST_NAME)}…` : line
}
