import { expect } from 'vitest'
import { OWN_FORMAT } from '../clipboard/types'
import type { KivoOptions } from '../config/options'
import { TestPage } from './press'
import { expectReadAsShown, isUndecided } from './readAsShown'

/** What another program puts on the clipboard. */
export interface Offer {
  readonly text?: string
  readonly html?: string
  readonly files?: readonly File[]
  /** Data in a form of its own. */
  readonly other?: readonly [type: string, data: string]
}

/** Whole blocks as this editor copies them. */
export const ownBlocks = (text: string): Offer => ({ text, other: [OWN_FORMAT, 'blocks'] })

function pasteEvent({ text, html, files = [], other }: Offer): ClipboardEvent {
  const clipboardData = new DataTransfer()
  if (text !== undefined) clipboardData.setData('text/plain', text)
  if (html !== undefined) clipboardData.setData('text/html', html)
  if (other) clipboardData.setData(...other)
  for (const file of files) clipboardData.items.add(file)
  return new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
}

/** Lets the focused element receive a paste. */
export function offer(offered: Offer): void {
  document.activeElement?.dispatchEvent(pasteEvent(offered))
}

/** Lets the focused element copy or cut what is selected, and returns the Markdown that it gives. */
export function take(type: 'copy' | 'cut'): string {
  const { text = '', other: [, own] = ['', ''] } = takeAll(type)
  const [, ...source] = own.split('\n')
  return source.length > 0 ? source.join('\n') : text
}

/** The same with all that goes to the clipboard, but for HTML. */
export function takeAll(type: 'copy' | 'cut'): Offer {
  // The clipboard of the system is shared with other tests.
  const clipboardData = new DataTransfer()
  const event = new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true })
  document.activeElement?.dispatchEvent(event)
  return { text: clipboardData.getData('text/plain'), other: [OWN_FORMAT, clipboardData.getData(OWN_FORMAT)] }
}

/**
 * Pastes into a document and returns what became of it, in the notation of `press`. Every run also proves what `press`
 * proves, that reading what is stored gives what the window shows, and that one paste is one step of the history.
 */
export async function paste(
  offered: Offer | string,
  before: string,
  options: Partial<KivoOptions> = {},
): Promise<string> {
  const page = new TestPage(before, options)
  try {
    const start = page.shown
    offer(typeof offered === 'string' ? { text: offered } : offered)
    page.expectTreeShowsDocument()
    if (!isUndecided(page.kivo)) expectReadAsShown(page.kivo)
    const after = page.shown
    if (page.kivo.getHistory().stack.undo.length > 0) {
      page.kivo.undo()
      expect(page.shown).toBe(start)
      page.kivo.redo()
    }
    page.expectAllCanBeUndone()
    return after
  } finally {
    page.close()
  }
}
