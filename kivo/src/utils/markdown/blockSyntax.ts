import type { MarkedExtension } from 'marked'
import type { SyntaxOptions } from '../../config/options'
import { blockMath } from './blockMath'
import { footnoteExtension } from './footnotes'
import { multilineBlockquoteExtension } from './multilineBlockquote'

/**
 * The blocks that the engine adds to the library's syntax, as far as `text` can hold any: each is looked for at every block
 * and in every paragraph.
 */
export const blockSyntax = (syntax: SyntaxOptions, text: string): MarkedExtension[] => [
  ...(syntax.texMathDollars && /\$\n/.test(text) ? [blockMath] : []),
  ...(syntax.footnote && text.includes('[^') ? [footnoteExtension()] : []),
  ...(text.includes('>>>') ? [multilineBlockquoteExtension(syntax.multilineBlockquote)] : []),
]
