/** Code that the grammar of its language would read for ages, by the language. */
export const ENDLESS_CODE = [
  ['cs', `enum a:b${',int'.repeat(40)}%`],
  ['xquery', `<a b="${'}{\\'.repeat(40)}`],
  ['icu-message-format', `a{${"'=".repeat(45)}`],
] as const
