import type { KivoOptions } from '../config/options'
import type { Kivo } from '../kivo'
import { TestPage } from './press'

/** What a command makes of a document with a caret, as `press` shows it. Undoing it has to give the document back. */
export function runCommand(
  before: string,
  command: (kivo: Kivo) => void,
  options: Partial<KivoOptions> = {},
): string {
  const page = new TestPage(before, { preferLooseListItem: false, ...options })
  try {
    command(page.kivo)
    page.expectTreeShowsDocument()
    const { shown } = page
    page.expectAllCanBeUndone()
    return shown
  } finally {
    page.close()
  }
}
