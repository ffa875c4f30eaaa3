/*
 * Connects the main process's services through one object that they share. Window events and file
 * commands arrive with a window's id or a page; both are turned into the editor's
 * `sessionStateId`, under which the session host knows the window. Session work that may fail
 * passes through `reportFailure`, so callers need not handle a rejection.
 */
import type { Desktop, Page } from 'shell'
import { toPlatform } from '#common/keyboard/accelerator'
import { KeyboardMapper } from '#common/keyboard/keyboardMapper'
import { SessionHost } from '../applicationState/sessionHost'
import { createCommands } from '../commands'
import type { CommandManager } from '../commands/commandManager'
import type { ManagedFileActions } from '../commands/fileCommands'
import { DataCenter } from '../dataCenter'
import { Keybindings } from '../keyboard/keybindings'
import { followKeyboardLayout } from '../keyboard/keyboardLayout'
import { WindowShortcuts } from '../keyboard/windowShortcuts'
import { AppMenu } from '../menu'
import { Preference } from '../preferences'
import type { AppEnvironment, AppPaths } from '../utils/environment'
import { WindowManager } from '../windows/windowManager'

/**
 * The long-lived services of the main process, built once and in this order: a service finds those above it when it is
 * built, and the others as soon as the first request reaches it.
 */
export class Accessor {
  readonly desktop: Desktop
  readonly env: AppEnvironment
  readonly paths: AppPaths
  readonly preferences: Preference
  readonly dataCenter: DataCenter
  readonly commandManager: CommandManager
  readonly keybindings: Keybindings
  readonly menu: AppMenu
  readonly windowManager: WindowManager
  readonly sessionHost: SessionHost

  constructor(
    desktop: Desktop,
    env: AppEnvironment,
    preferences = new Preference(env.paths.preferencesPath),
  ) {
    this.desktop = desktop
    this.env = env
    this.paths = env.paths
    this.preferences = preferences
    this.dataCenter = new DataCenter(env.paths)
    // The last three arguments are functions because `windowManager` and `menu` are assigned
    // further down: calling the first or the last of them during construction would find
    // undefined. They also read the current value at each call instead of one fixed at the start.
    this.commandManager = createCommands(
      desktop,
      (sender) => managedFileActions(this, sender),
      () => this.dataCenter.getItem('imageFolderPath'),
      () => this.menu.lastFolder,
    )
    // Takes `desktop`, `commandManager` and `paths` out of the half-built accessor, so it must
    // stay below their assignments.
    this.keybindings = createKeybindings(this)
    this.menu = new AppMenu(this, env.paths.userDataPath)
    this.windowManager = new WindowManager(desktop, this.menu, this.preferences)
    this.sessionHost = new SessionHost(this)
    // A change for a window that no longer has an editor is dropped. The promise is left alone on
    // purpose: `reportFailure` catches what `observeFile` rejects with.
    this.windowManager.on('fileChanged', (windowId, change) => {
      const editor = this.windowManager.getEditor(windowId)
      if (editor) reportFailure(this, editor.sessionStateId, (session, id) => session.observeFile(id, change))
    })
    this.windowManager.on('notice', (windowId, notice) => {
      const editor = this.windowManager.getEditor(windowId)
      if (editor) this.sessionHost.notifyWindow(editor.sessionStateId, notice)
    })
  }
}

/**
 * The layout follower and the keybindings share one mapper, and the window shortcuts take their
 * platform from it, so none of them works with a different platform.
 */
function createKeybindings({ desktop, commandManager, paths }: Accessor): Keybindings {
  const mapper = new KeyboardMapper(toPlatform(process.platform))
  followKeyboardLayout(desktop, mapper)
  const shortcuts = new WindowShortcuts(desktop, mapper.platform)
  return new Keybindings(desktop, commandManager, shortcuts, mapper, paths.userDataPath)
}

/** Renaming and moving the documents of the window whose page sent a command; null for any other page. */
function managedFileActions(accessor: Accessor, sender: Page): ManagedFileActions | null {
  // The id comes from the page that sent the command, so the returned actions reach the session
  // under that page's own window and no other.
  const id = accessor.windowManager.getEditorForPage(sender)?.sessionStateId
  if (!id) return null
  return {
    rename: (documentId, path) =>
      reportFailure(accessor, id, (session) => session.renameDocument(id, documentId, path)),
    move: (documentId) => reportFailure(accessor, id, (session) => session.moveDocument(id, documentId)),
  }
}

/** A failure of the session is shown in the window and not rethrown. */
async function reportFailure(
  { sessionHost }: Accessor,
  sessionWindowId: string,
  operation: (session: SessionHost, sessionWindowId: string) => Promise<void>,
): Promise<void> {
  try {
    // The `await` is needed: if the promise were returned as it is, its rejection would pass by
    // the `catch`.
    await operation(sessionHost, sessionWindowId)
  } catch (error) {
    sessionHost.report(error, sessionWindowId)
  }
}
