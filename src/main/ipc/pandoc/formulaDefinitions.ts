const TOKEN = /\\(?:[a-z]+|.)|#\d|./gis
const COMMENT = /(\\.)|%.*/g
const DEFINING = /^\\(?:def|(?:re|provide)?(?:newc|c)ommand)$/
const WORD = /^\\[a-z]/i
const LETTER = /^[a-z]/i
/** A few names that stand for one another can make gigabytes. */
const MOST_TOKENS = 10_000

/** The height of the rows, for which LaTeX looks up this name. */
export const ROW_HEIGHT = /\\def\\arraystretch\{[\d.]+\}/g

/**
 * A formula with what its own names mean in their place. A program that compiles it could keep them for what follows, and
 * for what it writes down. With definitions of other kinds a formula stays as it is.
 * `known` defines names that every formula may use.
 */
export function withoutDefinitions(formula: string, known = ''): string {
  const text = formula.replace(COMMENT, '$1')
  /** Turned round, so that the next one is the last. */
  const rest = ((known + text).match(TOKEN) ?? []).reverse()
  const meanings = new Map<string, { readonly parameters: number; readonly tokens: readonly string[] }>()
  const result: string[] = []
  for (let count = rest.length; count < MOST_TOKENS; ) {
    const token = rest.pop()
    if (token === undefined) return result.join('')
    const meaning = meanings.get(token)
    if (meaning) {
      const given = Array.from({ length: meaning.parameters }, () => takeArgument(rest))
      for (const part of meaning.tokens.toReversed()) {
        const tokens = (part.startsWith('#') && given[Number(part[1]) - 1]) || [part]
        count += tokens.length
        if (count < MOST_TOKENS) rest.push(...tokens.toReversed())
      }
    } else if (DEFINING.test(token)) {
      if (next(rest) === '*') rest.pop()
      const name = takeArgument(rest).join('').trim()
      const parameters = takeParameters(rest)
      if (!name.startsWith('\\') || next(rest) !== '{') return text
      const tokens = takeArgument(rest)
      if (name === '\\arraystretch') result.push(`\\def${name}{${tokens.join('')}}`)
      else meanings.set(name, { parameters, tokens })
    } else {
      if (LETTER.test(token) && WORD.test(result.at(-1) ?? '')) result.push(' ')
      result.push(token)
    }
  }
  return text
}

function next(rest: string[]): string | undefined {
  while (rest.at(-1)?.trim() === '') rest.pop()
  return rest.at(-1)
}

/** A group without its braces, or a single token. */
function takeArgument(rest: string[]): readonly string[] {
  if (next(rest) !== '{') return rest.splice(-1)
  const group: string[] = []
  let depth = 0
  do {
    const token = rest.pop()
    if (token === undefined) break
    if (token === '{') depth++
    if (token === '}') depth--
    group.push(token)
  } while (depth > 0)
  return group.slice(1, -1)
}

/** How many arguments a name has: "#1#2" or "[2]" in front of its meaning. */
function takeParameters(rest: string[]): number {
  if (next(rest) === '[') return Number(rest.splice(-3)[1])
  let count = 0
  for (; next(rest)?.startsWith('#'); count++) rest.pop()
  return count
}
