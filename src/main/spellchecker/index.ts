import type { Messages, Spelling } from 'shell'
import { log } from '../utils/logger'

/** On macOS the system finds out the language by itself. */
async function getAvailableDictionaries(
  spelling: Pick<Spelling, 'languages'>,
  platform = process.platform,
): Promise<readonly string[]> {
  if (platform === 'darwin') return []
  const languages = await spelling.languages()
  return languages.length > 0 ? languages : ['en-US']
}

/** The spell checker is one for all windows, whichever page asks. While it `isBarred`, none can switch it on. */
export function registerSpellcheckerHandlers(messages: Messages, spelling: Spelling, isBarred = false): void {
  messages.handle('lv::spellchecker-remove-word', (_, word: string) => spelling.removeWord(word))
  messages.handle('lv::spellchecker-switch-language', (_, language: string) => spelling.setLanguage(language))
  messages.handle('lv::spellchecker-get-available-dictionaries', () => getAvailableDictionaries(spelling))
  messages.handle('lv::spellchecker-get-custom-dictionary-words', () => spelling.words())
  messages.handle('lv::spellchecker-set-enabled', ({ window }, enabled: boolean) => {
    if (enabled && isBarred) return false
    spelling.enabled = enabled
    if (spelling.enabled === enabled) return true
    log.warn(`Failed to (de-)activate spell checking on editor (id=${window.id}).`)
    return false
  })
}
