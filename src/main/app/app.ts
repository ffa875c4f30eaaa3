import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { LaunchRequest } from 'shell'
import type { PathRequest } from '../applicationState/startup/pathRequest'
import type { PreparedWindow } from '../applicationState/startup/windowPreparation'
import type { CommandLine } from '../cli'
import { mainEvents } from '../events'
import { disk, SilentDiskError } from '../filesystem'
import { refusalOf } from '../filesystem/refusal'
import { holdWatches } from '../filesystem/watching'
import { guideFolder } from '../places'
import { log } from '../utils/logger'
import { EditorWindow, type WindowContent } from '../windows/editorWindow'
import { SettingWindow } from '../windows/settingWindow'
import type { Accessor } from './accessor'
import { initializeLanguage } from './language'
import { readLaunch, requestedPaths } from './launch'
import { openPaths } from './openPaths'
import { registerOpenRequests } from './openRequests'
import { registerPageRequests } from './pageRequests'
import { captureScreen } from './screenshot'
import { followTheme } from './theme'

/** Files that the system opens in one go arrive one by one. */
const OPEN_FILES_DELAY_MS = 100
/** Systems that ask a process to end kill it a few seconds later. */
const LAST_CHECKPOINT_MS = 3000
const LAST_DRAFTS_MS = 1000

/** Opens windows: at the start, for files and folders from outside, and for whatever asks for one. */
export class App {
  readonly #accessor: Accessor
  readonly #args: CommandLine
  /** Settles when the session has made its first windows. Whoever wants to open something waits for it. */
  readonly #started: Promise<void>
  #sessionStarted: () => void = () => {}
  #pathsToOpen: readonly PathRequest[] = []
  #openTimer: NodeJS.Timeout | undefined

  readonly #exceptions = {
    refuse: (path: string) => void this.#refuse(path),
    postpone: (path: string, found: Promise<readonly PathRequest[]>) => void this.#openLater(path, found),
  }

  constructor(accessor: Accessor, args: CommandLine) {
    this.#accessor = accessor
    this.#args = args
    this.#started = new Promise((resolve) => {
      this.#sessionStarted = resolve
    })
    registerPageRequests(accessor)
    registerOpenRequests(accessor, this.createEditorWindow)
    mainEvents.on('app-create-editor-window', () => this.createEditorWindow())
    mainEvents.on('app-create-settings-window', (category) => this.openSettingsWindow(category))
    mainEvents.on('app-open-guide', (page) => {
      const path = join(guideFolder, `${page}.md`)
      void openPaths(accessor, this.createEditorWindow, [{ path, isDir: false, readOnly: true }])
    })
    mainEvents.on('screen-capture', (window) => captureScreen(accessor, window))
    const { desktop, windowManager } = accessor
    desktop.on('allWindowsClosed', () => {
      windowManager.closeWatcher()
      if (process.platform !== 'darwin') desktop.quit()
    })
    desktop.on('activate', () => {
      if (windowManager.windowCount === 0) this.createEditorWindow()
    })
  }

  /**
   * Opens the first windows. What they show is read while the desktop starts. Only then are the system's colours known, with
   * which they begin.
   */
  async start(desktopStarted: Promise<void>): Promise<void> {
    const { desktop, preferences, sessionHost } = this.#accessor
    initializeLanguage(desktop, preferences)
    holdWatches(
      new Promise<void>((resolve) => desktop.messages.on('lv::window-initialized', () => resolve())),
    )
    const paths = [
      ...this.#takePathsToOpen(),
      ...(await requestedPaths(this.#args, process.cwd(), this.#exceptions)),
    ]
    const createWindow = (prepared: PreparedWindow) => this.createEditorWindow(undefined, prepared)
    const mayCreateWindows = async () => {
      await desktopStarted
      log.verbose('The desktop has started')
      followTheme(desktop, preferences)
    }
    await sessionHost
      .start(paths, createWindow, Boolean(this.#args['--new-window']), mayCreateWindows)
      .catch(async (error) => {
        await desktopStarted
        sessionHost.report(error)
      })
    this.#sessionStarted()
  }

  /** Somebody started Quirelle again: that start has ended, and what it was to open is opened here. */
  async launchedAgain(request: LaunchRequest): Promise<void> {
    const { paths, inNewWindow } = await readLaunch(request, this.#exceptions)
    await this.#started
    if (inNewWindow || paths.length > 0) {
      await openPaths(this.#accessor, this.createEditorWindow, paths, inNewWindow)
    } else {
      this.#accessor.windowManager.getActiveWindow()?.bringToFront()
    }
  }

  /** The system wants a file or folder opened. What comes before `start` is opened with the first windows. */
  async openFromSystem(path: string): Promise<void> {
    let failure: unknown
    const found = await disk.normalizeMarkdownPath(path).catch((error) => {
      failure = error
      return null
    })
    if (found) this.#pathsToOpen = [...this.#pathsToOpen, found]
    else void this.#refuse(path, failure)
    clearTimeout(this.#openTimer)
    this.#openTimer = setTimeout(async () => {
      await this.#started
      await openPaths(this.#accessor, this.createEditorWindow, this.#takePathsToOpen())
    }, OPEN_FILES_DELAY_MS)
  }

  /** The system ends the application. The next start finds the windows as they are now; a hung one is not waited for. */
  async prepareForEnd(): Promise<void> {
    const { sessionHost } = this.#accessor
    await Promise.race([sessionHost.storeEverything(), wait(LAST_CHECKPOINT_MS)])
    await Promise.race([sessionHost.storeDrafts(), wait(LAST_DRAFTS_MS)])
  }

  readonly createEditorWindow = (content?: WindowContent, prepared?: PreparedWindow): EditorWindow => {
    const editor = new EditorWindow(this.#accessor, prepared)
    editor.createWindow(content)
    this.#accessor.windowManager.add(editor)
    return editor
  }

  /** Shows the one preferences window, on the given page if there is one. */
  openSettingsWindow(category?: string): void {
    const { windowManager } = this.#accessor
    const open = windowManager.settingWindow
    if (open) {
      open.nativeWindow?.page.push('settings::change-tab', category)
      open.bringToFront()
      return
    }
    const settings = new SettingWindow(this.#accessor)
    settings.createWindow(category)
    windowManager.add(settings)
  }

  async #refuse(path: string, failure?: unknown): Promise<void> {
    this.#accessor.sessionHost.notify(await refusalOf(path, failure))
  }

  /** The disk of the path does not respond. What stands there is opened when it does. */
  async #openLater(path: string, found: Promise<readonly PathRequest[]>): Promise<void> {
    await this.#refuse(path, new SilentDiskError())
    const requests = await found
    await this.#started
    const { sessionHost, windowManager } = this.#accessor
    const editor = windowManager.getActiveEditor()
    for (const request of requests) {
      const { path, isDir, ...options } = request
      if (isDir || !editor) await openPaths(this.#accessor, this.createEditorWindow, [request])
      else await sessionHost.openLate(editor, path, options).catch((error) => sessionHost.report(error))
    }
  }

  #takePathsToOpen(): readonly PathRequest[] {
    const paths = this.#pathsToOpen
    this.#pathsToOpen = []
    return paths
  }
}
