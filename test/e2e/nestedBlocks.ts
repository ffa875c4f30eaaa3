/** Words that formats could take for something else. */
const WORDS: readonly ((word: string) => string)[] = [
  (word) => word,
  (word) => `Dear <${word}>`,
  (word) => `C:\\notes\\${word}`,
  (word) => `/bin/${word}/`,
  (word) => `\`a|${word}\``,
  (word) => `=${word}=`,
  (word) => `\\*${word}`,
]

const cell = (text: string) => text.replace('|', '\\|')
const indented = (block: string, by: string) => block.replace(/\n(?=.)/g, `\n${by}`)

const OUTER: Readonly<Record<string, (text: string, block: string) => string>> = {
  item: (text, block) => `- ${text}\n  ${indented(block, '  ')}\n\n- ${text} end`,
  step: (text, block) => `2. ${text}\n   ${indented(block, '   ')}\n\n3. ${text} end`,
  quote: (text, block) => `> ${text}\n>\n> ${block.replaceAll('\n', '\n> ')}`,
  details: (text, block) => `<details>\n<summary>Sum</summary>\n\n${text}\n\n${block}\n\n</details>`,
}

const INNER: Readonly<Record<string, (text: (end: string) => string, word: string) => string>> = {
  Text: (text) => `\n${text('a')}\n\n${text('b')}`,
  Head: (text) => `## ${text('a')}`,
  Code: (_, word) => `\`\`\`\n${word}a | <b>\n\n* ${word}b\n\`\`\``,
  // The programs that check an export read no heads of tables.
  Table: (text) => `\n| – | – |\n|---|---|\n| ${cell(text('a'))} | b |\n| c | ${cell(text('d'))} |`,
  Rule: (text) => `\n${text('a')}\n\n***\n\n${text('b')}`,
  Item: (text) => `\n- ${text('a')}\n- ${text('b')}\n  > ${text('c')}`,
  Step: (text) => `\n1. ${text('a')}\n   - ${text('b')}`,
  Quote: (text) => `> ${text('a')}\n>\n> > ${text('b')}`,
}

/** Every block inside every other. The words name their places, so that a lost one tells where it was. */
export function nestedBlocks(): string {
  let count = 0
  return Object.entries(OUTER)
    .flatMap(([outer, around]) =>
      Object.entries(INNER).map(([inner, within]) => {
        const text = (end: string) => WORDS[count++ % WORDS.length]?.(outer + inner + end) ?? ''
        return around(text('text'), within(text, outer + inner))
      }),
    )
    .join('\n\nAnd\n\n')
}
