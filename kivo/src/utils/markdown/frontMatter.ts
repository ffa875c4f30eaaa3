import { frontMatterMeta } from '../../config/blockKinds'
import type { SyntaxOptions } from '../../config/syntaxOptions'
import { toLines } from '../range'
import type { FrontMatterToken } from './tokens'

const KEY = String.raw`["']?[\p{L}\w$@][\p{L}\w$@ ./-]*["']?:(?=\s|$)`

/** With a key right below the first delimiter, or nothing between the two, text may follow without a blank line. */
const WITH_KEY = new RegExp(
  String.raw`^(?:---[ \t]*\n((?:(?:#.*\n)*${KEY}[\s\S]*?\n)?)(?:---|\.{3})|` +
    String.raw`\+{3}[ \t]*\n((?:#.*\n)*(?:["'\w.-]+[ \t]*=|\[)[\s\S]*?\n)\+{3})[ \t]*(?:\n+|$)`,
  'u',
)

const SET_APART =
  /^(?:---[ \t]*\n([\s\S]*?\n)---|\+\+\+\n([\s\S]*?\n)\+\+\+|;;;\n([\s\S]*?\n);;;|\{\n([\s\S]*?\n)\})(?:\n{2,}|\n$)/

/** A blank line below the first delimiter and then no key: the document begins with a rule. */
const PROSE_BELOW_A_RULE = new RegExp(String.raw`^[ \t]*\n\s*(?!${KEY}|\s|$)`, 'u')

/** Takes the front matter from the start of a document. `src` is what follows it. */
export function getFrontMatterInfo(text: string): { token: FrontMatterToken | null; src: string } {
  const match = WITH_KEY.exec(text) ?? SET_APART.exec(text)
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
