import { shallowReactive, shallowRef } from 'vue'
import { type Catalogue, findMessage, type MessageKey, type MessageParameters } from '#common/i18n'
import english from '../../../../static/locales/en.json'
import { emitter } from '../bus'
import { listen, send } from '../messages'

/** English is there from the start and stands in for what another language lacks. */
const catalogues = shallowReactive(new Map<string, Catalogue>([['en', english]]))
const loading = new Map<string, Promise<Catalogue | null>>()
const current = shallowRef('en')
let wanted = 'en'

export const i18n = {
  /** The language that is shown. Whatever reads it, or a text, while it draws is drawn again when it changes. */
  get locale(): string {
    return current.value
  },
}

/** The text of a dotted key in the current language; the key itself when there is none. */
export function t(key: MessageKey, parameters: MessageParameters = {}): string {
  const text = findMessage(catalogues.get(current.value) ?? null, key, parameters)
  return text === key ? findMessage(english, key, parameters) : text
}

export const isMessageKey = (key: string): key is MessageKey => findMessage(english, key, {}) !== key

/** Shows another language as soon as its texts are there. Of several calls the last one decides. */
export async function setLanguage(language: string | null | undefined): Promise<void> {
  if (!language) return
  wanted = language
  const catalogue = catalogues.get(language) ?? (await load(language))
  if (!catalogue) return
  catalogues.set(language, catalogue)
  if (wanted !== language) return
  current.value = language
  document.documentElement.lang = language
}

function load(language: string): Promise<Catalogue | null> {
  const known = loading.get(language)
  if (known) return known
  const request = i18nUtils.loadTranslations(language).finally(() => loading.delete(language))
  loading.set(language, request)
  return request
}

/** Follows the main process's language. */
export function listenForLanguage(): void {
  const follow = async (language: string) => {
    await setLanguage(language)
    if (!language || language === wanted) emitter.emit('language-changed', language)
  }
  listen('language-changed', follow)
  listen('lv::current-language', follow)
  send('lv::get-current-language')
}
