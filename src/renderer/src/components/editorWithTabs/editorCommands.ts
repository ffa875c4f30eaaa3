import type { Kivo } from 'kivo'
import { emitter } from '../../bus'
import { together } from '../../util'
import type { RenderedEditor } from './renderedEditor'

/** Turns what menus, keys and the command palette want into commands of the engine. */
export function listenForCommands({ engine }: RenderedEditor): () => void {
  return together([
    emitter.on('undo', () => engine.undo()),
    emitter.on('redo', () => engine.redo()),
    emitter.on('selectAll', () => selectAll(engine)),
    emitter.on('copyAsRich', () => engine.copyAsRich()),
    emitter.on('copyAsHtml', () => engine.copyAsHtml()),
    emitter.on('pasteAsPlainText', () => void engine.pasteAsPlainText()),
    emitter.on('format', (type) => engine.format(type)),
    emitter.on('paragraph', (type) => engine.updateParagraph(type)),
    emitter.on('duplicate', () => engine.duplicate()),
    emitter.on('createParagraph', () => engine.insertParagraph('after', '', true)),
    emitter.on('deleteParagraph', () => engine.deleteParagraph()),
    emitter.on('editor-focus', () => engine.focus()),
    emitter.on('editor-blur', () => engine.blur(false, true)),
  ])
}

/** Selects in the field that has the focus, if it is not the document. */
function selectAll(engine: Kivo): void {
  const focused = document.activeElement
  if (engine.hasFocus()) engine.selectAll()
  else if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) focused.select()
}
