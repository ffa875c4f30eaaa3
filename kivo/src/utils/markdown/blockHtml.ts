/*
 * Turns the engine's own block tokens into HTML for marked. Blocks with child tokens hand them
 * back to the parser, so nested blocks are rendered by the same rules, while formulas depend on
 * whether a typesetter was passed.
 */
import type { RendererExtension } from 'marked'
import { escapeHTML } from '../escape'
import { githubAlertIcon, githubAlertTitle, githubAlertType } from '../githubAlert'

/** The HTML of the blocks that the engine adds to the library's. `typeset` is missing where formulas stay source. */
export const blockHtml = (
  typeset?: (formula: string, displayMode: boolean) => string,
): RendererExtension[] => [
  {
    name: 'multiplemath',
    renderer: ({ text, mathStyle, displayMode }) =>
      typeset
        ? `${typeset(text, displayMode)}\n`
        : `<pre class="multiple-math" data-math-style="${mathStyle}">${escapeHTML(text)}</pre>\n`,
  },
  {
    name: 'multilineBlockquote',
    // A method, not an arrow function, because marked supplies the parser through `this`.
    renderer({ tokens = [] }) {
      return `<blockquote>\n${this.parser.parse(tokens)}</blockquote>\n`
    },
  },
  {
    name: 'githubAlert',
    renderer({ meta, tokens = [] }) {
      const type = githubAlertType(meta.type)
      // An unrecognised type stops here, before the icon, title and class name are built from it.
      if (!type) return false
      const title = `<p class="markdown-alert-title">${githubAlertIcon(type)}${githubAlertTitle(type)}</p>`
      const className = `markdown-alert markdown-alert-${type.toLowerCase()}`
      return `<div class="${className}">${title}\n${this.parser.parse(tokens)}</div>\n`
    },
  },
  {
    name: 'footnote',
    renderer({ identifier, tokens = [] }) {
      // Escaped because it lands inside a quoted attribute.
      const label = escapeHTML(identifier)
      return `<div class="footnote-block" data-identifier="${label}">${this.parser.parse(tokens)}</div>\n`
    },
  },
]
