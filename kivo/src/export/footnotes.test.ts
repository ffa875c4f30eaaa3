/*
 * Checks the exact HTML of footnotes after both steps of an export: Markdown goes through the
 * converter, and its output through the numbering. The builders below spell out the parts that
 * recur, so a case states little more than its numbers, anchors and text. The comparison is
 * literal, line ends included.
 */
import { expect, test } from 'vitest'
import { transformFootnotes } from './footnotes'
import { getHighlightHtml } from './html'

const exported = async (markdown: string): Promise<string> =>
  transformFootnotes(await getHighlightHtml(markdown, { footnote: true, githubAlerts: true }))

/**
 * The blank line takes the place of whatever white space ended the text, which is trimmed before
 * the section is added.
 */
const section = (...items: string[]): string =>
  `\n\n<section class="footnotes">\n<ol>\n${items.join('\n')}\n</ol>\n</section>\n`

const reference = (number: number, anchor: string): string =>
  `<sup class="footnote-ref"><a href="#fn-${number}" id="${anchor}">${number}</a></sup>`

const back = (anchor: string, mark: string): string =>
  ` <a href="#${anchor}" class="footnote-backref">${mark}</a>`

// In the first case `b` is referred to first and so gets number 1, though `a` is defined earlier;
// its second reference gets the anchor `fnref-1-2` and the link `↩2`.
test.each([
  [
    'numbers follow the text, with a way back to each reference',
    'x[^b] y[^a] z[^b]\n\n[^a]: A\n\n[^b]: B\n\n    C\n\n[^b]: again',
    `<p>x${reference(1, 'fnref-1')} y${reference(2, 'fnref-2')} z${reference(1, 'fnref-1-2')}</p>${section(
      `<li id="fn-1"><p>B</p>\n<p>C${back('fnref-1', '↩')}${back('fnref-1-2', '↩2')}</p>\n</li>`,
      `<li id="fn-2"><p>A${back('fnref-2', '↩')}</p>\n</li>`,
    )}`,
  ],
  [
    'references without a definition, or inside of one, stay as they are written',
    'x[^a] y[^&]\n\n[^a]: A[^a]',
    `<p>x${reference(1, 'fnref-1')} y[^&amp;]</p>${section(
      `<li id="fn-1"><p>A[^a]${back('fnref-1', '↩')}</p>\n</li>`,
    )}`,
  ],
  ['nothing refers to a definition', 'x\n\n[^a]: A\n\ny', '<p>x</p>\n<p>y</p>\n'],
  [
    'a definition holds divisions of its own',
    'x[^a]\n\n[^a]: <div title="</div>">A</div>\n\n    - B\n\ny',
    `<p>x${reference(1, 'fnref-1')}</p>\n<p>y</p>${section(
      `<li id="fn-1"><div title="</div>">A</div><ul>\n<li>B</li>\n</ul>\n${back('fnref-1', '↩')}</li>`,
    )}`,
  ],
  [
    'a division that is never closed does not take the rest of the document along',
    'x[^a]\n\n[^a]: <div>A\n\ny',
    `<p>x${reference(1, 'fnref-1')}</p>\n<p>y</p>${section(`<li id="fn-1"><div>A</div>${back('fnref-1', '↩')}</li>`)}`,
  ],
])('%s', async (_, markdown, html) => {
  expect(await exported(markdown)).toBe(html)
})
