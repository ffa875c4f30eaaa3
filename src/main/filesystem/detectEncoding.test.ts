/*
 * Encodes short texts, has the encoding detected from the bytes and the user's languages, and
 * decodes them with the result. The text must come back; the name of the encoding is not compared.
 */
import { expect, test } from 'vitest'
import { decode, encode } from './codec'
import { detectEncoding } from './detectEncoding'

test.each([
  ['Straße 5', 'cp1252', 'en'],
  ['El niño compró más pan', 'cp1252', 'en'],
  ['¿Qué tal? Años después', 'cp1252', 'de'],
  ['Crème brûlée: 3 œufs', 'cp1252', 'ja'],
  ['São Paulo, 3 maçãs – não é longe', 'cp1252', 'en'],
  ['Smørrebrød på mandag', 'cp1252', 'ru'],
  ['Zażółć gęślą', 'iso88592', 'pl'],
  ['Příště', 'windows1250', 'cs'],
  ['купить хлеб', 'koi8r', 'ru'],
  ['Купить хлеб и молоко', 'cp1251', 'en'],
  ['Αγορά ψωμιού', 'cp1253', 'el'],
  ['Ağaç dikmek için', 'cp1254', 'tr'],
  ['牛乳 2本', 'shiftjis', 'ja'],
  ['우유와 빵을 사기', 'euckr', 'en'],
])('the short note "%s" in %s, for a user whose language is %s', (text, encoding, language) => {
  const bytes = encode(text, encoding)
  expect(decode(bytes, detectEncoding(bytes, [language]))).toBe(text)
})

test.each(['utf8', 'utf16le', 'utf16be', 'utf32le'])('a text in %s with a tail of zeros', (encoding) => {
  const text = 'Brot, Äpfel\nund 3 Eier\n'
  // In `utf16le` the 23 characters take 46 bytes, the last one zero. The detector finds the end at
  // 45 and rounds it up to 48, which keeps the final line end whole.
  const bytes = Buffer.concat([encode(text, encoding), Buffer.alloc(4000)])
  expect(decode(bytes, detectEncoding(bytes, ['de'])).replace(/\0+$/, '')).toBe(text)
})
