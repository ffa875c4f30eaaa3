import type { EditAction } from '#common/channels/commands'
import { emitter } from '../../bus'
import { log } from '../../log'
import { together } from '../../util'
import { focusedTextField } from '../../util/textFields'
import type { RenderedEditor } from './renderedEditor'

/** The search does the others. */
type EngineAction = Exclude<EditAction, 'replace' | `find${string}`>

/** Turns what menus, keys and the command palette want into commands of the engine. */
export function listenForCommands(editor: RenderedEditor): () => void {
  const { engine, command } = editor
  const actions: Readonly<Record<EngineAction, () => unknown>> = {
    undo: () => engine.undo(),
    redo: () => engine.redo(),
    selectAll: () => (engine.hasFocus() ? engine.selectAll() : focusedTextField()?.select()),
    copyAsRich: () => engine.copyAsRich(),
    copyAsHtml: () => engine.copyAsHtml(),
    pasteAsPlainText: () => engine.pasteAsPlainText().catch(log.error),
    duplicate: () => engine.duplicate(),
    createParagraph: () => engine.insertParagraph('after', '', true),
    deleteParagraph: () => engine.deleteParagraph(),
  }
  return together([
    ...(Object.keys(actions) as EngineAction[]).map((action) => command(action, actions[action])),
    command('format', (type) => engine.format(type)),
    command('paragraph', (type) =>
      type === 'table' ? emitter.emit('tableDialog') : engine.updateParagraph(type),
    ),
    command('insert-table', (size) => {
      editor.focus()
      engine.createTable(size)
    }),
    command('insertParagraph', (side) => engine.insertParagraph(side)),
    command('replace-misspelling', ({ word, replacement }) =>
      engine.replaceCurrentWordInlineUnsafe(word, replacement),
    ),
    command('editor-focus', () => editor.focus()),
    command('editor-blur', () => engine.blur(false, true)),
    command('show-command-palette', () => engine.hasFocus() && engine.blur(true, true)),
  ])
}
