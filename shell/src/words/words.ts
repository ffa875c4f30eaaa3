import de from './de.json'
import en from './en.json'
import es from './es.json'
import fr from './fr.json'
import it from './it.json'
import ja from './ja.json'
import ko from './ko.json'
import nl from './nl.json'
import pl from './pl.json'
import pt from './pt.json'
import ru from './ru.json'
import tr from './tr.json'
import zhCN from './zh-CN.json'
import zhTW from './zh-TW.json'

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
