/*
 * Parses short texts with one math syntax switched on at a time and compares the formulas,
 * emphasis and front matter found in the tree with the expected list. Emphasis is collected to
 * show where Markdown is read again: `*y*` inside a formula must not appear, `*b*` behind one
 * must.
 */
import { expect, test } from 'vitest'
import { type MathSyntaxes, markdownMath } from './markdownMath'

const NONE = {
  texMathDollars: false,
  texMathGfm: false,
  texMathSingleBackslash: false,
  texMathDoubleBackslash: false,
}

test.each<[keyof MathSyntaxes, string, string[]]>([
  ['texMathDollars', 'a $x*y*z$ b $$\\sum$$', ['InlineMath $x*y*z$', 'DisplayMath $$\\sum$$']],
  ['texMathDollars', '$5 and $6, $ x$, $x$1\n\n\\$a\\$, `$b$`', []],
  ['texMathDollars', '$a\\$b$', ['InlineMath $a\\$b$']],
  ['texMathDollars', 'a\n$$\nx\n- *y*\n$$\n*b*', ['MathBlock $$\nx\n- *y*\n$$', 'Emphasis *b*']],
  ['texMathGfm', '$`a`$ $b$ \\(c\\)', ['InlineMath $`a`$']],
  [
    'texMathSingleBackslash',
    '- \\[x\\] \\(y\\) \\\\(no\\\\) \\(open',
    ['DisplayMath \\[x\\]', 'InlineMath \\(y\\)'],
  ],
  [
    'texMathDoubleBackslash',
    '\\\\(\\pi\\\\) \\\\[y\\\\] \\(no\\)',
    ['InlineMath \\\\(\\pi\\\\)', 'DisplayMath \\\\[y\\\\]'],
  ],
  ['texMathGfm', '---\na: 1\n---\n*b*', ['FrontMatter ---\na: 1\n---', 'Emphasis *b*']],
])('%s: %j', (syntax, text, expected) => {
  const found: string[] = []
  markdownMath({ ...NONE, [syntax]: true })
    .parser.parse(text)
    .iterate({
      enter({ name, from, to }) {
        // Matches `InlineMath` and `DisplayMath` by their ending, so the `MathMark` nodes inside
        // them stay out.
        if (/Math$|^MathBlock|^Emphasis$|^FrontMatter/.test(name))
          found.push(`${name} ${text.slice(from, to)}`)
      },
    })
  expect(found).toEqual(expected)
})
