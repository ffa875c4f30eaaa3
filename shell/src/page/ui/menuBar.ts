/*
 * Shows the application's menu titles in a frame above the page and reports which item was chosen.
 * Entering the bar takes the keyboard and asks the source for the menus; a title then opens its
 * menu in a `MenuStack`, whose callbacks choose, dismiss or step to the neighbouring title.
 * However the bar is left, this goes through `#leave`, which undoes the entering and calls
 * `closed`. Whether the bar is active is kept as a class on its element, and titles are matched to
 * elements and menus by position.
 */
import type { DrawnItem } from '../../overlay/drawn'
import { heldKeys } from '../heldKeys'
import { onMenuKey } from './altKey'
import { builderOf } from './dom'
import { Frame } from './frame'
import { parseMenuLabel, plainMenuLabel } from './menuLabel'
import { drawLabel, sameLetter } from './menuList'
import { MenuStack } from './menuStack'
import { menuBarStyles, menuStyles } from './menuStyles'
import { placeBelow } from './placement'

const HEIGHT = 30

/** What the bar asks of the main side. */
interface MenuBarSource {
  /** The whole menu as it is now; it is kept up to date until `closed`. */
  open(): Promise<readonly DrawnItem[]>
  closed(chosen: number | null): void
}

/**
 * The menu bar of a window with a system frame. The page's body makes room for it. Alt and F10 reach it, and Alt with an
 * access key opens a menu at once.
 */
export class MenuBar {
  readonly #frame: Frame
  readonly #bar: HTMLElement
  readonly #stack: MenuStack
  readonly #room = new CSSStyleSheet()
  readonly #abort = new AbortController()
  #titles: readonly DrawnItem[] = []
  /** What the bar shows once it is left: the titles of another menu have nothing to do with the one that is open. */
  #nextTitles: readonly DrawnItem[] | null = null
  /**
   * Replaced on entering the bar and by `update`. `#open` waits for it, so a menu can be asked for
   * before the source has answered.
   */
  #menus: Promise<readonly DrawnItem[]> = Promise.resolve([])
  /**
   * The key of the title whose menu is open, or null while the bar has only the focus.
   */
  #opened: number | null = null

  constructor(
    titles: readonly DrawnItem[],
    private readonly source: MenuBarSource,
    onLost: () => void,
  ) {
    this.#frame = new Frame('Menu bar', menuStyles + menuBarStyles, () => {
      this.remove()
      onLost()
    })
    this.#frame.height = HEIGHT
    this.#bar = builderOf(this.#frame.document)('div', { class: 'bar', role: 'menubar' })
    this.#frame.document.body.append(this.#bar)
    this.#stack = new MenuStack(this.#frame.document, {
      choose: (item) => this.#leave(item.key),
      dismiss: () => this.#leave(null),
      leave: (direction) => this.#step(direction === 'left' ? -1 : 1),
    })
    this.#makeRoom()
    this.show(titles)
    this.#listen()
    this.#listenToPage()
  }

  /**
   * While the bar is in use the titles are only put aside, the latest call winning, and `#leave`
   * shows them.
   */
  show(titles: readonly DrawnItem[]): void {
    if (this.#isActive) {
      this.#nextTitles = titles
      return
    }
    const build = builderOf(this.#frame.document)
    this.#titles = withoutSeparators(titles)
    this.#bar.replaceChildren(
      ...this.#titles.map((title) => {
        const element = build('div', {
          class: 'title',
          role: 'menuitem',
          tabindex: '-1',
          'aria-haspopup': 'menu',
        })
        if (!title.enabled) element.setAttribute('aria-disabled', 'true')
        element.setAttribute('aria-expanded', 'false')
        element.append(drawLabel(build, title.label))
        return element
      }),
    )
  }

  /**
   * Menus opened later come from the new list. The one open now is found by its key and redrawn in
   * place; the titles stay as drawn.
   */
  update(menus: readonly DrawnItem[]): void {
    this.#menus = Promise.resolve(withoutSeparators(menus))
    const menu = menus.find((item) => item.key === this.#opened)
    if (menu?.enabled) this.#stack.update(menu.items)
  }

  /**
   * Leaving comes before the frame is closed, so a bar in use still releases it and reports
   * `closed(null)`.
   */
  remove(): void {
    this.#abort.abort()
    this.#leave(null)
    this.#frame.close()
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => sheet !== this.#room)
  }

  #makeRoom(): void {
    // The body becomes a fixed box below the bar and scrolls in place of the root element, so even
    // absolutely positioned content moves down. Print layout is untouched. Only the body's
    // overflow lacks `!important`, which lets a more specific rule of the page decide it.
    this.#room.replaceSync(`@media screen {
      html { overflow: hidden !important; }
      body {
        position: fixed !important; inset: ${HEIGHT}px 0 0 0 !important;
        width: auto !important; height: auto !important; min-height: 0 !important; overflow: auto;
      }
    }`)
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, this.#room]
  }

  get #isActive(): boolean {
    return this.#bar.classList.contains('active')
  }

  get #selected(): DrawnItem | null {
    return (
      this.#titles.find((title) => this.#elementOf(title.key) === this.#frame.document.activeElement) ?? null
    )
  }

  /**
   * Relies on `#titles` and the bar's children having the same order; a key that is not among the
   * titles gives null.
   */
  #elementOf(key: number): HTMLElement | null {
    const at = this.#titles.findIndex((title) => title.key === key)
    return (this.#bar.children[at] as HTMLElement | undefined) ?? null
  }

  /**
   * Does nothing when already active, so `open` is called once for each stay in the bar and
   * matched by one `closed` in `#leave`.
   */
  #enter(): void {
    if (this.#isActive) return
    this.#bar.classList.add('active')
    this.#frame.height = null
    this.#frame.hold()
    this.#menus = this.source.open().then((menus) => {
      // It may be another menu than the one whose titles the bar shows: the window has just got it.
      this.#titles = withoutSeparators(menus)
      return this.#titles
    })
    heldKeys.holdInFrame(this.#menus)
  }

  /**
   * The guard keeps `closed` from being called twice, for instance when `remove` follows a choice.
   */
  #leave(chosen: number | null): void {
    if (!this.#isActive) return
    this.#stack.close()
    this.#opened = null
    // Must precede `show`, which would otherwise put the waiting titles aside again.
    this.#bar.classList.remove('active')
    this.#showAccessKeys(false)
    for (const title of this.#bar.children) title.setAttribute('aria-expanded', 'false')
    if (this.#nextTitles) this.show(this.#nextTitles)
    this.#nextTitles = null
    this.#frame.height = HEIGHT
    this.#frame.release()
    this.source.closed(chosen)
  }

  /**
   * The position and the element are looked up before `#enter`, whose answer may replace `#titles`
   * with other keys. If the bar shows key 11 at position 0 and the source answers with key 12
   * there, position 0 still finds the menu.
   */
  async #open(key: number, select: 'first' | 'none'): Promise<void> {
    const at = this.#titles.findIndex((title) => title.key === key)
    const title = this.#elementOf(key)
    this.#enter()
    const menu = (await this.#menus)[at]
    // The bar may have been left during the wait, and the menu may be gone or disabled by now.
    if (!this.#isActive || !menu?.enabled || !title) return
    // A title without a submenu acts as an item and is chosen directly.
    if (menu.type !== 'submenu') return this.#leave(menu.key)
    this.#opened = menu.key
    for (const other of this.#bar.children) other.setAttribute('aria-expanded', String(other === title))
    const box = title.getBoundingClientRect()
    const name = plainMenuLabel(menu.label)
    this.#stack.open(name, menu.items, (size, space) => placeBelow(box, size, space), select)
  }

  #step(by: 1 | -1): void {
    const usable = this.#titles.filter((title) => title.enabled)
    const at = usable.findIndex((title) => title.key === (this.#opened ?? this.#selected?.key))
    // Wraps around the ends: with three usable titles, a step right from position 2 gives (2 + 1 +
    // 3) % 3 = 0. Without a usable title the index is NaN and nothing happens.
    const next = usable[(at + by + usable.length) % usable.length]
    if (!next) return
    // With a menu open the neighbour's menu opens too; otherwise only the focus moves.
    if (this.#stack.isOpen) this.#open(next.key, 'first')
    else this.#elementOf(next.key)?.focus()
  }

  #listen(): void {
    const { document } = this.#frame
    document.addEventListener('keydown', (event) => {
      // An open menu gets the keys first, the bar only when none is open. Keys that neither takes
      // keep their default action.
      if (event.key === 'Alt' || event.key === 'F10') this.#leave(null)
      else if (!(this.#stack.isOpen ? this.#stack.keyDown(event) : this.#keyDown(event))) return
      event.preventDefault()
    })
    document.addEventListener('pointerdown', (event) => {
      const title = this.#titleAt(event)
      if (!title) this.#stack.pointerDown(event)
      else if (this.#opened === title.key) this.#leave(null)
      else this.#open(title.key, 'none')
      event.preventDefault()
    })
    document.addEventListener('pointermove', (event) => {
      const title = this.#titleAt(event)
      // Hovering switches menus only once one is open; before that a press is needed.
      if (!title) this.#stack.pointerMove(event)
      else if (this.#opened !== null && this.#opened !== title.key) this.#open(title.key, 'none')
    })
    document.addEventListener('pointerup', (event) => this.#stack.pointerUp(event))
    this.#frame.onWindowLeft(() => this.#leave(null))
  }

  /**
   * A disabled title counts as none. A press on it therefore goes to the stack, which dismisses
   * because the target is in no menu.
   */
  #titleAt(event: PointerEvent): DrawnItem | null {
    const element = (event.target as Element).closest('.title')
    return this.#titles.find((title) => title.enabled && this.#elementOf(title.key) === element) ?? null
  }

  /**
   * Handles keys while no menu is open, and returns whether the key was used. A letter needs no
   * Alt here.
   */
  #keyDown(event: KeyboardEvent): boolean {
    const selected = this.#selected
    const keys: Record<string, () => void> = {
      ArrowLeft: () => this.#step(-1),
      ArrowRight: () => this.#step(1),
      Tab: () => this.#step(event.shiftKey ? -1 : 1),
      Home: () => this.#focusTitle(this.#titles.at(0)),
      End: () => this.#focusTitle(this.#titles.at(-1)),
      Escape: () => this.#leave(null),
    }
    const opening = ['ArrowDown', 'ArrowUp', 'Enter', ' ']
    const act = keys[event.key]
    if (act) act()
    else if (opening.includes(event.key) && selected) this.#open(selected.key, 'first')
    else return this.#openByLetter(event.key)
    return true
  }

  #focusTitle(title: DrawnItem | undefined): void {
    if (title) this.#elementOf(title.key)?.focus()
  }

  /**
   * Returns true as soon as a title matches, though its menu opens later, so that the caller can
   * stop the event in time.
   */
  #openByLetter(letter: string): boolean {
    const title = this.#titles.find(
      (item) => item.enabled && sameLetter(parseMenuLabel(item.label).accessKey, letter),
    )
    if (title) this.#open(title.key, 'first')
    return title !== undefined
  }

  /** The keys that lead from the page to the bar, unless the application has taken them for a shortcut. */
  #listenToPage(): void {
    // Capturing on the window comes before listeners on the page's elements, and the signal
    // removes the listeners on `remove`.
    const options = { capture: true, signal: this.#abort.signal }
    const keyDown = (event: KeyboardEvent) => {
      if (!event.isTrusted || event.ctrlKey || event.shiftKey || event.metaKey) return
      this.#showAccessKeys(event.key === 'Alt')
      // Named keys such as "ArrowDown" are longer than one character and are passed over. The
      // event is withheld from the page only if its letter opened a title.
      if (!event.altKey || event.key.length > 1 || !this.#openByLetter(event.key)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    window.addEventListener('keydown', keyDown, options)
    window.addEventListener('keyup', ({ key }) => key === 'Alt' && this.#showAccessKeys(false), options)
    onMenuKey(() => this.#enterByKeyboard(), this.#abort.signal)
  }

  /**
   * Focuses a title without waiting for the source. When the answer replaces `#titles`, the
   * focused element still stands for the same position.
   */
  #enterByKeyboard(): void {
    this.#enter()
    this.#showAccessKeys(true)
    this.#focusTitle(this.#titles.find((title) => title.enabled))
  }

  #showAccessKeys(shown: boolean): void {
    this.#frame.document.body.classList.toggle('show-access-keys', shown)
  }
}

/**
 * Applied to titles and menus alike, because their positions must agree.
 */
const withoutSeparators = (items: readonly DrawnItem[]): readonly DrawnItem[] =>
  items.filter(({ type }) => type !== 'separator')
