/*
 * Shows a dialog for opening files, choosing a folder or saving, and resolves with the chosen
 * paths. The path bar, places, file list and name field all report back to the chooser, which asks
 * FileAccess about the disk and shows failures in the footer. Folders are opened through
 * #openFolder, which fills #files; the list gets only those that pass the filter and the
 * hidden-file switch. A choice made by button or Enter runs through #accept, and every way out
 * ends in #close, which answers the caller.
 */
import { errorMessage, shownName } from '@quirelle/primitives'
import type { DrawnChooser, Place } from '../../overlay/drawn'
import type { Words } from '../../words/words'
import { heldKeys } from '../heldKeys'
import { Dialog } from './dialog'
import { icon } from './dom'
import type { FileAccess } from './fileAccess'
import { chooserStyles } from './fileChooserStyles'
import { FileList } from './fileList'
import { type FileFilter, type ListedFile, listFile, passesFilter } from './fileOrder'
import { showMessageBox } from './messageBox'
import { askForName } from './namePrompt'
import { PathBar } from './pathBar'
import { PathField } from './pathField'

const ICONS = {
  up: 'M8 13V3.5M4 7.5l4-4 4 4',
  newFolder:
    'M1.5 4.3c0-.7.5-1.2 1.2-1.2h3.1l1.5 1.7h6c.7 0 1.2.5 1.2 1.2v5.7c0 .7-.5 1.2-1.2 1.2H2.7c-.7 0-1.2-.5-1.2-1.2zM8 7v4M6 9h4',
  hidden:
    'M1.5 8S4 3.8 8 3.8 14.5 8 14.5 8 12 12.2 8 12.2 1.5 8 1.5 8M8 9.8a1.8 1.8 0 1 0 0-3.6 1.8 1.8 0 0 0 0 3.6',
}

const PLACE_ICONS: Readonly<Record<Place['kind'], string>> = {
  home: 'M2.5 7.2 8 2.5l5.5 4.7M4 6v7h8V6M6.7 13V9.5h2.6V13',
  desktop: 'M2 3h12v8H2zM6 13.5h4M8 11v2.5',
  documents: 'M4 1.8h5L12.3 5v9.2H3.7V1.8M8.8 2v3.2H12M5.8 8h4.4M5.8 10.5h4.4',
  downloads: 'M8 2v8M4.8 7 8 10.2 11.2 7M2.5 13.5h11',
  pictures: 'M2 3h12v10H2zM2 11l3.5-3.5L9 11l2-2 3 3M10.8 6v.1',
  disk: 'M2 9.5 4 3h8l2 6.5V13H2zM2 9.5h12M11.5 11.3v.1',
}

/** A number or a blank behind the dot belongs to the name, as in "Version 1.2" and "Dr. Brown". */
const ENDING = /\.\p{L}[^\s./\\]*\s*$/u

/**
 * What the chooser answers with; paths is empty when it was cancelled.
 */
interface ChosenFiles {
  readonly paths: readonly string[]
  /** The folder that was shown last. */
  readonly folder: string
}

/** The open and the save dialog. */
export class FileChooser {
  readonly #words: Words
  readonly #dialog: Dialog
  readonly #list: FileList
  readonly #pathBar: PathBar
  readonly #nameField: PathField | null
  readonly #places: HTMLElement
  readonly #failure: HTMLElement
  readonly #confirm: HTMLButtonElement
  /**
   * Empty until a folder has been opened, which keeps the button disabled where a folder is
   * wanted.
   */
  #folder = ''
  /**
   * The opened folder's path, ready for a name to be appended: / for the root, /notes/ for /notes.
   */
  #prefix = ''
  /**
   * Everything read from the folder, including what the list leaves out, so that a change of
   * filter needs no new reading.
   */
  #files: ListedFile[] = []
  #filter: FileFilter | null
  #showsHidden = false
  /**
   * Goes up with each opening and on closing. Work that finds another number after an await has
   * been overtaken and must stop.
   */
  #opening = 0
  /** The chosen name as the disk has it; a text field cannot hold every name. */
  #exactName: { readonly shown: string; readonly name: string } | null = null

  private constructor(
    private readonly box: DrawnChooser,
    private readonly access: FileAccess,
    private readonly answer: (chosen: ChosenFiles) => void,
  ) {
    this.#words = box.words
    this.#filter = box.filters[0] ?? null
    this.#dialog = new Dialog(box.title, chooserStyles, box.isAlone, () => this.#close([]))
    const { build, document, element } = this.#dialog
    element.classList.add('chooser')

    this.#nameField = box.purpose === 'save' ? this.#buildNameField() : null
    // These callbacks use the list, which is built further down. That works because they read the
    // field only when they are called.
    this.#pathBar = new PathBar(document, build, this.#words.path, {
      complete: (typed) => access.complete(typed, this.#folder, box.purpose !== 'folder'),
      accept: (typed) => heldKeys.holdInFrame(this.#withFailures(this.#goTo(typed))),
      open: (path) => this.#openFolder(path),
      leave: () => this.#list.element.focus(),
    })
    this.#places = this.#buildPlaces()
    this.#list = new FileList(document, build, box, {
      open: (file) => this.#openFile(file),
      selectionChanged: () => this.#selectionChanged(),
      readDetails: (names) => access.details(this.#folder, names),
    })
    this.#failure = build('div', { class: 'failure', role: 'alert' })
    this.#confirm = build('button', { type: 'button', class: 'button default' }, box.buttonLabel)
    this.#confirm.addEventListener('click', () => this.#accept())
    element.append(...this.#arrange())
    document.addEventListener('keydown', (event) => {
      // The dialog's own listener on this document was added first and has already marked Escape
      // and Tab as handled. Such events are skipped here.
      if (!event.defaultPrevented && this.#keyDown(event)) event.preventDefault()
    })
    document.addEventListener('paste', (event) => {
      const text = event.clipboardData?.getData('text/plain')
      // Text pasted outside an input goes to the path bar; inside one, the browser pastes as
      // usual.
      if (text && !(event.target as Element).matches('input')) this.#pathBar.edit(text)
    })
    heldKeys.holdInFrame(this.#start())
  }

  /** Resolves with the chosen paths, or none, when the chooser has closed. */
  static show(box: DrawnChooser, access: FileAccess): Promise<ChosenFiles> {
    return new Promise((resolve) => new FileChooser(box, access, resolve))
  }

  /**
   * Built only for saving. Completion includes files here, whereas the path bar leaves them out
   * when a folder is wanted.
   */
  #buildNameField(): PathField {
    return new PathField(this.#dialog.build, this.#words.name, {
      complete: (typed) => this.access.complete(typed, this.#folder, true),
      accept: () => this.#accept(),
      changed: () => {
        this.#dropOldEnding()
        this.#say('')
        this.#updateConfirm()
      },
    })
  }

  #buildPlaces(): HTMLElement {
    const { build, document } = this.#dialog
    const places = build('nav', { class: 'places', 'aria-label': this.#words.places })
    for (const { name, path, kind } of this.box.places) {
      // The data-path attribute is what #markPlace compares with the opened folder.
      const button = build('button', { type: 'button', class: 'place', title: name, 'data-path': path })
      button.append(icon(document, PLACE_ICONS[kind]), build('span', {}, name))
      button.addEventListener('click', () => this.#openFolder(path))
      places.append(button)
    }
    return places
  }

  #arrange(): HTMLElement[] {
    const { build } = this.#dialog
    const { box } = this
    const title = build('h1', {}, box.title)
    const name =
      this.#nameField && build('label', { class: 'name-row' }, this.#words.name, this.#nameField.element)
    const tools = build(
      'div',
      { class: 'tools' },
      this.#buildTool('up', this.#words.parentFolder, () => this.#openParent()),
      this.#pathBar.element,
      ...(box.canCreateFolder
        ? [this.#buildTool('newFolder', this.#words.newFolder, () => this.#createFolder())]
        : []),
      this.#buildTool('hidden', this.#words.hiddenFiles, () => this.#toggleHidden()),
    )
    const cancel = build('button', { type: 'button', class: 'button' }, this.#words.cancel)
    cancel.addEventListener('click', () => this.#close([]))
    const footer = build(
      'div',
      { class: 'footer' },
      ...this.#buildFilters(),
      this.#failure,
      cancel,
      this.#confirm,
    )
    const main = build('div', { class: 'main' }, this.#places, this.#list.element)
    // A dialog that is alone in its window goes without the heading.
    return [...(box.isAlone ? [] : [title]), ...(name ? [name] : []), tools, main, footer]
  }

  /**
   * The name serves as the icon's key and as a class; #toggleHidden finds its button by the class
   * hidden.
   */
  #buildTool(name: keyof typeof ICONS, label: string, run: () => void): HTMLButtonElement {
    const { build, document } = this.#dialog
    const button = build('button', {
      type: 'button',
      class: `tool ${name}`,
      title: label,
      'aria-label': label,
    })
    button.append(icon(document, ICONS[name]))
    button.addEventListener('click', run)
    return button
  }

  #buildFilters(): HTMLElement[] {
    const { filters } = this.box
    if (filters.length === 0) return []
    const { build } = this.#dialog
    const options = filters.map(({ name }) => build('option', {}, name))
    const select = build(
      'select',
      { class: 'field filter', 'aria-label': this.#words.kindOfFiles },
      ...options,
    )
    select.addEventListener('change', () => {
      // The options were made from filters in the same order, so the index fits both.
      this.#filter = filters[select.selectedIndex] ?? null
      this.#showFiles()
    })
    return [select]
  }

  async #start(): Promise<void> {
    const { start } = this.box
    // The name field is ready before the folder is read, so typing can begin at once. Only the
    // part before the ending is selected: x.md has 4 characters and its ending 3, so the range is
    // 0 to 1 and typing replaces just the x.
    if (this.#nameField) {
      this.#setName(start.name)
      this.#nameField.input.focus()
      this.#nameField.input.setSelectionRange(0, start.name.length - this.#offeredEnding.length)
    } else {
      this.#list.element.focus()
    }
    await this.#openFolder(start.folder)
    if (!this.#nameField && start.name) this.#list.selectByName(start.name)
  }

  /**
   * Opens a folder and lists it part by part. If a second folder is requested while the first is
   * still being read, the counter has moved on and the first one's answer is dropped. A failed
   * opening leaves the previous folder in place, since the fields change only after access.open
   * has succeeded.
   */
  async #openFolder(path: string): Promise<void> {
    const opening = ++this.#opening
    this.#say('')
    try {
      const opened = await this.access.open(path)
      if (opening !== this.#opening) return
      this.#folder = opened.path
      this.#prefix = opened.prefix
      this.#pathBar.show(opened)
      this.#markPlace()
      this.#files = []
      this.#list.clear()
      let part: Pick<typeof opened, 'entries' | 'isLast'> = opened
      for (;;) {
        this.#addFiles(part.entries.map(listFile))
        if (part.isLast) break
        part = await this.access.next()
        // next() continues the folder opened last, so a part that arrives after another opening
        // must not be added.
        if (opening !== this.#opening) return
      }
      const isEmpty = this.#files.length === 0
      // An empty list has two causes: the folder has no entries, or the filter and the hidden-file
      // switch leave none of them.
      if (this.#list.count === 0) this.#list.say(isEmpty ? this.#words.emptyFolder : this.#words.nothingFits)
    } catch (error) {
      if (opening === this.#opening) this.#say(errorMessage(error))
    }
    this.#updateConfirm()
  }

  #addFiles(files: readonly ListedFile[]): void {
    this.#files.push(...files)
    this.#list.add(files.filter((file) => this.#isShown(file)))
  }

  #showFiles(): void {
    const shown = this.#files.filter((file) => this.#isShown(file))
    this.#list.say(shown.length === 0 ? this.#words.nothingFits : '')
    this.#list.replace(shown)
  }

  /**
   * A leading dot hides folders as well as files.
   */
  #isShown(file: ListedFile): boolean {
    return (this.#showsHidden || !file.name.startsWith('.')) && passesFilter(file, this.#filter)
  }

  #markPlace(): void {
    for (const place of this.#places.children) {
      if (place.getAttribute('data-path') === this.#folder) place.setAttribute('aria-current', 'location')
      else place.removeAttribute('aria-current')
    }
  }

  #openParent(): void {
    const { parent } = this.#pathBar
    if (parent) this.#openFolder(parent)
  }

  #toggleHidden(): void {
    this.#showsHidden = !this.#showsHidden
    this.#dialog.element.querySelector('.hidden')?.setAttribute('aria-pressed', String(this.#showsHidden))
    this.#showFiles()
  }

  async #createFolder(): Promise<void> {
    const path = await askForName(this.#words.newFolder, this.#words, (name) =>
      this.access.createFolder(this.#folder, name),
    )
    // Without a path no folder was made, and the current one stays.
    if (path) await this.#openFolder(path)
  }

  #selectionChanged(): void {
    // Selecting a file offers its name for saving. A selected folder leaves the typed name alone,
    // so that the name can still be saved inside that folder.
    const [file] = this.#list.selected
    if (this.#nameField && file && !file.isFolder) this.#setName(file.name)
    this.#say('')
    this.#updateConfirm()
  }

  #setName(name: string): void {
    if (!this.#nameField) return
    this.#nameField.input.value = name
    // The value is read back because the field may change it: a text input drops line breaks, so
    // "new\nname.md" shows as "newname.md". As long as that text is untouched, #typedName returns
    // the real name.
    this.#exactName = { shown: this.#nameField.input.value, name }
    this.#updateConfirm()
  }

  /**
   * Always taken from the name offered at the start, whatever has been typed since: z.md gives
   * .md, .secret.md gives .md, and a lone .profile gives nothing.
   */
  get #offeredEnding(): string {
    // The first dot of a hidden file begins its name.
    return ENDING.exec(this.box.start.name.slice(1))?.[0] ?? ''
  }

  /** The offered name was typed over up to its ending. That goes when the new name has one of its own. */
  #dropOldEnding(): void {
    const input = this.#nameField?.input
    const ending = this.#offeredEnding
    if (!input || !ending || !input.value.endsWith(ending)) return
    const typed = input.value.slice(0, -ending.length)
    const endings = [ending, ...(this.#filter?.extensions ?? []).map((extension) => `.${extension}`)]
    const hasEnding = endings.some((other) => typed.toLowerCase().endsWith(other.toLowerCase()))
    // With z.md offered, typing /notes/new.md over the z makes /notes/new.md.md. The part before
    // the last .md has an ending of its own and the caret stands right behind it, so the field
    // becomes /notes/new.md. A caret elsewhere means that another part is being edited, and the
    // text stays.
    if (hasEnding && input.selectionEnd === typed.length) input.value = typed
  }

  get #typedName(): string {
    const typed = this.#nameField?.input.value ?? ''
    return this.#exactName?.shown === typed ? this.#exactName.name : typed
  }

  #updateConfirm(): void {
    const { selected } = this.#list
    const canChoose = {
      save: () => this.#typedName !== '',
      // With nothing selected, every() is true, so the opened folder itself can be chosen.
      folder: () => selected.every((file) => file.isFolder) && this.#folder !== '',
      file: () => selected.length > 0,
      files: () => selected.length > 0,
    }
    this.#confirm.disabled = !canChoose[this.box.purpose]()
  }

  #openFile(file: ListedFile): void {
    // Opening a file where a folder is wanted does nothing.
    if (file.isFolder) this.#openFolder(this.#pathOf(file))
    else if (this.box.purpose !== 'folder') this.#accept()
  }

  #pathOf(file: ListedFile): string {
    return this.#prefix + file.name
  }

  /** The button, or Enter. */
  #accept(): void {
    // Enter arrives here without going through the button, so its disabled state has to be checked
    // again.
    if (this.#confirm.disabled) return
    const { selected } = this.#list
    // Where a folder is wanted, a selected one is the answer and otherwise the opened one. Where
    // files are wanted, a single selected folder is entered instead.
    const [first] = selected
    if (this.box.purpose === 'save') heldKeys.holdInFrame(this.#withFailures(this.#save(this.#typedName)))
    else if (this.box.purpose === 'folder') this.#close([first ? this.#pathOf(first) : this.#folder])
    else if (selected.length === 1 && first?.isFolder) this.#openFolder(this.#pathOf(first))
    else this.#close(selected.filter((file) => !file.isFolder).map((file) => this.#pathOf(file)))
  }

  async #save(name: string): Promise<void> {
    const { path, kind, folderExists } = await this.access.interpret(name, this.#folder)
    // An existing file without an ending can be replaced under its own name; only a new name gets
    // the offered one. "Dr. No 1.2" counts as having none, since a blank or a digit follows its
    // dots.
    const isBare = kind === 'missing' && !ENDING.test(name)
    const extension = this.box.extension || (isBare ? this.#offeredEnding : '')
    if (kind === 'folder') {
      // The text turned out to name a folder, so it is cleared and the folder opened for a file
      // name to follow.
      this.#setName('')
      await this.#openFolder(path)
    } else if (!folderExists) {
      this.#say(this.#words.noSuchFolder)
    } else if (!name.toLowerCase().endsWith(extension.toLowerCase())) {
      // The longer name is another path and may exist, so it is looked up afresh. With the
      // extension .md, a becomes a.md, and the second round asks before replacing that file. That
      // round adds nothing more, as the name now ends as required.
      await this.#save(name + extension)
    } else if (kind === 'missing' || (await this.#mayReplace(name))) {
      this.#close([path])
    }
  }

  /** A disk that does not respond cannot say what a path leads to. */
  #withFailures(work: Promise<void>): Promise<void> {
    return work.catch((error) => this.#say(errorMessage(error)))
  }

  async #mayReplace(name: string): Promise<boolean> {
    // Cancel is the default, so a hasty Enter replaces nothing. The name is inserted by a function
    // because a plain replacement string would treat a sequence such as $& in it as a pattern.
    const answer = await showMessageBox(
      {
        type: 'warning',
        title: '',
        message: this.#words.mayReplace.replace('{name}', () => shownName(name)),
        detail: this.#words.replacing,
        buttons: [this.#words.replace, this.#words.cancel],
        defaultButton: 1,
        cancelButton: 1,
        checkbox: null,
        isAlone: false,
      },
      () => {},
    )
    return answer.button === 0
  }

  /** A path typed or pasted into the path bar. */
  async #goTo(typed: string): Promise<void> {
    const { path, kind } = await this.access.interpret(typed, this.#folder)
    if (kind === 'folder') {
      // Awaited before the focus moves: #openFolder updates the button at its end, and a disabled
      // button cannot take the focus.
      await this.#openFolder(path)
      // Where a folder is wanted, the next Enter takes this one.
      if (this.box.purpose === 'folder') this.#confirm.focus()
      else this.#list.element.focus()
    } else if (this.box.purpose === 'save') {
      // The path only moves into the name field; saving takes another Enter, which also asks about
      // an existing file.
      this.#setName(typed)
      this.#nameField?.input.focus()
    } else if (kind === 'file' && this.box.purpose !== 'folder') {
      this.#close([path])
    } else {
      this.#say(
        kind === 'file'
          ? this.#words.notAFolder.replace('{name}', () => shownName(typed))
          : this.#words.noSuchPath,
      )
    }
  }

  /**
   * Returns whether the key was used, and the caller then prevents its default action. The
   * shortcuts with Ctrl, Meta or Alt come before the test for typing, so they work inside inputs
   * too, while Backspace, / and ~ remain ordinary keys there.
   */
  #keyDown(event: KeyboardEvent): boolean {
    const isCommand = event.ctrlKey || event.metaKey
    const isTyping = (event.target as Element).matches('input')
    if (isCommand && event.key === 'l') this.#pathBar.edit()
    else if (isCommand && event.key === 'h') this.#toggleHidden()
    else if (event.altKey && event.key === 'ArrowUp') this.#openParent()
    else if (isTyping) return false
    else if (event.key === 'Backspace') this.#openParent()
    // Enter in the list opens the file that is marked there, and without one takes the folder that was opened.
    else if (event.key === 'Enter' && event.target === this.#list.element) this.#accept()
    else if (event.key === '/' || event.key === '~') this.#pathBar.edit(event.key)
    else return false
    return true
  }

  #say(text: string): void {
    this.#failure.textContent = text
  }

  #close(paths: readonly string[]): void {
    // Makes a folder that is still being read count as overtaken, so its entries no longer reach
    // the closed dialog.
    this.#opening++
    this.#dialog.close()
    this.answer({ paths, folder: this.#folder })
  }
}
