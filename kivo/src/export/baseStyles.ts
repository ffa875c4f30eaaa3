import formulaStyle from 'katex/dist/katex.css?raw'
import codeStyle from 'prismjs/themes/prism.css?raw'
import { articleStyle } from './articleStyle'
import { exportStyle } from './exportStyle'
import { embedExportFonts } from './fontEmbedding'

/** The looks of the article, of formulas and of code, for a page that needs nothing beside it. */
export const BASE_STYLES: readonly string[] = [articleStyle, embedExportFonts(formulaStyle), codeStyle]

export const PAGE_STYLE = embedExportFonts(exportStyle)

/** The basic looks from a public server, for a small page. */
export const CDN_STYLESHEET_LINKS = [
  {
    home: 'https://github.com/sindresorhus/github-markdown-css',
    file: 'github-markdown-css@5.9.0/github-markdown-light.css',
    integrity: 'sha384-4+yp2IvYOqcJcR9WCGb7S9CwgoCBD4qxmEMxnXjwpM54P0M/z05F3YkC+NFunWrc',
    referrerPolicy: ' referrerpolicy="no-referrer"',
  },
  {
    home: 'https://katex.org',
    file: 'katex@0.16.47/dist/katex.min.css',
    integrity: 'sha384-nH0MfJ44wi1dd7w6jinlyBgljjS8EJAh2JBoRad8a3VDw2K69vfaaqm4WnR+gXtA',
    referrerPolicy: '',
  },
  {
    home: 'https://prismjs.com',
    file: 'prismjs@1.30.0/themes/prism.min.css',
    integrity: 'sha384-rCCjoCPCsizaAAYVoz1Q0CmCTvnctK0JkfCSjx7IIxexTBg+uCKtFYycedUjMyA2',
    referrerPolicy: ' referrerpolicy="no-referrer"',
  },
].flatMap(({ home, file, integrity, referrerPolicy }) => [
  `<!-- ${home} -->`,
  `<link rel="stylesheet" href="https://cdn.jsdelivr.net/npm/${file}" integrity="${integrity}" crossorigin="anonymous"${referrerPolicy}>`,
])
