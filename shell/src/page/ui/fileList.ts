import { shownName } from '@quirelle/primitives'
import type { DrawnChooser, FileDetails } from '../../overlay/drawn'
import { type Build, icon } from './dom'
import { type Column, compareFiles, type ListedFile, merge, type Order, withoutAccents } from './fileOrder'
import { FileTexts } from './fileTexts'

const ROW_HEIGHT = 28
const SPARE_ROWS = 8
const TYPING_PAUSE = 900
const COLUMNS: readonly Column[] = ['name', 'size', 'modified']

const ICONS = {
  folder:
    'M1.5 4.3c0-.7.5-1.2 1.2-1.2h3.1l1.5 1.7h6c.7 0 1.2.5 1.2 1.2v5.7c0 .7-.5 1.2-1.2 1.2H2.7c-.7 0-1.2-.5-1.2-1.2z',
  file: 'M4 1.8h5L12.3 5v8.2c0 .6-.4 1-1 1H4c-.6 0-1-.4-1-1V2.8c0-.6.4-1 1-1M8.8 2v3.2H12',
  ascending: 'M5 9.5 8 6.5l3 3',
  descending: 'm5 6.5 3 3 3-3',
}

interface FileListOwner {
  /** Enter or a double click. */
  open(file: ListedFile): void
  selectionChanged(): void
  readDetails(names: readonly string[]): Promise<readonly FileDetails[]>
}

/** The files of one folder as a table. Only the rows near the window are drawn, however many files there are. */
export class FileList {
  readonly element: HTMLElement
  readonly #header: HTMLElement
  readonly #scroller: HTMLElement
  readonly #rows: HTMLElement
  readonly #note: HTMLElement
  readonly #texts: FileTexts
  readonly #selectsSeveral: boolean
  #files: readonly ListedFile[] = []
  #selection = new Set<ListedFile>()
  #current: ListedFile | null = null
  #anchor: ListedFile | null = null
  #order: Order = { column: 'name', descending: false }
  #typed = ''
  #typedAt = 0
  #detailsTimer = 0
  #folderNumber = 0

  constructor(
    private readonly document: Document,
    private readonly build: Build,
    private readonly box: DrawnChooser,
    private readonly owner: FileListOwner,
  ) {
    this.#texts = new FileTexts(box.locale)
    this.#selectsSeveral = box.purpose === 'files'
    this.#header = build('div', { class: 'header', role: 'row' })
    this.#rows = build('div', { class: 'rows', role: 'presentation' })
    this.#scroller = build('div', { class: 'scroller', role: 'presentation' }, this.#rows)
    this.#note = build('div', { class: 'note', role: 'status' })
    this.element = build(
      'div',
      { class: 'files', role: 'grid', tabindex: '0', 'aria-label': box.words.files },
      this.#header,
      this.#scroller,
      this.#note,
    )
    if (this.#selectsSeveral) this.element.setAttribute('aria-multiselectable', 'true')
    this.#drawHeader()
    this.#scroller.addEventListener('scroll', () => this.#draw())
    this.#rows.addEventListener('mousedown', (event) => this.#mouseDown(event))
    this.element.addEventListener('keydown', (event) => {
      if (!event.defaultPrevented && this.#keyDown(event)) event.preventDefault()
    })
    document.defaultView?.addEventListener('resize', () => this.#draw())
  }

  get selected(): readonly ListedFile[] {
    return [...this.#selection]
  }

  get count(): number {
    return this.#files.length
  }

  clear(): void {
    this.#folderNumber++
    this.#files = []
    this.#selection.clear()
    this.#current = this.#anchor = null
    this.#typed = ''
    this.#scroller.scrollTop = 0
    this.say('')
    this.#draw()
  }

  /** Shows a text in place of the files. */
  say(text: string): void {
    this.#note.textContent = text
    this.#note.hidden = text === ''
  }

  add(files: readonly ListedFile[]): void {
    const compare = compareFiles(this.#order)
    this.#files = merge(this.#files, [...files].sort(compare), compare)
    this.#draw()
  }

  /** Shows these files instead, and keeps what stays selected. */
  replace(files: readonly ListedFile[]): void {
    this.#files = [...files].sort(compareFiles(this.#order))
    const left = new Set(files)
    const selection = new Set([...this.#selection].filter((file) => left.has(file)))
    const hasChanged = selection.size < this.#selection.size
    this.#selection = selection
    if (this.#current && !left.has(this.#current)) this.#current = null
    this.#draw()
    if (hasChanged) this.owner.selectionChanged()
  }

  selectByName(name: string): void {
    const file = this.#files.find((candidate) => candidate.name === name)
    if (file) this.#select(file)
  }

  #select(file: ListedFile, mode: 'one' | 'range' | 'toggle' | 'move' = 'one'): void {
    if (mode === 'range' && this.#selectsSeveral) {
      const [from, to] = [this.#files.indexOf(this.#anchor ?? file), this.#files.indexOf(file)]
      this.#selection = new Set(this.#files.slice(Math.min(from, to), Math.max(from, to) + 1))
    } else if (mode === 'toggle' && this.#selectsSeveral) {
      if (!this.#selection.delete(file)) this.#selection.add(file)
      this.#anchor = file
    } else if (mode !== 'move') {
      this.#selection = new Set([file])
      this.#anchor = file
    }
    this.#current = file
    this.#reveal(this.#files.indexOf(file))
    this.#draw()
    this.owner.selectionChanged()
  }

  #reveal(index: number): void {
    const top = index * ROW_HEIGHT
    const { scrollTop, clientHeight } = this.#scroller
    if (top < scrollTop) this.#scroller.scrollTop = top
    else if (top + ROW_HEIGHT > scrollTop + clientHeight)
      this.#scroller.scrollTop = top + ROW_HEIGHT - clientHeight
  }

  #draw(): void {
    const { scrollTop, clientHeight } = this.#scroller
    const first = Math.max(0, Math.floor(scrollTop / ROW_HEIGHT) - SPARE_ROWS)
    const last = Math.ceil((scrollTop + clientHeight) / ROW_HEIGHT) + SPARE_ROWS
    const shown = this.#files.slice(first, last)
    this.#rows.style.height = `${this.#files.length * ROW_HEIGHT}px`
    this.#rows.replaceChildren(...shown.map((file, index) => this.#drawRow(file, first + index)))
    this.element.setAttribute('aria-rowcount', String(this.#files.length + 1))
    const active = this.#rows.querySelector('.current')
    if (active) this.element.setAttribute('aria-activedescendant', active.id)
    else this.element.removeAttribute('aria-activedescendant')
    this.#askForDetails(shown)
  }

  #drawRow(file: ListedFile, index: number): HTMLElement {
    const { build, document } = this
    const isSelected = this.#selection.has(file)
    const row = build('div', {
      class: 'row',
      id: `file-${index}`,
      role: 'row',
      'aria-rowindex': String(index + 2),
      'aria-selected': String(isSelected),
      style: `top: ${index * ROW_HEIGHT}px`,
    })
    row.classList.toggle('current', file === this.#current)
    row.classList.toggle('dimmed', this.box.purpose === 'folder' && !file.isFolder)
    const kind = file.isFolder ? 'folder' : 'file'
    const size = file.isFolder || !file.details ? '' : this.#texts.size(file.details.size)
    const modified = file.details ? this.#texts.modified(file.details.modified) : ''
    row.append(
      build(
        'div',
        { class: 'name', role: 'gridcell' },
        build(
          'span',
          { class: kind, role: 'img', 'aria-label': this.box.words[kind] },
          icon(document, ICONS[kind]),
        ),
        build('bdi', { title: shownName(file.name) }, shownName(file.name)),
      ),
      build('div', { class: 'size', role: 'gridcell' }, size),
      build('div', { class: 'modified', role: 'gridcell' }, modified),
    )
    return row
  }

  /** Sizes and dates are read for the visible rows, once scrolling pauses. */
  #askForDetails(files: readonly ListedFile[]): void {
    clearTimeout(this.#detailsTimer)
    const unknown = files.filter((file) => file.details === undefined)
    if (unknown.length === 0) return
    this.#detailsTimer = window.setTimeout(async () => {
      if (await this.#loadDetails(unknown)) this.#draw()
    }, 30)
  }

  /** False when another folder is shown by the time the reply arrives. */
  async #loadDetails(files: readonly ListedFile[]): Promise<boolean> {
    const folder = this.#folderNumber
    const details = await this.owner.readDetails(files.map((file) => file.name))
    for (const [index, file] of files.entries()) file.details = details[index] ?? null
    return folder === this.#folderNumber
  }

  #drawHeader(): void {
    const { build } = this
    const order = this.#order
    const cells = COLUMNS.map((column) => {
      const isSorted = order.column === column
      const button = build('button', { type: 'button', tabindex: '-1' }, this.box.words[column])
      if (isSorted)
        button.append(icon(this.document, order.descending ? ICONS.descending : ICONS.ascending, 12))
      button.addEventListener('click', () => this.#sortBy(column))
      const sort = isSorted ? (order.descending ? 'descending' : 'ascending') : 'none'
      return build('div', { class: column, role: 'columnheader', 'aria-sort': sort }, button)
    })
    this.#header.replaceChildren(...cells)
  }

  async #sortBy(column: Column): Promise<void> {
    const descending = this.#order.column === column ? !this.#order.descending : column !== 'name'
    this.#order = { column, descending }
    this.#drawHeader()
    const unknown = column === 'name' ? [] : this.#files.filter((file) => file.details === undefined)
    for (let at = 0; at < unknown.length; at += 1000) {
      if (!(await this.#loadDetails(unknown.slice(at, at + 1000)))) return
    }
    this.replace(this.#files)
  }

  #mouseDown(event: MouseEvent): void {
    const row = (event.target as Element).closest<HTMLElement>('.row')
    const file = row && this.#files[Math.round(row.offsetTop / ROW_HEIGHT)]
    if (!file) return
    this.element.focus()
    event.preventDefault()
    // Selecting draws the rows anew, so there is no element that two clicks have in common.
    if (event.detail === 2) this.owner.open(file)
    else this.#select(file, event.shiftKey ? 'range' : event.ctrlKey || event.metaKey ? 'toggle' : 'one')
  }

  #keyDown(event: KeyboardEvent): boolean {
    const page = Math.max(1, Math.floor(this.#scroller.clientHeight / ROW_HEIGHT) - 1)
    const at = this.#current ? this.#files.indexOf(this.#current) : -1
    const targets: Record<string, number> = {
      ArrowDown: at + 1,
      ArrowUp: at < 0 ? 0 : at - 1,
      PageDown: at + page,
      PageUp: at - page,
      Home: 0,
      End: this.#files.length - 1,
    }
    const target = targets[event.key]
    const isCommand = event.ctrlKey || event.metaKey
    if (event.altKey) return false
    if (target !== undefined) {
      const file = this.#files[Math.max(0, Math.min(target, this.#files.length - 1))]
      if (file) this.#select(file, event.shiftKey ? 'range' : isCommand ? 'move' : 'one')
    } else if (event.key === 'Enter' && this.#current) this.owner.open(this.#current)
    else if (event.key === ' ' && isCommand && this.#current) this.#select(this.#current, 'toggle')
    else if (event.key === 'a' && isCommand && this.#selectsSeveral) this.#selectAll()
    else if (/^[^/~]$/u.test(event.key) && !isCommand) this.#findByTyping(event.key)
    else return false
    return true
  }

  #selectAll(): void {
    this.#selection = new Set(this.#files)
    this.#draw()
    this.owner.selectionChanged()
  }

  #findByTyping(letter: string): void {
    const isContinued = performance.now() - this.#typedAt < TYPING_PAUSE
    this.#typedAt = performance.now()
    // Outside of a field, the browser leaves out the accent of a dead key.
    this.#typed = (isContinued ? this.#typed : '') + withoutAccents(letter).toLowerCase()
    const start = this.#current ? this.#files.indexOf(this.#current) + (isContinued ? 0 : 1) : 0
    const matches = (file: ListedFile) => withoutAccents(file.name).toLowerCase().startsWith(this.#typed)
    const found = this.#files.slice(start).find(matches) ?? this.#files.find(matches)
    if (found) this.#select(found)
  }
}
