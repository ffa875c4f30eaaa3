/*
 * Ties each command name to a call on the engine or on the editor around it, for one rendered
 * view. A handler runs in the view whose `command` took the subscription, and `together` makes one
 * function of all that end them. Most handlers pass straight through; those for selecting, tables
 * and focus first settle where the focus is or which dialog has to come before.
 */
import { emitter } from '../../bus'
import { log } from '../../log'
import { together } from '../../util'
import { focusedTextField } from '../../util/textFields'
import type { RenderedEditor } from './renderedEditor'

/** Turns what menus, keys and the command palette want into commands of the engine. */
export function listenForCommands(editor: RenderedEditor): () => void {
  const { engine, command } = editor
  return together([
    command('undo', () => engine.undo()),
    command('redo', () => engine.redo()),
    command('selectAll', () => {
      // This has to come before the question below, whose answer depends on where the focus is.
      editor.takeFocusFromTree()
      // Without the focus in the document, the text field that has it is selected instead, and
      // with neither nothing happens.
      if (engine.hasFocus()) engine.selectAll()
      else focusedTextField()?.select()
    }),
    command('copyAsRich', () => engine.copyAsRich()),
    command('copyAsHtml', () => engine.copyAsHtml()),
    command('pasteAsPlainText', () => engine.pasteAsPlainText().catch(log.error)),
    command('format', (type) => engine.format(type)),
    command('paragraph', (type) =>
      type === 'table' ? emitter.emit('tableDialog') : engine.updateParagraph(type),
    ),
    command('insert-table', (size) => {
      // The paragraph type 'table' only emits 'tableDialog'. The table is made here, once a size
      // is given, after the focus is back in the editor.
      editor.focus()
      engine.createTable(size)
    }),
    command('duplicate', () => engine.duplicate()),
    command('createParagraph', () => engine.insertParagraph('after', '', true)),
    command('deleteParagraph', () => engine.deleteParagraph()),
    command('insertParagraph', (side) => engine.insertParagraph(side)),
    command('replace-misspelling', ({ word, replacement }) =>
      engine.replaceCurrentWordInlineUnsafe(word, replacement),
    ),
    command('editor-focus', () => editor.focus()),
    command('editor-blur', () => engine.blur(false, true)),
    command('show-command-palette', () => engine.hasFocus() && engine.blur(true, true)),
  ])
}
