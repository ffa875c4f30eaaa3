const HUNSPELL_DICTIONARY_LANGUAGE_MAP = [{ label: 'English (en-US)', value: 'en-US' }]

/** How a dictionary is listed: by the name that its language has for itself. */
export function getLanguageName(code: string | null | undefined): string | null {
  if (!code || code.length < 2) return null
  const known = HUNSPELL_DICTIONARY_LANGUAGE_MAP.find(({ value }) => value === code)
  return known?.label ?? `${nativeName(code.slice(0, 2)) ?? 'Unknown'} (${code})`
}

function nativeName(language: string): string | undefined {
  if (!/^[a-z]{2}$/.test(language)) return undefined
  const name = new Intl.DisplayNames([language, 'en'], { type: 'language', fallback: 'none' }).of(language)
  return name?.replace(/^./u, (letter) => letter.toLocaleUpperCase(language))
}
