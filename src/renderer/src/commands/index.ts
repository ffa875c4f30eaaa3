import { COMMAND_KEY_MAP, COMMAND_TABLE, type Command, type PaletteId } from '#common/commands'
import { EXPORT_FORMATS } from '#common/exports'
import { themeName } from '#common/theme'
import { emitter } from '../bus'
import { t } from '../i18n'
import { send } from '../messages'
import { delay, isMac } from '../util'
import { commandDescription } from './descriptions'
import type { PaletteCommand } from './paletteCommand'

type Action = () => unknown

const { emit } = emitter

/** What is typed while the action waits comes after it. */
const after = (time: number, action: Action) => () => desktopBridge.holdKeys(delay(time).then(action))

/** An editing action needs the caret back in the document first. */
function focusEditorAndExecute(action: Action): void {
  setTimeout(() => emit('editor-focus'), 10)
  after(150, action)()
}

function actionOf({ push, send: message, palette }: Command): Action {
  const act = () =>
    push ? Reflect.apply(emit, undefined, push) : message && Reflect.apply(send, undefined, message)
  if (palette === 'in document') return () => focusEditorAndExecute(act)
  return typeof palette === 'number' ? after(palette, act) : act
}

interface KnownCommand extends PaletteCommand {
  readonly id: PaletteId
}

/** A command that lists values, and hands the chosen one to `choose`. */
function valueCommand<Value>(
  id: PaletteId,
  subcommands: readonly (PaletteCommand & { readonly value: Value })[],
  choose: (value: Value) => void,
): KnownCommand {
  return { id, subcommands, executeSubcommand: (_id, value: Value) => choose(value) }
}

const OFFERED_THEMES = ['light', 'dark', 'graphite', 'material-dark', 'one-dark', 'ulysses']

/** Commands of which only the page knows what they do. */
const pageCommands: readonly KnownCommand[] = [
  { id: 'file.reveal-in-sidebar', execute: () => emit('SIDEBAR::reveal-file') },
  { id: 'view.outline-collapse-all', execute: () => emit('outline:set-all-expanded', false) },
  { id: 'view.outline-expand-all', execute: () => emit('outline:set-all-expanded', true) },
  {
    id: 'file.export-file',
    subcommands: EXPORT_FORMATS.map(({ id, name }) => ({
      id: `file.export-file-${name.toLowerCase()}`,
      description: `Export as ${name}`,
      execute: after(50, () => emit('lv::show-export-dialog', id)),
    })),
  },
  valueCommand(
    'file.zoom',
    Array.from({ length: 12 }, (_, step) => {
      const value = 0.625 + 0.125 * step
      return { id: `file.zoom-${step}`, description: `${value * 100}%`, value }
    }),
    (factor) => emit('lv::window-zoom', factor),
  ),
  valueCommand(
    'window.change-theme',
    OFFERED_THEMES.map((value) => ({
      id: `window.change-theme-${value}`,
      value,
      get description() {
        // The menu calls it "Zorazev Dark".
        return value === 'dark' ? t('menu.theme.dark') : themeName(value)
      },
    })),
    (theme) => send('lv::set-user-preference', { theme, followSystemTheme: false }),
  ),
  valueCommand(
    'view.text-direction',
    [
      { id: 'view.text-direction-ltr', description: 'Left to Right', value: 'ltr' },
      { id: 'view.text-direction-rtl', description: 'Right to Left', value: 'rtl' },
    ] as const,
    (textDirection) => send('lv::set-user-preference', { textDirection }),
  ),
]

/** What every editor window offers. Commands that know the document are registered with the command centre. */
const commands: readonly PaletteCommand[] = [
  ...Object.entries(COMMAND_TABLE)
    .filter(([, { palette }]) => palette)
    .map(([id, command]) => ({ id, execute: actionOf(command) })),
  ...pageCommands,
]

/** Describes a command in the current language. One whose id has no message key keeps what it has. */
export function describe(command: PaletteCommand): PaletteCommand {
  if (COMMAND_KEY_MAP.has(command.id)) command.description = commandDescription(command.id)
  return command
}

/** The commands that this build and this system have. */
export function getCommandsWithDescriptions(): PaletteCommand[] {
  const lacking = [!desktopBridge.isUpdatable && 'file.check-update', !isMac && 'edit.screenshot']
  return commands.filter(({ id }) => !lacking.includes(id)).map(describe)
}
