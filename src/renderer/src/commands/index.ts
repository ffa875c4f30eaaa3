import type { FormatType, ParagraphAction } from 'kivo'
import { emitter } from '../bus'
import { t } from '../i18n'
import { send } from '../messages'
import { delay, isMac } from '../util'
import { COMMAND_KEY_MAP, commandDescription } from './descriptions'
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

const inEditor = (action: Action) => () => focusEditorAndExecute(action)
const paragraph = (action: ParagraphAction) => inEditor(() => emit('paragraph', action))
const format = (type: FormatType) => inEditor(() => emit('format', type))

const ACTIONS: Readonly<Record<string, Action>> = {
  'view.read-only-mode': () => emit('toggle-read-only'),

  'file.new-tab': () => emit('lv::new-untitled-tab', true, ''),
  'file.new-window': () => send('lv::cmd-new-editor-window'),
  'file.open-file': () => send('lv::cmd-open-file'),
  'file.open-folder': () => send('lv::cmd-open-folder'),
  'file.add-folder': () => send('lv::cmd-add-folder'),
  'file.save': () => emit('lv::editor-ask-file-save'),
  'file.save-as': () => emit('lv::editor-ask-file-save-as'),
  'file.print': after(50, () => emit('showExportDialog', 'print')),
  'file.close-tab': () => emit('lv::editor-close-tab'),
  'file.close-window': () => send('lv::cmd-close-window'),
  'file.toggle-auto-save': () => send('lv::cmd-toggle-autosave'),
  'file.move-file': () => emit('lv::editor-move-file'),
  'file.rename-file': after(50, () => emit('lv::editor-rename-file')),
  'file.import-file': () => send('lv::cmd-import-file'),
  'file.reveal-in-sidebar': () => emit('SIDEBAR::reveal-file'),
  'file.preferences': () => send('lv::open-setting-window'),
  'file.quit': () => send('lv::app-try-quit'),

  'edit.undo': inEditor(() => emit('undo')),
  'edit.redo': inEditor(() => emit('redo')),
  'edit.duplicate': inEditor(() => emit('duplicate')),
  'edit.create-paragraph': inEditor(() => emit('createParagraph')),
  'edit.delete-paragraph': inEditor(() => emit('deleteParagraph')),
  'edit.find': after(150, () => emit('find')),
  'edit.replace': after(150, () => emit('replace')),
  'edit.find-in-folder': after(150, () => emit('lv::editor-edit-action', 'findInFolder')),

  'paragraph.heading-1': paragraph('heading 1'),
  'paragraph.heading-2': paragraph('heading 2'),
  'paragraph.heading-3': paragraph('heading 3'),
  'paragraph.heading-4': paragraph('heading 4'),
  'paragraph.heading-5': paragraph('heading 5'),
  'paragraph.heading-6': paragraph('heading 6'),
  'paragraph.upgrade-heading': paragraph('upgrade heading'),
  'paragraph.degrade-heading': paragraph('degrade heading'),
  'paragraph.table': paragraph('table'),
  'paragraph.code-fence': paragraph('pre'),
  'paragraph.quote-block': paragraph('blockquote'),
  'paragraph.math-formula': paragraph('mathblock'),
  'paragraph.html-block': paragraph('html'),
  'paragraph.order-list': paragraph('ol-bullet'),
  'paragraph.bullet-list': paragraph('ul-bullet'),
  'paragraph.task-list': paragraph('ul-task'),
  'paragraph.loose-list-item': paragraph('loose-list-item'),
  'paragraph.paragraph': paragraph('paragraph'),
  'paragraph.reset-paragraph': paragraph('reset-to-paragraph'),
  'paragraph.horizontal-line': paragraph('hr'),
  'paragraph.front-matter': paragraph('front-matter'),

  'format.strong': format('strong'),
  'format.emphasis': format('em'),
  'format.underline': format('u'),
  'format.highlight': format('mark'),
  'format.superscript': format('sup'),
  'format.subscript': format('sub'),
  'format.inline-code': format('inline_code'),
  'format.inline-math': format('inline_math'),
  'format.strike': format('del'),
  'format.hyperlink': format('link'),
  'format.image': format('image'),
  'format.clear-format': format('clear'),

  'window.minimize': () => desktopBridge.windowControl.minimize(),
  'window.toggle-always-on-top': () => send('lv::window-toggle-always-on-top'),
  'window.toggle-full-screen': () => desktopBridge.windowControl.toggleFullScreen(),

  'view.source-code-mode': () => emit('view:toggle-view-entry', 'sourceCode'),
  'view.typewriter-mode': inEditor(() => emit('view:toggle-view-entry', 'typewriter')),
  'view.focus-mode': inEditor(() => emit('view:toggle-view-entry', 'focus')),
  'view.toggle-sidebar': () => emit('view:toggle-layout-entry', 'showSideBar'),
  'view.toggle-tabbar': () => emit('view:toggle-layout-entry', 'showTabBar'),
  'view.outline-collapse-all': () => emit('outline:set-all-expanded', false),
  'view.outline-expand-all': () => emit('outline:set-all-expanded', true),

  'docs.user-guide': () => send('lv::open-guide', 'user-guide'),
  'docs.markdown-syntax': () => send('lv::open-guide', 'markdown-syntax'),

  'tabs.cycleForward': () => emit('lv::tabs-cycle-right'),
  'tabs.cycleBackward': () => emit('lv::tabs-cycle-left'),

  'file.check-update': () => send('lv::check-for-update'),
  'edit.screenshot': () => send('lv::make-screenshot'),
}

/** A command that lists values, and hands the chosen one to `choose`. */
function valueCommand<Value>(
  id: string,
  subcommands: readonly (PaletteCommand & { readonly value: Value })[],
  choose: (value: Value) => void,
): PaletteCommand {
  return { id, subcommands, executeSubcommand: (_id, value: Value) => choose(value) }
}

const THEME_NAME_KEYS = {
  light: 'menu.theme.zorazevLight',
  dark: 'menu.theme.dark',
  graphite: 'menu.theme.graphiteLight',
  'material-dark': 'menu.theme.materialDark',
  'one-dark': 'menu.theme.oneDark',
  ulysses: 'menu.theme.ulyssesLight',
}

/** What every editor window offers. Commands that know the document are registered with the command centre. */
const commands: readonly PaletteCommand[] = [
  ...Object.entries(ACTIONS).map(([id, execute]) => ({ id, execute })),
  {
    id: 'file.export-file',
    subcommands: [
      {
        id: 'file.export-file-html',
        description: 'Export as HTML',
        execute: after(50, () => emit('showExportDialog', 'styledHtml')),
      },
      {
        id: 'file.export-file-pdf',
        description: 'Export as PDF',
        execute: after(50, () => emit('showExportDialog', 'pdf')),
      },
    ],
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
    Object.entries(THEME_NAME_KEYS).map(([value, key]) => ({
      id: `window.change-theme-${value}`,
      value,
      get description() {
        return t(key)
      },
    })),
    (theme) => send('lv::set-user-preference', { theme }),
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
