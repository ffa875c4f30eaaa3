/*
 * Creates the commands that need the stores or the spell checker and hands them over the bus to
 * the command centre, which replaces an entry with the same id and at once runs a command that was
 * asked for too early.
 */
import { emitter } from '../bus'
import type { SpellChecker } from '../spellchecker'
import { useEditorStore } from '../store/editor'
import { useProjectStore } from '../store/project'
import { FileEncodingCommand, LineEndingCommand, TrailingNewlineCommand } from './documentFormat'
import { QuickOpenCommand, QuickOpenRecentCommand } from './quickOpen'
import { SpellcheckerLanguageCommand } from './spellcheckerLanguage'

/** Adds the commands that know the window's documents and folders to the palette. */
export function REGISTER_EDITOR_COMMANDS(spellChecker: SpellChecker): void {
  const editor = useEditorStore()
  const commands = [
    new FileEncodingCommand(editor),
    new QuickOpenCommand(editor, useProjectStore()),
    new QuickOpenRecentCommand(),
    new LineEndingCommand(editor),
    new TrailingNewlineCommand(editor),
    new SpellcheckerLanguageCommand(spellChecker),
  ]
  for (const command of commands) emitter.emit('cmd::register-command', command)
  // New entries are appended, so one sort after the last of them puts them in their place.
  emitter.emit('cmd::sort-commands')
}
