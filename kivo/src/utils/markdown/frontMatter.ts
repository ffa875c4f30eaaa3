import { frontMatterMeta } from '../../config/blockKinds'
import type { SyntaxOptions } from '../../config/syntaxOptions'
import { toLines } from '../range'
import type { FrontMatterToken } from './tokens'

const FRONT_MATTER =
  /^(?:---\n([\s\S]*?\n)---|\+\+\+\n([\s\S]*?\n)\+\+\+|;;;\n([\s\S]*?\n);;;|\{\n([\s\S]*?\n)\})(?:\n{2,}|\n$)/

/** A blank line below the first delimiter and then no key: the document begins with a rule. */
const PROSE_BELOW_A_RULE = /^[ \t]*\n\s*(?!["']?[\w-]+["']?:(?:\s|$)|\s|$)/

/** A key right below the first delimiter, or nothing at all between the two. */
const CLOSED_YAML =
  /^---\r?\n((?:(?:#.*\r?\n)*["']?[\p{L}\w-]+["']?:(?=\s)[\s\S]*?\n)?)(?:---|\.{3})[ \t]*(?:\r?\n|$)/u

/**
 * Sets the front matter of a document off from its text. Many people write one right below the other, or end the front
 * matter with dots.
 */
export const withSeparateFrontMatter = (markdown: string): string =>
  markdown.replace(CLOSED_YAML, (_, yaml: string) => `---\n${yaml || '\n'}---\n\n`)

/** Takes the front matter from the start of a document. `src` is what follows it. */
export function getFrontMatterInfo(text: string): { token: FrontMatterToken | null; src: string } {
  const match = FRONT_MATTER.exec(text)
  if (!match) return { token: null, src: text }
  const [raw, yaml, toml, json, braces] = match
  if (yaml !== undefined && PROSE_BELOW_A_RULE.test(yaml)) return { token: null, src: text }
  const token = {
    type: 'frontmatter',
    raw,
    text: yaml ?? toml ?? json ?? braces ?? '',
    ...frontMatterMeta(raw.charAt(0)),
  } as const
  return { token, src: text.slice(raw.length) }
}

/** A document's front matter, where the syntax has any, and the text that follows it, with line feeds only. */
export function splitDocument(
  src: string,
  { frontMatter }: Pick<SyntaxOptions, 'frontMatter'>,
): { frontMatter: FrontMatterToken | null; text: string } {
  const text = toLines(src)
  if (!frontMatter) return { frontMatter: null, text }
  const info = getFrontMatterInfo(text)
  return { frontMatter: info.token, text: info.src }
}
