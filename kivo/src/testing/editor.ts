import type {} from '@vitest/browser-playwright'
import { loadHtmlConverter } from '../clipboard/pastedMarkdown'
import type { KivoOptions } from '../config/options'
import { Kivo } from '../kivo'
import type { BlockState } from '../state/blockState'
import { loadEmojiNames } from '../utils/emoji'

// An engine loads these shortly after its start; tests need them at once.
await Promise.all([loadEmojiNames(), loadHtmlConverter()])

/** What is typed within a second is undone together: keys come as fast as from a hand, however busy the machine is. */
const KEY_INTERVAL = 50
let now = Date.now()
Date.now = () => (now += KEY_INTERVAL)

document.head.appendChild(document.createElement('style')).textContent =
  '.pk-content { display: block; min-height: 1.6em; line-height: 1.6; white-space: pre-wrap; font-family: monospace }'

/** Opens an editor on the test page and focuses it. */
export function openEditor(markdown: string, options: Partial<KivoOptions> = {}): Kivo {
  const element = document.body.appendChild(document.createElement('div'))
  const kivo = new Kivo(element, { markdown, ...options })
  kivo.init()
  return kivo
}

/** The document as a save would write it. */
export function sourceOf(kivo: Kivo): string {
  kivo.flush()
  return kivo.getSourcePieces().join('')
}

/** The records as the block tree has them, which must equal the committed document at all times. */
export const treeState = (kivo: Kivo): BlockState[] =>
  kivo.editor.scrollPage?.map((block) => block.getState()) ?? []

/** The text of the block that holds the selection, with "|" at its ends. */
export function textWithCaret(kivo: Kivo): string {
  const selection = kivo.editor.selection.getTextSelection()
  if (!selection) return ''
  const { text } = selection.anchor.block
  const [start, end] = [selection.anchor.offset, selection.focus.offset].sort((a, b) => a - b)
  const selected = text.slice(start, end)
  return `${text.slice(0, start)}|${selected ? `${selected}|` : ''}${text.slice(end)}`
}
