import de from './words/de.json'
import en from './words/en.json'
import es from './words/es.json'
import fr from './words/fr.json'
import it from './words/it.json'
import ja from './words/ja.json'
import ko from './words/ko.json'
import nl from './words/nl.json'
import pl from './words/pl.json'
import pt from './words/pt.json'
import ru from './words/ru.json'
import tr from './words/tr.json'
import zhCN from './words/zh-CN.json'
import zhTW from './words/zh-TW.json'

/** The shell's own words, which its dialogs show beside those of the application. */
export type Words = Readonly<Record<keyof typeof en, string>>

const LANGUAGES: Readonly<Record<string, Words>> = {
  de,
  en,
  es,
  fr,
  it,
  ja,
  ko,
  nl,
  pl,
  pt,
  ru,
  tr,
  zh: zhCN,
}

/** The words in the language of a locale, or in English. */
export function wordsFor(locale: string): Words {
  const { language, script } = new Intl.Locale(locale).maximize()
  if (script === 'Hant') return zhTW
  return LANGUAGES[language] ?? en
}
