/** The Markdown extensions that the user has switched on, in the names of the preferences. */
type MarkdownSwitches = {
  readonly superSubScript?: boolean
  readonly githubAlerts?: boolean
  readonly footnotes?: boolean
  readonly texMathDollars?: boolean
  readonly texMathGfm?: boolean
  readonly texMathSingleBackslash?: boolean
  readonly texMathDoubleBackslash?: boolean
  readonly fancyLists?: boolean
}

/** The extensions of one of pandoc's formats, each with whether it is on by default. */
export type Extensions = ReadonlyMap<string, boolean>

export interface ReaderExtensions {
  readonly gfm: Extensions
  readonly markdown: Extensions
}

/** What CommonMark has by itself, and pandoc's own Markdown only with a flag. */
const COMMONMARK_SYNTAX = [
  'all_symbols_escapable',
  'backtick_code_blocks',
  'escaped_line_breaks',
  'fenced_code_blocks',
  'intraword_underscores',
  'lists_without_preceding_blankline',
  'shortcut_reference_links',
  'space_in_atx_header',
  'startnum',
]

/**
 * The reader that takes a document as the editor shows it, with its flags. Only pandoc's own Markdown knows backslash
 * math and fancy lists; it is then made to read everything else as GitHub's would. Without `extensions` no flag is given
 * that an older pandoc might not know.
 */
export function getPandocReader(switches: MarkdownSwitches, extensions?: ReaderExtensions | null): string {
  const { texMathSingleBackslash, texMathDoubleBackslash, fancyLists } = switches
  if (!texMathSingleBackslash && !texMathDoubleBackslash && !fancyLists) {
    return `gfm${gfmFlags(switches, extensions?.gfm)}`
  }
  return `markdown${extensions ? alignedFlags(switches, extensions) : cautiousFlags(switches)}`
}

/** The writer whose tables, lists and formulas the editor can show; pandoc's own Markdown has other ones. */
export const getPandocWriter = (extensions: ReaderExtensions | null): string =>
  `gfm${gfmFlags({ githubAlerts: true }, extensions?.gfm)}`

function gfmFlags(switches: MarkdownSwitches, known?: Extensions): string {
  const {
    githubAlerts = false,
    superSubScript,
    footnotes = true,
    texMathDollars = true,
    texMathGfm = false,
  } = switches
  return [
    known?.has('alerts') ? flag('alerts', githubAlerts) : '',
    superSubScript ? '+superscript+subscript' : '',
    footnotes ? '' : '-footnotes',
    // Older releases have it off.
    texMathDollars === (known?.get('tex_math_dollars') ?? true)
      ? ''
      : flag('tex_math_dollars', texMathDollars),
    known?.has('tex_math_gfm') ? flag('tex_math_gfm', texMathGfm) : '',
  ].join('')
}

function cautiousFlags({ texMathDollars = true, ...switches }: MarkdownSwitches): string {
  return [
    texMathDollars ? '' : '-tex_math_dollars',
    switches.texMathSingleBackslash ? '+tex_math_single_backslash' : '',
    switches.texMathDoubleBackslash ? '+tex_math_double_backslash' : '',
  ].join('')
}

function alignedFlags(switches: MarkdownSwitches, { gfm, markdown }: ReaderExtensions): string {
  const chosen: Readonly<Record<string, boolean>> = {
    superscript: switches.superSubScript ?? false,
    subscript: switches.superSubScript ?? false,
    alerts: switches.githubAlerts ?? false,
    footnotes: switches.footnotes ?? true,
    tex_math_dollars: switches.texMathDollars ?? true,
    tex_math_single_backslash: switches.texMathSingleBackslash ?? false,
    tex_math_double_backslash: switches.texMathDoubleBackslash ?? false,
    fancy_lists: switches.fancyLists ?? false,
  }
  return [...markdown]
    .map(([name, isOn]) => {
      const isWanted = chosen[name] ?? (COMMONMARK_SYNTAX.includes(name) || gfm.get(name) === true)
      return isWanted === isOn ? '' : flag(name, isWanted)
    })
    .join('')
}

function flag(name: string, isWanted: boolean): string {
  return (isWanted ? '+' : '-') + name
}
