import type { Desktop, DesktopWindow } from 'shell'
import type { PageShortcut } from '#common/channels/keyboard'
import { type Platform, toKeyEvent } from '#common/keyboard/accelerator'
import { equalKeyEvents } from '#common/keyboard/keyEvent'

interface Entry extends PageShortcut {
  readonly callback: () => void
}

/**
 * The shortcuts of each window. The first that equals a key press runs. Each window's page holds a copy of its table and
 * matches there; what runs is decided here, by the number that the page reports.
 */
export class WindowShortcuts {
  readonly #entries = new WeakMap<DesktopWindow, Entry[]>()
  #lastId = 0

  constructor(
    { messages }: Pick<Desktop, 'messages'>,
    private readonly platform: Platform,
  ) {
    messages.on('lv::shortcuts::request', ({ window }) => this.#send(window))
    // The page holds back further keys until the reply, so nothing here waits for a dialog.
    messages.handle('lv::shortcuts::pressed', ({ window }, id) => {
      this.#entries
        .get(window)
        ?.find((entry) => entry.id === id)
        ?.callback()
    })
  }

  /** Throws the parser's message for an accelerator that is none. */
  register(window: DesktopWindow, accelerator: string, callback: () => void): void {
    const event = toKeyEvent(accelerator, this.platform)
    const entries = this.#entries.get(window) ?? []
    this.#lastId += 1
    entries.push({ id: this.#lastId, event, callback })
    this.#entries.set(window, entries)
    this.#sendSoon(window)
  }

  unregister(window: DesktopWindow, accelerator: string): void {
    const event = toKeyEvent(accelerator, this.platform)
    const entries = this.#entries.get(window)
    if (!entries || window.isDestroyed) return
    this.#entries.set(
      window,
      entries.filter((entry) => !equalKeyEvents(entry.event, event)),
    )
    this.#sendSoon(window)
  }

  readonly #changed = new Set<DesktopWindow>()

  /** A window gets a hundred shortcuts in a row; they are sent to its page once. */
  #sendSoon(window: DesktopWindow): void {
    if (this.#changed.size === 0) {
      queueMicrotask(() => {
        for (const changed of this.#changed) this.#send(changed)
        this.#changed.clear()
      })
    }
    this.#changed.add(window)
  }

  #send(window: DesktopWindow): void {
    const entries = this.#entries.get(window) ?? []
    const shortcuts = entries.map(({ id, event }) => ({ id, event: { ...event } }))
    window.page.push('lv::shortcuts::changed', shortcuts)
  }
}
