/**
 * Builds the style sheet of an exported page as plain strings: the page frame, contents,
 * footnotes, tables, check boxes, list numbers, diagrams and formulas. The rules lean on names set
 * elsewhere, such as `keeps-spaces` and `fancy-list-…` from `blocksToHtml`, and `table-frame` and
 * `--letter-size` from `fitToWidth`. `PAGE_STYLE` is this sheet after `embedExportFonts` has
 * exchanged the `local()` sources of its two font faces. The override for soft line feeds has the
 * same specificity as the rule it changes, so it must come later in the page to win.
 */
const LIST_KINDS = ['decimal', 'lower-alpha', 'upper-alpha', 'lower-roman', 'upper-roman']

/**
 * Makes two counter styles and three rules for each kind. For `lower-alpha`, the third item reads
 * `c. ` with the plain class, `c) ` with `-paren` and `(c) ` with `-parens`. Each entry of
 * `LIST_KINDS` serves both as part of a class name and as the counter style that is extended, so
 * it has to be a name that CSS predefines. The class in these selectors outweighs the rules that
 * set nested lists to `decimal`, wherever they stand. Every piece begins with a line feed, which
 * is why they are joined with nothing between them.
 */
const fancyListStyle = LIST_KINDS.map(
  (kind) => `
@counter-style fancy-list-${kind}-paren { system: extends ${kind}; suffix: ") "; }
@counter-style fancy-list-${kind}-parens { system: extends ${kind}; prefix: "("; suffix: ") "; }
.markdown-body ol.fancy-list-${kind} { list-style-type: ${kind}; }
.markdown-body ol.fancy-list-${kind}-paren { list-style-type: fancy-list-${kind}-paren; }
.markdown-body ol.fancy-list-${kind}-parens { list-style-type: fancy-list-${kind}-parens; }`,
).join('')

/**
 * Stands twice in the rule for code. A browser that does not know `var()` drops the second
 * declaration and keeps the first; others take `--pk-code-font-family` if it is set, and this list
 * if not. The commas do no harm there, as `var()` takes everything behind its first comma as the
 * fallback. `monospace` must stay without quotes, or it would be the name of a font and no longer
 * the generic family that ends the list.
 */
const CODE_FONTS = '"DejaVu Sans Mono", "Source Code Pro", "Droid Sans Mono", "Consolas", monospace'

/** What an exported page looks like beyond the looks of its article. The two fonts take in their data later. */
export const exportStyle = `
@font-face {
  font-family: "Noto Music";
  font-weight: 400;
  font-style: normal;
  src: local("Noto Music");
  unicode-range: U+2669-266F, U+1D000-1D24F;
}
@font-face {
  font-family: "Noto Sans Math";
  font-weight: 400;
  font-style: normal;
  src: local("Noto Sans Math");
  unicode-range: U+23B4-23E1;
}
.markdown-body {
  box-sizing: border-box;
  min-width: 200px;
  max-width: 980px;
  margin: 0 auto;
  padding: 45px;
  font-family: "Noto Music", "Noto Sans Math", -apple-system, "Segoe UI", Helvetica, Arial, sans-serif,
    "Apple Color Emoji", "Segoe UI Emoji";
}
.markdown-body pre,
.markdown-body code,
.markdown-body pre > code {
  font-family: ${CODE_FONTS};
  font-family: var(--pk-code-font-family, ${CODE_FONTS});
}
.idiff { color: #1f1f1f; text-decoration: none; border-radius: 2px; }
.idiff.addition { background: #c7f0d2; }
.idiff.deletion { background: #fac5cd; }
@media screen and (max-width: 767px) {
  .markdown-body { padding: 15px; }
}
@media print {
  .markdown-alert-title { break-after: avoid; }
}
.toc-container { width: 100%; overflow: clip; }
.toc-container .toc-title { margin-bottom: 0; font-size: 1.2em; font-weight: 700; }
.toc-container :is(ul, li) { list-style: none !important; }
.toc-container > ul { padding-inline-start: 0; }
.toc-container li { margin-top: 0.25em; }
.toc-container li > span { display: flex; }
.toc-container :is(a, a:hover) { color: inherit; text-decoration: none; overflow-wrap: anywhere; }
.toc-container span.dots { flex: 1; height: 0.65em; margin: 0 10px; border-bottom: 2px dotted black; }
sup.footnote-ref a { text-decoration: none; }
.footnotes { font-size: 0.85em; opacity: 0.8; }
.footnote-backref { font-family: serif; font-family: initial; text-decoration: none; }
.markdown-body pre { white-space: pre-wrap; }
.markdown-body .keeps-spaces { white-space: pre-wrap; }
/* Small letters are rounded to whole pixels otherwise, and a word gets wider than it was measured. */
.markdown-body table { display: table; text-rendering: geometricPrecision; }
.markdown-body :is(th, td) { overflow-wrap: anywhere; }
.table-frame { container-type: inline-size; margin-bottom: 16px; }
.markdown-body .table-frame > table { margin-bottom: 0; }
.table-frame > table > :not(caption) { font-size: var(--letter-size); }
.table-frame > table > * > tr > * { box-sizing: border-box; }
img[width][height]:not([width$="%"], [height$="%"]) {
  height: auto;
  aspect-ratio: attr(width type(<number>)) / attr(height type(<number>));
}
/* One that is too wide for the page gets narrower, and not lower. */
.markdown-body img[height]:not([width]) { object-fit: contain; }
img[data-align="center"] { display: block; margin-inline: auto; }
img[data-align="right"] { display: block; margin-left: auto; }
.markdown-body li:has(> input[type="checkbox"], > p > input[type="checkbox"]) { list-style: none; }
.markdown-body li input[type="checkbox"] {
  position: relative;
  box-sizing: border-box;
  width: 16px;
  height: 16px;
  margin: 0;
  margin-inline-start: -1.3em;
  vertical-align: -2px;
  background: #fff;
  border: 2px solid #1c1c1c;
  border-radius: 2px;
  opacity: 1;
  appearance: none;
  print-color-adjust: exact;
}
.markdown-body li input[type="checkbox"]:checked { background: #1c1c1c; }
.markdown-body li input[type="checkbox"]:checked::after {
  position: absolute;
  top: 1px;
  left: 2px;
  box-sizing: content-box;
  width: 7px;
  height: 4px;
  border: solid white;
  border-width: 0 0 2px 2px;
  transform: rotate(-45deg);
  content: "";
}
.markdown-body :is(ol, ul) ol,
.markdown-body :is(ol, ul) :is(ol, ul) ol { list-style-type: decimal; }${fancyListStyle}
.markdown-body div:is(.plantuml, .mermaid, .vega-lite, .flowchart, .sequence) {
  display: block;
  padding: 20px 0;
  text-align: center;
  contain: paint;
}
/* These read from left to right, also in a text that does not. */
.markdown-body :is(pre, code, kbd, samp, .katex, .plantuml, .mermaid, .vega-lite, .flowchart, .sequence) {
  direction: ltr;
  unicode-bidi: isolate;
}
.markdown-body svg :is(text, foreignObject div) { unicode-bidi: plaintext; }
.katex > .katex-html { white-space: nowrap; }
.katex > .katex-html > wbr { white-space: normal; }
/* A number takes room behind its formula. Placed absolutely, it could cover the end of it, or come to the next page. */
.markdown-body .katex > .katex-html:has(> .tag) { display: table; width: 100%; }
.markdown-body .katex > .katex-html:has(> .tag)::before { display: table-cell; width: 3em; content: ""; }
.markdown-body .katex > .katex-html > .tag {
  position: static;
  display: table-cell;
  box-sizing: border-box;
  width: 3em;
  padding: 0.2em 0 0.2em 0.5em;
  text-align: right;
  vertical-align: bottom;
}
.katex > .katex-html > .base { clip-path: inset(-0.8em -100vw); }
/* What keeps the lines of a long formula apart does not count above the first one and below the last. */
.katex-display > .katex > .katex-html { margin-block: -0.2em; clip-path: inset(-0.6em -100vw); }
.katex-display > .katex > .katex-html > .base { margin-block: 0.2em; }
.markdown-alert-title > svg { margin-inline-end: 8px; vertical-align: text-bottom; }
`

/** For readers to whom a line feed in a paragraph is a blank. */
export const SOFT_NEWLINE_AS_SPACE_OVERRIDE = `
.markdown-body .keeps-spaces { white-space: normal; }
`
