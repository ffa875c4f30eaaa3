import type { OverlayHost, PageSpelling } from '../overlay/overlay'
import { SpellingService } from './spellingService'

/** One state for all windows. */
export interface Spelling {
  enabled: boolean
  readonly language: string
  /** Rejects for a language that has no dictionary. */
  setLanguage(code: string): Promise<void>
  languages(): Promise<readonly string[]>
  words(): Promise<readonly string[]>
  /** True when the word was not there yet. */
  addWord(word: string): Promise<boolean>
  /** True when the word was there. */
  removeWord(word: string): Promise<boolean>
}

/** The spelling of the desktop, with what the core needs of it for context menus. */
export function createSpelling(host: OverlayHost): PageSpelling {
  return new SpellingService(host)
}
