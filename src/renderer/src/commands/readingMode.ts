/** They change the document, the way in which it is edited, or how it is saved. */
const editingCommands: ReadonlySet<string> = new Set([
  'file.save',
  'file.save-as',
  'file.change-encoding',
  'file.line-ending',
  'file.trailing-newline',
  'edit.undo',
  'edit.redo',
  'edit.cut',
  'edit.paste',
  'edit.paste-as-plaintext',
  'edit.duplicate',
  'edit.create-paragraph',
  'edit.delete-paragraph',
  'edit.replace',
  'edit.screenshot',
  'view.source-code-mode',
  'view.focus-mode',
  'view.typewriter-mode',
])

const EDITING_PREFIXES = ['format.', 'paragraph.', 'file.line-ending-', 'file.trailing-newline-']

/** Whether a command, or a choice inside one, may run while the current document is in reading mode. */
export function isReadingCommandAllowed(id: string): boolean {
  return !editingCommands.has(id) && !EDITING_PREFIXES.some((prefix) => id.startsWith(prefix))
}
