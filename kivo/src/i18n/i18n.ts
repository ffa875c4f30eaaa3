import { ENGLISH, type InterfaceText, type LocaleDictionary } from '../config/locale'

/** The engine's interface texts, looked up by their English wording. */
export class I18n {
  private readonly dictionaries = new Map<string, LocaleDictionary['resource']>()
  private language = ''

  constructor(dictionary: LocaleDictionary = ENGLISH) {
    this.locale(dictionary)
  }

  get lang(): string {
    return this.language
  }

  locale({ name, resource }: LocaleDictionary): void {
    this.dictionaries.set(name, resource)
    this.language = name
  }

  t(key: InterfaceText): string {
    return this.find(key)
  }

  /** For samples and the like too, which are the same in every language. */
  find(text: string): string {
    return this.dictionaries.get(this.language)?.[text] || this.dictionaries.get('en')?.[text] || text
  }
}
