/*
 * Lists the available spellchecker dictionaries as rows and passes the chosen code on over the
 * bus. `run` has to come before the rows are read, for it builds them anew and marks the current
 * language.
 */
import { emitter } from '../bus'
import { notification } from '../notification'
import { getLanguageName, SpellChecker } from '../spellchecker'
import { ListCommand } from './listCommand'

export class SpellcheckerLanguageCommand extends ListCommand {
  readonly #spellChecker: SpellChecker

  constructor(spellChecker: SpellChecker) {
    super('spellchecker.switch-language', 'selectLanguage')
    this.#spellChecker = spellChecker
  }

  async run(): Promise<void> {
    const available = await SpellChecker.getAvailableDictionaries()
    // With no dictionary reported, one row for `en-US` remains.
    const codes = available.length > 0 ? available : ['en-US']
    this.subcommands = codes.map((code) => ({
      id: `${this.id}-id-${code}`,
      description: getLanguageName(code) ?? code,
      value: code,
    }))
    // -1, so no selected row, when the current language is not among the codes.
    this.subcommandSelectedIndex = codes.indexOf(this.#spellChecker.lang)
  }

  executeSubcommand(_id: string, code: string): void {
    if (this.#spellChecker.isEnabled) emitter.emit('switch-spellchecker-language', code)
    else {
      const message = 'Cannot change language because spellchecker is disabled.'
      void notification.notify({ title: 'Spelling', type: 'warning', message })
    }
  }
}
