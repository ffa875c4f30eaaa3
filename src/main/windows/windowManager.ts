/*
 * Keeps the register of open windows and decides from it which one is in use, where files open and
 * when the application quits. A window enters through `add`, which listens for its focus and its
 * closing; focus puts it at the end of the activity list, from which a successor is taken when the
 * active window goes. To open files, paths are first turned into locations and the editors are
 * then asked what they have open. These methods do not queue themselves, so callers have to run
 * them inside `openings`. What the watcher reports leaves as events with the window's id.
 */
import { SerialQueue, TypedEmitter } from '@quirelle/primitives'
import type { Desktop, DesktopWindow, Page } from 'shell'
import type { OpenFileOptions, SessionNotification } from '#common/applicationState/protocol'
import type { FileLocation } from '#common/applicationState/records'
import type { Push } from '#common/channels'
import type { FileRecord } from '#common/filesystem/watchRecords'
import type { OptionsByPath } from '../applicationState/startup/pathRequest'
import { pushTo } from '../channels'
import { locateAtOnce } from '../filesystem'
import { Watcher } from '../filesystem/watcher'
import type { AppMenu } from '../menu'
import type { Preference } from '../preferences'
import { log } from '../utils/logger'
import { EditorWindow } from './editorWindow'
import { type FileGroup, groupByBestWindow } from './filePlacement'
import { SettingWindow } from './settingWindow'
import { WindowActivityList } from './windowActivity'
import { registerWindowEvents } from './windowEvents'
import { registerWindowRequests } from './windowRequests'

type AnyWindow = EditorWindow | SettingWindow

interface WindowManagerEvents {
  fileChanged: [windowId: number, change: FileRecord]
  notice: [windowId: number, notice: SessionNotification]
}

/** The open windows by the ids of their native windows, which of them is in use, and what is watched for them. */
export class WindowManager extends TypedEmitter<WindowManagerEvents> {
  readonly watcher: Watcher
  /** Whatever opens files looks first for those that are open: in turn, since two at once would not know of each other. */
  readonly openings = new SerialQueue()
  readonly #desktop: Desktop
  readonly #menu: AppMenu
  /**
   * Keeps the order in which windows were added, which also settles which editor is asked first.
   */
  readonly #windows = new Map<number, AnyWindow>()
  readonly #activity = new WindowActivityList()
  /**
   * Null when no window is in use. Change it through `setActiveWindow`, which keeps the activity
   * list in step.
   */
  #activeId: number | null = null

  constructor(desktop: Desktop, menu: AppMenu, preferences: Preference) {
    super()
    this.#desktop = desktop
    this.#menu = menu
    this.watcher = new Watcher(preferences, {
      onFileChange: (window, change) => this.emit('fileChanged', window.id, change),
      onNotice: (window, notice) => this.emit('notice', window.id, notice),
    })
    // Has to come after the watcher is made, because `registerWindowEvents` takes it from this
    // half-built manager at once.
    registerWindowRequests(desktop.messages, this)
    registerWindowEvents(this)
  }

  get windows(): ReadonlyMap<number, AnyWindow> {
    return this.#windows
  }

  get windowCount(): number {
    return this.#windows.size
  }

  get editors(): EditorWindow[] {
    return [...this.#windows.values()].filter((window) => window instanceof EditorWindow)
  }

  get settingWindow(): SettingWindow | undefined {
    return [...this.#windows.values()].find((window) => window instanceof SettingWindow)
  }

  add(window: AnyWindow): void {
    const { id } = window
    // The id comes from the native window, so a window has to be created before it is added;
    // otherwise it is not registered at all.
    if (id === null) return
    this.#windows.set(id, window)
    // The first window counts as active without waiting for its focus event.
    if (this.windowCount === 1) this.setActiveWindow(id)
    window.on('window-focus', () => {
      this.setActiveWindow(id)
      if (window.nativeWindow) this.watcher.lookAnew(window.nativeWindow)
    })
    // After `forceClose` the window is no longer listed, and `remove` then does nothing, so this
    // may run a second time without harm.
    window.on('window-closed', () => {
      this.remove(id)
      this.watcher.unwatchByWindowId(id)
    })
  }

  get(windowId: number | null): AnyWindow | undefined {
    return windowId === null ? undefined : this.#windows.get(windowId)
  }

  getEditor(windowId: number | null): EditorWindow | undefined {
    const window = this.get(windowId)
    return window instanceof EditorWindow ? window : undefined
  }

  getEditorForPage(page: Page): EditorWindow | undefined {
    return this.getEditor(page.window.id)
  }

  getNativeWindow(windowId: number): DesktopWindow | null {
    return this.get(windowId)?.nativeWindow ?? null
  }

  remove(windowId: number): AnyWindow | undefined {
    const window = this.#windows.get(windowId)
    if (!window) return undefined
    this.#windows.delete(windowId)
    this.#activity.delete(windowId)
    // The id has to be out of the activity list by now, or the window just removed would be chosen
    // again. With the list [1, 2] and 2 active, removing 2 makes 1 active; with an empty list
    // nothing is.
    if (this.#activeId === windowId) this.setActiveWindow(this.#activity.getNewest())
    return window
  }

  setActiveWindow(windowId: number | null): void {
    if (windowId === this.#activeId) return
    this.#activeId = windowId
    if (windowId !== null) this.#activity.setNewest(windowId)
  }

  getActiveWindow(): AnyWindow | undefined {
    return this.get(this.#activeId)
  }

  /** The editor in use, also while the preferences window stands in front of it. */
  getActiveEditor(): EditorWindow | undefined {
    // With editor 3 used before preferences window 7 the list ends in 3, 7: the active id 7 is no
    // editor, so the second newest, 3, is taken.
    return this.getEditor(this.#activeId) ?? this.getEditor(this.#activity.getSecondNewest())
  }

  getActiveEditorId(): number | null {
    return this.getActiveEditor()?.id ?? null
  }

  /** Where each file belongs. Without any editor the one group has no window. */
  async findBestWindowToOpenIn(files: readonly string[]): Promise<FileGroup[]> {
    const locations = await Promise.all(files.map(locateAtOnce))
    const candidates = this.editors.map((editor) => editor.getCandidateScores(locations))
    // The fallback is the active editor and not the active window, so files without a better place
    // do not go to the preferences window.
    return groupByBestWindow(files, candidates, this.getActiveEditorId())
  }

  /** Shows each file that is open somewhere in its window, and gives back the others. */
  async showOpenFiles(files: readonly string[], options: OptionsByPath = {}): Promise<string[]> {
    // Results keep the order of `files`, so an index pairs a path with its location. `options` is
    // looked up by the path as it was given.
    const locations = await Promise.all(files.map(locateAtOnce))
    return files.filter((file, index) => !this.#showOpenFile(file, locations[index], options[file]))
  }

  /** Opens the files in `editor`, except those that another window has open: they are shown there. */
  async openFiles(
    editor: EditorWindow,
    files: readonly string[],
    options: OptionsByPath = {},
  ): Promise<void> {
    const locations = await Promise.all(files.map(locateAtOnce))
    const here = files.filter((file, index) => {
      const location = locations[index]
      // `editor` is asked first, so a file that is open both here and in another window stays
      // here. Files it already has open are passed on to it as well.
      return (location && editor.hasOpen(location)) || !this.#showOpenFile(file, location, options[file])
    })
    editor.openTabsFromPaths(here, options)
  }

  /**
   * Returns whether an editor had the file open; without a location the answer is false and
   * nothing is shown.
   */
  #showOpenFile(file: string, location?: FileLocation, options?: OpenFileOptions): boolean {
    const showing = location && this.editors.find((editor) => editor.hasOpen(location))
    showing?.openTab(file, options)
    showing?.bringToFront()
    return showing !== undefined
  }

  closeWatcher(): void {
    this.watcher.close()
  }

  /** Closes a window without asking; the last one takes the application with it. */
  forceClose(nativeWindow: DesktopWindow | null): boolean {
    if (!nativeWindow) return false
    const { id } = nativeWindow
    this.watcher.unwatchByWindowId(id)
    this.#menu.removeWindowMenu(id)
    // Taken off the register before it is destroyed, so that the count below no longer includes
    // it.
    const window = this.remove(id)
    if (window) {
      window.destroy()
    } else {
      log.error('Something went wrong: Cannot find associated application window!')
      nativeWindow.destroy()
    }
    // The preferences window counts too: while it is open, closing the last editor does not quit.
    if (this.windowCount === 0) this.#desktop.quit()
    return true
  }

  forceCloseById(windowId: number): boolean {
    // An id that is not registered gives null here, and `forceClose` answers false.
    return this.forceClose(this.getNativeWindow(windowId))
  }

  /** Runs a move of open files without reporting them as deleted. */
  withIgnoredFileDeletions<Result>(
    window: DesktopWindow,
    paths: readonly string[],
    operation: () => Promise<Result>,
  ): Promise<Result> {
    return this.watcher.withIgnoredFileDeletions(window, paths, operation)
  }

  /** Sends a message to the page of every window. */
  pushToAll(...message: Push): void {
    for (const { nativeWindow } of this.#windows.values()) pushTo(nativeWindow?.page, ...message)
  }

  toggleAlwaysOnTop(window: DesktopWindow): void {
    window.alwaysOnTop = !window.alwaysOnTop
    this.#menu.updateAlwaysOnTopMenu(window.id, window.alwaysOnTop)
  }
}
