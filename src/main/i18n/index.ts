import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Catalogue, findMessage, type MessageKey, type MessageParameters } from '#common/i18n'
import { mainEvents } from '../events'
import { staticFolder } from '../places'
import { log } from '../utils/logger'

let localesDirectory = join(staticFolder, 'locales')
let currentLanguage = 'en'
const catalogues = new Map<string, Catalogue>()

export function setLocalesDirectory(directory: string): void {
  localesDirectory = directory
  catalogues.clear()
}

/** The catalogue of a language, the English one when it cannot be read, or null when not even that can. */
export function loadTranslations(language: string): Catalogue | null {
  const cached = catalogues.get(language)
  if (cached) return cached
  try {
    const catalogue = readCatalogue(language)
    catalogues.set(language, catalogue)
    return catalogue
  } catch (error) {
    log.error('Error loading translation:', error)
    const english = language === 'en' ? null : loadTranslations('en')
    // Called for every text: the failure is logged once.
    if (english) catalogues.set(language, english)
    return english
  }
}

function readCatalogue(language: string): Catalogue {
  // Pages name the language: the tag must lead to nothing but a file of this folder.
  const isTag = /^[A-Za-z0-9-]+$/.test(language)
  const path = [`${language}.min.json`, `${language}.json`]
    .map((name) => join(localesDirectory, name))
    .find((candidate) => isTag && existsSync(candidate))
  if (!path) throw new Error(`Translation file not found for language: ${language}`)
  return JSON.parse(readFileSync(path, 'utf8'))
}

export function getTranslation(key: string, language = 'en', parameters: MessageParameters = {}): string {
  return findMessage(loadTranslations(language), key, parameters)
}

/** The text of a message in the current language; a text that is kept has to be looked up again when it changes. */
export function t(key: MessageKey, parameters: MessageParameters = {}): string {
  return getTranslation(key, currentLanguage, parameters)
}

export function getCurrentLanguage(): string {
  return currentLanguage
}

export function setLanguage(language: string): void {
  currentLanguage = language
  mainEvents.emit('language-changed', language)
}
