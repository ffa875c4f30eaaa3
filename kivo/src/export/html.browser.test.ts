import { expect, test } from 'vitest'
import { getSanitizeClipboardHtml } from './html'

test('HTML that is copied as text holds no scripts', () => {
  const html = getSanitizeClipboardHtml('*a* <b onclick="b()">c</b> [d](javascript:e) <script>f()</script>')
  expect(html.trim()).toBe('<p><em>a</em> <b>c</b> <a>d</a> &lt;script&gt;f()&lt;/script&gt;</p>')
})
