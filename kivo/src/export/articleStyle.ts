/** The looks of an exported article: dark on white, for screens and paper. */
export const articleStyle = `
.markdown-body {
  margin: 0;
  color: #1f2328;
  background: #fff;
  font-size: 16px;
  line-height: 1.5;
  overflow-wrap: break-word;
}
.markdown-body > :first-child { margin-top: 0; }
.markdown-body > :last-child { margin-bottom: 0; }
.markdown-body :is(p, blockquote, ul, ol, dl, table, pre, details) { margin: 0 0 16px; }
.markdown-body :is(h1, h2, h3, h4, h5, h6) { margin: 24px 0 16px; font-weight: 600; line-height: 1.25; }
.markdown-body :is(h1, h2) { padding-bottom: 0.3em; border-bottom: 1px solid #d1d9e0b3; }
.markdown-body h1 { font-size: 2em; }
.markdown-body h2 { font-size: 1.5em; }
.markdown-body h3 { font-size: 1.25em; }
.markdown-body h4 { font-size: 1em; }
.markdown-body h5 { font-size: 0.875em; }
.markdown-body h6 { font-size: 0.85em; color: #59636e; }
.markdown-body a { color: #0969da; text-decoration: none; }
.markdown-body a:hover { text-decoration: underline; }
.markdown-body a:not([href]) { color: inherit; }
.markdown-body :is(ul, ol) { padding-inline-start: 2em; }
.markdown-body :is(ul, ol) :is(ul, ol) { margin-bottom: 0; }
.markdown-body li + li { margin-top: 0.25em; }
.markdown-body li > p { margin-top: 16px; }
.markdown-body blockquote { padding: 0 1em; color: #59636e; border-inline-start: 0.25em solid #d1d9e0; }
.markdown-body blockquote > :last-child { margin-bottom: 0; }
.markdown-body hr { height: 0.25em; margin: 24px 0; padding: 0; background: #d1d9e0; border: 0; }
.markdown-body table { max-width: 100%; border-spacing: 0; border-collapse: collapse; }
.markdown-body th { font-weight: 600; }
.markdown-body :is(th, td) { padding: 0.375em 0.8125em; border: 1px solid #d1d9e0; }
.markdown-body tr:nth-child(2n) { background: #f6f8fa; }
.markdown-body :is(img, svg):where(:not(.katex *)) { max-width: 100%; box-sizing: content-box; }
.markdown-body :is(code, kbd, samp) { font-size: 85%; }
.markdown-body code { padding: 0.2em 0.4em; background: #818b981f; border-radius: 6px; }
.markdown-body kbd { padding: 4px 5px; border: 1px solid #d1d9e0; border-radius: 6px; background: #f6f8fa; }
.markdown-body pre { padding: 16px; font-size: 85%; overflow: auto; line-height: 1.45; background: #f6f8fa; border-radius: 6px; }
.markdown-body pre > code {
  padding: 0;
  font-size: inherit;
  line-height: inherit;
  white-space: inherit;
  text-shadow: none;
  background: none;
  border-radius: 0;
}
.markdown-body pre .token { background: none; }
.markdown-body mark { color: inherit; background: #fff8c5; }
.markdown-body :is(sub, sup) { font-size: 75%; line-height: 0; }
.markdown-alert { margin-block: 16px; padding: 0.5em 1em; border-inline-start: 0.25em solid var(--alert-color, #d1d9e0); }
.markdown-alert > :last-child { margin-bottom: 0; }
.markdown-alert-title { color: var(--alert-color); font-weight: 500; line-height: 1; }
.markdown-alert-note { --alert-color: #0969da; }
.markdown-alert-tip { --alert-color: #1a7f37; }
.markdown-alert-important { --alert-color: #8250df; }
.markdown-alert-warning { --alert-color: #9a6700; }
.markdown-alert-caution { --alert-color: #cf222e; }
`
