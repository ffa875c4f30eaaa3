import { randomBytes } from 'node:crypto'

/**
 * What stands behind the sanitiser: markup that gets past it runs no script, reads no file and submits nothing. Pages lie
 * in files, where 'self' would admit every script on the disk, also one beside a document: a nonce marks our own.
 *
 * @returns {import('vite').Plugin}
 */
export function contentSecurityPolicy() {
  const nonce = randomBytes(16).toString('base64')
  const content = [
    "default-src 'none'",
    `script-src 'nonce-${nonce}' 'strict-dynamic'`,
    "style-src 'unsafe-inline' file:",
    'img-src * file: data: blob:',
    'media-src * file: data: blob:',
    'font-src file: data:',
    'connect-src https: http: data: blob:',
    'worker-src blob:',
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ')
  return {
    name: 'content-security-policy',
    config: () => ({ html: { cspNonce: nonce } }),
    transformIndexHtml: () => [
      { tag: 'meta', attrs: { 'http-equiv': 'Content-Security-Policy', content }, injectTo: 'head-prepend' },
    ],
  }
}
