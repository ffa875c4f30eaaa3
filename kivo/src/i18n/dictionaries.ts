import { ENGLISH, type LocaleDictionary } from '../config/locale'

const FILES = import.meta.glob<LocaleDictionary['resource']>('../locales/*.json', {
  eager: true,
  import: 'default',
})

/** Every dictionary by its language tag, which is the name of its file. They are small: a switch waits for nothing. */
export const KIVO_LOCALES: ReadonlyMap<string, LocaleDictionary> = new Map(
  Object.entries(FILES).map(([path, resource]) => {
    const name = path.slice(path.lastIndexOf('/') + 1, -'.json'.length)
    return [name, { name, resource }]
  }),
)

/** The dictionary of exactly this tag; English for any other. */
export function getKivoLocale(language = ''): LocaleDictionary {
  return KIVO_LOCALES.get(language) ?? ENGLISH
}
