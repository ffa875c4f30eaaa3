/*
 * Runs the conversions in a real page: sanitising what is copied, and colouring code, including
 * code whose reading does not end.
 */
import { expect, test } from 'vitest'
import { ENDLESS_CODE } from '../testing/endlessCode'
import { getHighlightHtml, getSanitizeClipboardHtml } from './html'

test('HTML that is copied as text holds no scripts', () => {
  const html = getSanitizeClipboardHtml('*a* <b onclick="b()">c</b> [d](javascript:e) <script>f()</script>')
  expect(html.trim()).toBe('<p><em>a</em> <b>c</b> <a>d</a> &lt;script&gt;f()&lt;/script&gt;</p>')
})

const fenced = (language: string, code: string): string => `\`\`\`${language}\n${code}\n\`\`\`\n\n`

test('an export colours code by every name that the editor knows, wherever it stands', async () => {
  // The second fence is never closed and lies in a quote within a list item, so the search for
  // code has to go down through both.
  const html = await getHighlightHtml(`${fenced('c++', 'int a; /*\n&*/')}- > ~~~ js\n  > let a`)
  expect(html).toContain(
    '<code class="language-c++"><span class="token keyword">int</span> a<span class="token punctuation">;</span> ' +
      '<span class="token comment">/*\n&amp;*/</span>\n</code>',
  )
  expect(html).toContain('<code class="language-js"><span class="token keyword">let</span> a\n</code>')
})

test.each(ENDLESS_CODE)('%s that would take for ever stays plain in an export', async (language, code) => {
  const page = document.createElement('div')
  // Several blocks are read at once, so the second gets its colours while the first uses up the
  // time limit.
  page.innerHTML = await getHighlightHtml(fenced(language, code) + fenced('js', 'let a'))
  const [plain, coloured] = page.querySelectorAll('code')
  expect([plain?.textContent.trim(), plain?.childElementCount]).toEqual([code, 0])
  expect(coloured?.querySelector('.keyword')?.textContent).toBe('let')
})
