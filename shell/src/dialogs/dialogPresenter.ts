/*
 * Shows message boxes and file choosers and turns the page's answer into a plain result; a
 * dismissed dialog yields the cancel button, an empty list or null. Both kinds run through
 * `#show`, which picks the owner's overlay or a window made for the dialog, and cleans up
 * afterwards. A waiting dialog is kept in `#open`, where `bringToFront` finds it. A chooser also
 * gets handlers for reading folders, and the folder it ends in becomes the start for the next one.
 */
import { once } from 'node:events'
import { TypedEmitter } from '@quirelle/primitives'
import type { Unsubscribe } from '../desktop'
import { onDisk } from '../diskTasks'
import type { DrawnChooser, DrawnMessage, MessageAnswer } from '../overlay/drawn'
import type { Overlay, OverlayHost } from '../overlay/overlay'
import { throwLater } from '../utils/events'
import type { DesktopWindow, WindowOptions } from '../windows'
import { type Words, wordsFor } from '../words/words'
import type { DialogParent, Dialogs, MessageBox, OpenBox, SaveBox } from './dialogs'
import { explainFailure } from './fileFailures'
import { findPlaces, findStart } from './places'
import { showSystemError, writeError } from './systemErrorBox'

/**
 * Created unseen: `fit` corrects the height once the text is drawn, and then shows it.
 */
const MESSAGE_WINDOW = { width: 460, height: 160, resizable: false, minimizable: false, show: false }
const CHOOSER_WINDOW = { width: 860, height: 560, minimumWidth: 520, minimumHeight: 360, minimizable: false }

type OwnWindow = WindowOptions & { readonly width: number; readonly height: number }

/** A dialog that waits for the user, drawn in the window `place`. */
interface OpenDialog {
  readonly owner: DesktopWindow | null
  readonly place: DesktopWindow
}

/**
 * Numbers the channels, so that two choosers open at once do not answer each other's requests.
 */
let choosers = 0

/** Shows dialogs in the overlay of their window, or in a window of the shell's own. */
export class DialogPresenter implements Dialogs {
  /** Where the next chooser starts if it is given no folder. */
  #lastFolder: string | null = null
  readonly #open = new Set<OpenDialog>()
  readonly #events = new TypedEmitter<{ opened: [] }>(throwLater)

  constructor(private readonly host: OverlayHost) {}

  async showMessage(parent: DialogParent, box: MessageBox): Promise<MessageAnswer> {
    const drawn = describeMessage(box, this.#words)
    // Stands in for the answer when `#show` gives null: the window closed, its page hung, or the
    // signal aborted.
    const dismissed = { button: drawn.cancelButton, checked: drawn.checkbox?.checked ?? false }
    const options = { ...MESSAGE_WINDOW, title: box.title ?? '' }
    const answer = await this.#show(parent, options, (overlay, isAlone) => {
      const shown = overlay.call('showMessage', { ...drawn, isAlone })
      // The signal counts only for a box in its own window. When it wins the race, `#show` goes on
      // to destroy that window, which is what takes the box away.
      return isAlone && box.signal ? Promise.race([shown, whenAborted(box.signal)]) : shown
    })
    return (answer as MessageAnswer | null) ?? dismissed
  }

  showOpen(parent: DialogParent, box: OpenBox): Promise<readonly string[]> {
    const { openFile: file, openFiles: files, openFolder: folder } = this.#words
    const title = box.title ?? { file, files, folder }[box.choose]
    const canCreateFolder = box.canCreateFolder ?? false
    return this.#choose(parent, { ...box, title, purpose: box.choose, canCreateFolder })
  }

  async showSave(parent: DialogParent, box: SaveBox): Promise<string | null> {
    const title = box.title ?? this.#words.saveFile
    const paths = await this.#choose(parent, { ...box, title, purpose: 'save', canCreateFolder: true })
    return paths[0] ?? null
  }

  bringToFront(window?: DesktopWindow): boolean {
    // The set keeps the order of opening, so the oldest match wins. A dialog without an owner
    // matches whichever window is asked about.
    const dialog = [...this.#open].find(({ owner }) => !window || !owner || owner === window)
    if (!dialog) return false
    const { place } = dialog
    if (place.isMinimized) place.restore()
    place.focus()
    place.raise()
    return true
  }

  onOpened(listener: () => void): Unsubscribe {
    return this.#events.on('opened', listener)
  }

  async showError(title: string, text: string, signal?: AbortSignal): Promise<void> {
    writeError(title, text)
    if (this.host.isHeadless) return
    // Before the start, and after a failed one, no window can be opened.
    await this.showMessage(null, { type: 'error', title, message: title, detail: text, signal }).catch(() =>
      showSystemError(title, text, signal),
    )
  }

  /**
   * Looked up anew for each dialog, so a changed `language` takes effect from the next one.
   */
  get #words(): Words {
    return wordsFor(this.host.desktop.language)
  }

  async #choose(
    parent: DialogParent,
    box: SaveBox & Pick<DrawnChooser, 'purpose' | 'title' | 'canCreateFolder'>,
  ): Promise<readonly string[]> {
    const words = this.#words
    const { desktop } = this.host
    const documents = desktop.folder('documents')
    // Not awaited yet, because `holdKeys` needs the promise while the search is still under way.
    const preparing = Promise.all([
      findStart(box.defaultPath ?? '', [this.#lastFolder ?? documents, documents, desktop.folder('home')]),
      findPlaces(desktop, words),
    ])
    // What is typed right after the shortcut is meant for the chooser, not for the document.
    ownerOf(parent)?.page.holdKeys(preparing)
    const [start, places] = await preparing
    const chooser = {
      channel: `chooser${++choosers}`,
      purpose: box.purpose,
      title: box.title,
      buttonLabel: box.buttonLabel ?? (box.purpose === 'save' ? words.save : words.open),
      canCreateFolder: box.canCreateFolder,
      filters: (box.filters ?? []).map(({ name, extensions }) => ({ name, extensions })),
      extension: box.extension ?? '',
      places,
      start,
      words,
      locale: desktop.language,
    }
    const answer = await this.#show(
      parent,
      { ...CHOOSER_WINDOW, title: box.title },
      async (overlay, isAlone) => {
        // The handlers must be in place before the page draws the chooser, which reads folders
        // through them.
        const stopServing = serveFiles(overlay, chooser.channel, words)
        try {
          return await overlay.call('chooseFiles', { ...chooser, isAlone })
        } finally {
          stopServing()
        }
      },
    )
    const chosen = answer as { paths: readonly string[]; folder: string } | null
    if (chosen) this.#lastFolder = chosen.folder
    return chosen?.paths ?? []
  }

  /** Null when the dialog went with its window, or its page hangs. */
  async #show(
    parent: DialogParent,
    options: OwnWindow,
    run: (overlay: Overlay, isAlone: boolean) => Promise<unknown>,
  ): Promise<unknown> {
    const owner = ownerOf(parent)
    // Three cases lead to a window of the dialog's own: no owner, a parent given as `before` (the
    // owner then differs from the parent), and an owner that is destroyed or hidden.
    const isAlone = owner === null || owner !== parent || !this.#canShowIn(owner)
    if (!isAlone && owner.isMinimized) owner.restore()
    if (!isAlone && !owner.isFocused) owner.focus()
    const place = isAlone ? await this.#openOwnWindow(options, owner) : owner
    const overlay = this.host.overlayOf(place)
    // Registered before `run`, since the page reports the growth once the box is drawn.
    if (isAlone) overlay.on('fitWindow', (growth: number) => fit(place, growth))
    let stopWatching = () => {}
    // A hung page would never answer the call, so this promise ends the wait. Its executor runs at
    // once, which sets the real `stopWatching` before the `try` begins.
    const hangs = new Promise<null>((resolve) => {
      stopWatching = place.page.once('unresponsive', () => resolve(null))
    })
    const dialog = { owner, place }
    this.#open.add(dialog)
    this.#events.emit('opened')
    try {
      return await Promise.race([run(overlay, isAlone), hangs])
    } catch (error) {
      // With the overlay gone, the call failed because the window went, which counts as a
      // dismissal. While it is alive, the error is a real one.
      if (overlay.isAlive) throw error
      return null
    } finally {
      stopWatching()
      this.#open.delete(dialog)
      if (isAlone) place.destroy()
    }
  }

  /** Resolves when there is something to draw in, or when the window has gone again. */
  async #openOwnWindow(options: OwnWindow, before: DesktopWindow | null): Promise<DesktopWindow> {
    const { workArea } = this.host.desktop.displayNearestToPointer()
    const x = Math.round(workArea.x + (workArea.width - options.width) / 2)
    // A third of the free height goes above: on a work area of 1280 by 800, a chooser of 860 by
    // 560 lands at x 210, y 80.
    const y = Math.round(workArea.y + (workArea.height - options.height) / 3)
    const window = this.host.openOwnWindow({ ...options, x, y, before })
    await new Promise<void>((resolve) => {
      // `resolve(stop())` ends the subscription and the wait together. Closing has to resolve too,
      // or a window closed early would leave the caller waiting forever.
      const stop = this.host.onOverlayStarted((started) => started === window && resolve(stop()))
      window.on('closed', () => resolve(stop()))
    })
    return window
  }

  #canShowIn(window: DesktopWindow): boolean {
    // A minimized window qualifies because `#show` restores it.
    return !window.isDestroyed && (window.isVisible || window.isMinimized || this.host.isHeadless)
  }
}

function ownerOf(parent: DialogParent): DesktopWindow | null {
  return parent && 'before' in parent ? parent.before : parent
}

async function whenAborted(signal: AbortSignal): Promise<null> {
  // A signal that is already aborted does not fire the event again, so waiting for it would never
  // end.
  if (!signal.aborted) await once(signal, 'abort')
  return null
}

/** A box knows its size only when it has been drawn. */
function fit(window: DesktopWindow, growth: number): void {
  const { bounds } = window
  // Keeps a third of the free height above: in a work area 800 high, a box 160 high at y 213 that
  // grows by 90 moves to y 183, as if it had been placed with height 250.
  window.bounds = { ...bounds, y: Math.round(bounds.y - growth / 3), height: bounds.height + growth }
  window.show()
}

function describeMessage(box: MessageBox, words: Words): Omit<DrawnMessage, 'isAlone'> {
  // An empty list counts as none given, so there is at least one button and the default
  // `cancelButton` is a valid index.
  const buttons = box.buttons?.length ? box.buttons : [words.ok]
  return {
    type: box.type ?? 'none',
    title: box.title ?? '',
    message: box.message,
    detail: box.detail ?? '',
    buttons,
    defaultButton: box.defaultButton ?? 0,
    cancelButton: box.cancelButton ?? buttons.length - 1,
    checkbox: box.checkbox ? { label: box.checkbox.label, checked: box.checkbox.checked ?? false } : null,
  }
}

/** Lets one chooser read folders, until it has closed. Failures are reported in plain words. */
function serveFiles(overlay: Overlay, channel: string, words: Words): () => void {
  // Throws again, so the page's request still fails, but with a sentence fit for the user.
  const fail = (error: NodeJS.ErrnoException) => {
    throw new Error(explainFailure(error, words))
  }
  const handlers = [
    overlay.handle(`${channel}.open`, (path: string) => onDisk().openFolder(channel, path).catch(fail)),
    overlay.handle(`${channel}.next`, () => onDisk().nextPart(channel).catch(fail)),
    overlay.handle(`${channel}.details`, onDisk().readDetails),
    overlay.handle(`${channel}.interpret`, (typed: string, folder: string) =>
      onDisk().interpretPath(typed, folder).catch(fail),
    ),
    overlay.handle(`${channel}.complete`, onDisk().completePath),
    overlay.handle(`${channel}.createFolder`, (parent: string, name: string) =>
      onDisk().createFolder(parent, name).catch(fail),
    ),
  ]
  return () => {
    for (const stop of handlers) stop()
    // The chooser has gone by now, so a failure to close has nobody to be shown to.
    onDisk()
      .closeFolder(channel)
      .catch(() => {})
  }
}
