/*
 * Edits an image in a float with a tab for choosing a file and a tab for typing its link, and
 * writes the result into the text. The event kivo-image-selector sets the image and its fields,
 * then shows and renders the form; the inputs write into the shared fields, and confirm stores
 * them. Closing without confirming takes back an image that was inserted just for this form.
 * Because the text can change while the float is open, the image is looked up again by tokenNow
 * before each write. A counter keeps late path suggestions from appearing.
 */
import { Format } from '../../block/content/formattedText'
import { URL_REG } from '../../config/constants'
import type { KivoOptions } from '../../config/options'
import type { BlockNode } from '../../engine'
import type { ImageInfo } from '../../inline/imageInfo'
import { tokenEvents } from '../../inline/projections'
import { element } from '../../inline/renderer/element'
import { isImageToken } from '../../inline/token'
import type { Kivo } from '../../kivo'
import { followSelection } from '../../selection/followSelection'
import { keepOutsideFocus } from '../../selection/outsideFocus'
import { equalSelections } from '../../selection/state'
import type { SelectionState } from '../../selection/types'
import type { BlockState } from '../../state/blockState'
import { namespace } from '../../utils/logger'
import { isWin } from '../../utils/platform'
import { BaseFloat, type FloatToolOptions, isComposingKey } from '../base/baseFloat'
import { control, group, textButton, textField } from '../base/controls'
import { holdsSource } from '../base/placedSource'
import { ImagePathPicker, type PathSuggestion } from './imagePathPicker'

const log = namespace('imageEditTool:')

export interface ImageEditOptions extends FloatToolOptions, Pick<KivoOptions, 'imageAction'> {
  /** Asks the user for an image file; returns its path, or nothing when none was chosen. */
  imagePathPicker?(): Promise<string>
  /** How the path that was typed so far can go on. */
  imagePathAutoComplete?(src: string): Promise<readonly PathSuggestion[]>
}

type Fields = Record<'alt' | 'src' | 'title', string>

interface EditedImage {
  readonly block: BlockNode
  readonly imageInfo: ImageInfo
  /** Set while the image has only been written to be edited here. */
  inserted: Insertion | null
}

/** The document with the new image, and what was selected then. */
interface Insertion {
  readonly records: readonly BlockState[]
  readonly selection: SelectionState | null
}

const PLACEHOLDERS = { alt: 'Alt text', src: 'Image link or local path', title: 'Image title' } as const
const TABS = [
  ['select', 'Select'],
  ['link', 'Embed link'],
] as const

const FILE_SCHEME = isWin ? /^file:\/\/\/?/ : /^file:\/\//

/** What can be edited of an image. The description of a Markdown image is taken as it is written. */
function editableImageAttributes({ token }: ImageInfo): Fields {
  const { src = '', title = '', alt = '' } = token.attrs
  return { src, title, alt: token.type === 'image' ? token.alt + token.backlash.first : alt }
}

/** The image where it stands now: the text before it changes when another image has been stored. */
function tokenNow(block: BlockNode | undefined, { token }: ImageInfo): ImageInfo['token'] | undefined {
  if (!(block instanceof Format)) return undefined
  // Among images with the same source text, the nearest to the old start wins: for an old start of
  // 12, candidates at 10 and 40 are 2 and 28 away, so the first is taken. If none has the same
  // source text, the result is undefined and callers write nothing.
  const distance = ({ range }: ImageInfo['token']): number => Math.abs(range.start - token.range.start)
  return [...tokenEvents(block.parse())]
    .flatMap((event) => (isImageToken(event.token) && event.token.raw === token.raw ? event.token : []))
    .sort((a, b) => distance(a) - distance(b))[0]
}

/** Sets the source, description and title of an image. Local files go through the host, which may store them elsewhere. */
export class ImageEditTool extends BaseFloat {
  static readonly pluginName = 'imageSelector'

  override readonly capturesContentKeydown = true
  /**
   * Stays set after the float is hidden, so hide relies on the status to act just once for each
   * opening.
   */
  private image: EditedImage | null = null
  private fields: Fields = { alt: '', src: '', title: '' }
  private tab: 'select' | 'link' = 'link'
  private isFullMode = false
  /** Counts the requests for completion: only the latest is shown. */
  private autoCompleteSeq = 0

  constructor(
    kivo: Kivo,
    private readonly host: ImageEditOptions = {},
  ) {
    super(kivo, 'pk-image-selector', { placement: 'bottom', offsetOptions: { mainAxis: 0 }, ...host })
    this.floatBox.classList.add('pk-image-selector-wrapper')
    kivo.on('kivo-image-selector', ({ block, reference, imageInfo, isNew }) => {
      // Must come before the new image is set: if this float is still open, its hide settles the
      // previous image, which it reads from this.image.
      kivo.hideAllFloatTools()
      // The document state is kept by reference. As long as takeBack finds the same object, the
      // insertion is still the latest change and can simply be undone.
      const inserted = isNew
        ? { records: kivo.editor.transactions.candidateState, selection: kivo.getSelectionState() }
        : null
      this.image = { block, imageInfo, inserted }
      const fields = editableImageAttributes(imageInfo)
      this.fields = { ...fields, src: fields.src.replace(FILE_SCHEME, '') }
      this.show(reference, block)
      this.render()
    })
  }

  override hide(): void {
    // Status and image are read before super.hide, which ends the shown state. Without the status
    // check, hiding a closed float would take back or deselect again.
    const { status, image } = this
    if (status) this.closeSuggestions()
    super.hide()
    if (status && image?.inserted) this.takeBack(image, image.inserted)
    else if (status && image) this.leaveMissingPicture(image)
  }

  /** Another program may have changed the text around the image. */
  protected override leaveBlock(): void {
    // Changes elsewhere in the text leave the form open. It closes once the block has left the
    // document or the image can no longer be found in it.
    const { block, imageInfo } = this.image ?? {}
    if (!block?.outMostBlock || !imageInfo || !tokenNow(block, imageInfo)) this.hide()
  }

  /** An image without a picture was only selected to be edited here. */
  private leaveMissingPicture({ block, imageInfo }: EditedImage): void {
    const { selection } = this.kivo.editor
    // Acts only if the selection is still on this very image, so a user who has already selected
    // something else is not disturbed.
    const isSelected =
      block.isContent() && selection.selectedImageIn(block)?.start === imageInfo.token.range.start
    if (isSelected && !selection.image?.domNode?.closest('.pk-image-success')) selection.leaveObject()
  }

  /**
   * An image that nobody has chosen would stay in the text as marks without a picture. Who has gone on elsewhere keeps the
   * caret there.
   */
  private takeBack(image: EditedImage, inserted: Insertion): void {
    // Cleared first, so that a further hide cannot take back the same insertion twice.
    image.inserted = null
    const { kivo } = this
    const { transactions } = kivo.editor
    if (kivo.isReadOnly) return
    // Selection and document are read before the text changes, since both are needed afterwards to
    // carry the selection over.
    const selection = kivo.getSelectionState()
    const before = transactions.candidateState
    // Undo is right only while nothing has changed since the insertion and no transaction is open;
    // otherwise it would revert someone's later edit, and the image is reduced to its description
    // instead.
    if (inserted.records === before && !transactions.isActive) kivo.undo()
    else this.leaveDescription(image)
    // If the selection is the same as at the insertion, the user has not gone on elsewhere, and
    // the caret stays where the undo or the edit put it.
    if (equalSelections(selection, inserted.selection) || !selection) return
    const followed = followSelection(selection, before, transactions.candidateState)
    keepOutsideFocus(kivo.domNode, () => kivo.setSelection(followed))
  }

  private leaveDescription({ block, imageInfo }: EditedImage): void {
    const token = tokenNow(block, imageInfo)
    if (token?.type !== 'image' || !holdsSource(block, token)) return
    const { alt, backlash, range } = token
    const description = alt + backlash.first
    this.kivo.transact(() => {
      // The description replaces the whole image and is then selected: with "![cat](a.png)" at 4,
      // "cat" remains and the selection runs from 4 to 7.
      block.edit({ ...range, insert: description })
      block.setCursor(range.start, range.start + description.length, true)
    })
  }

  private render(): void {
    // The inputs are about to be replaced, and an open suggestion list refers to one of them.
    this.closeSuggestions()
    const body = this.tab === 'select' ? this.renderSelectTab() : this.renderLinkTab()
    const panel = element('div', '', [this.renderTabs(), element('div', 'image-select-body', body)])
    this.container.replaceChildren(group('dialog', this.t('Edit Image'), panel))
    // The link tab has a source field, which gets the focus with its text selected, so typing
    // replaces it. The other tab has none, and there the first button is focused.
    const source = this.container.querySelector<HTMLInputElement>('input.src')
    const first = source ?? this.container.querySelector('button')
    first?.focus({ preventScroll: true })
    source?.select()
  }

  private renderTabs(): HTMLElement {
    const tabs = TABS.map(([tab, key]) => {
      const label = this.t(key)
      const made = element('li', tab === this.tab ? 'active' : '', [label])
      made.ariaSelected = String(tab === this.tab)
      return control(made, 'tab', label, () => {
        this.tab = tab
        this.render()
      })
    })
    return group('tablist', this.t('Edit Image'), element('ul', 'header', tabs))
  }

  private renderSelectTab(): HTMLElement[] {
    return [
      textButton('role-button select', this.t('Choose Image'), () => this.chooseFile()),
      element('span', 'description', [this.t('Choose image from your computer.')]),
    ]
  }

  private renderLinkTab(): HTMLElement[] {
    const names = this.isFullMode ? (['alt', 'src', 'title'] as const) : (['src'] as const)
    const mode = textButton('mode', `${this.t(this.isFullMode ? 'simple mode' : 'full mode')}.`, () => {
      // Rendering makes new inputs, but what was typed is kept because each input writes into
      // this.fields as it changes.
      this.isFullMode = !this.isFullMode
      this.render()
    })
    const inputs = names.map((name) => this.renderField(name))
    return [
      element('div', 'input-container', inputs),
      textButton('role-button link', this.t('Embed Image'), () => this.confirm(this.fields)),
      element('span', 'description', [`${this.t('Paste web image or local image path. Use')} `, mode]),
    ]
  }

  private renderField(name: keyof Fields): HTMLElement {
    const label = this.t(PLACEHOLDERS[name])
    const field = textField(name, label)
    field.placeholder = label
    field.value = this.fields[name]
    field.addEventListener('input', () => {
      this.fields[name] = field.value
      if (name === 'src') void this.suggestPaths(field)
    })
    field.addEventListener('blur', () => this.closeSuggestions())
    field.addEventListener('keydown', (event) => this.press(event))
    return field
  }

  private press(event: KeyboardEvent): void {
    // An open suggestion list gets the key first, so its Enter takes a path and does not confirm
    // the form. Enter during a composition is left to the input method.
    if (!this.pathPicker?.handleKey(event)) {
      if (event.key !== 'Enter' || isComposingKey(event)) return
      this.confirm(this.fields)
    }
    // The key must not go on to the text, which may have the focus by now.
    event.preventDefault()
    event.stopPropagation()
  }

  /**
   * Found among the floats shown right now, so the result is undefined while no suggestions are
   * open.
   */
  private get pathPicker(): ImagePathPicker | undefined {
    return [...this.kivo.ui.shownFloat].find((tool) => tool instanceof ImagePathPicker)
  }

  private closeSuggestions(): void {
    // Raising the counter makes a pending request outdated; without it, a late answer would open
    // the list again after it was closed.
    this.autoCompleteSeq++
    this.pathPicker?.hide()
  }

  private async suggestPaths(field: HTMLInputElement): Promise<void> {
    const request = ++this.autoCompleteSeq
    this.pathPicker?.followTyping()
    // An empty field, or a host that offers no completion, gives an empty list, which is emitted
    // like any other.
    const list = (field.value && (await this.host.imagePathAutoComplete?.(field.value))) || []
    // If request 3 is still waiting when a key starts request 4, the answer to 3 is dropped here,
    // whichever arrives first.
    if (request !== this.autoCompleteSeq) return
    const cb = ({ text }: PathSuggestion): void => {
      // Replaces what follows the last slash: "img/ca" with "cat.png" becomes "img/cat.png". The
      // replacement is a function, so a "$" in a file name is taken literally.
      field.value = field.value.replace(/[^/\\]*$/, () => text)
      // Setting a value from code fires no input event, so the shared field has to be updated by
      // hand.
      this.fields.src = field.value
      field.focus({ preventScroll: true })
      // A suggestion that ends in a slash is a folder, so completion goes on inside it; any other
      // ends the search.
      if (/[/\\]$/.test(text)) void this.suggestPaths(field)
      else this.closeSuggestions()
    }
    this.kivo.eventCenter.emit('kivo-image-picker', { reference: field, list, cb })
  }

  private async chooseFile(): Promise<void> {
    const { image, host } = this
    if (!host.imagePathPicker) return log.warn('You need to add a imagePathPicker option')
    const src = await host.imagePathPicker()
    // The user may take long to choose. If the float has been opened for another image meanwhile,
    // the path must not go to that one.
    if (image === this.image) this.confirm({ ...this.fields, src })
  }

  private confirm(fields: Fields): void {
    const { image } = this
    // Without a source there is nothing to embed; hide then takes back the image if it was
    // inserted for this form.
    if (!fields.src || !image) {
      this.hide()
      return
    }
    // The image is now accepted. This must precede hide, which would otherwise undo the insertion.
    image.inserted = null
    const { block, imageInfo } = image
    const token = tokenNow(block, imageInfo)
    if (token && holdsSource(block, token)) this.write(block, { ...imageInfo, token }, fields)
    this.hide()
  }

  private write(block: Format, imageInfo: ImageInfo, fields: Fields): void {
    const { kivo } = this
    const { imageAction } = this.host
    const replace = ([alt = '']: readonly string[]): void => {
      // The text behind the image does not change, so its length gives the new end: with 20
      // characters and an image ending at 12, 8 follow; if the text grows to 27, the caret goes to
      // 19.
      const following = block.text.length - imageInfo.token.range.end
      block.replaceImage(imageInfo, { ...fields, alt })
      const end = block.text.length - following
      block.setCursor(end, end, true)
    }
    const before = editableImageAttributes(imageInfo)
    const isChanged = fields.alt !== before.alt || fields.title !== before.title
    // Only its words are new, so the picture stays where it is.
    const isDescribed = isChanged && fields.src === before.src.replace(FILE_SCHEME, '')
    // The host's action gets sources that are not URLs. An image whose description or title alone
    // has changed is not stored again.
    if (imageAction && !isDescribed && !URL_REG.test(fields.src)) {
      // A copy, because this.fields can change while the upload is still running.
      const image = { ...fields }
      const store = (): Promise<string> =>
        imageAction(image).catch((error: unknown) => {
          log.warn(`Unexpected error on image action: ${error}`)
          return ''
        })
      void kivo.editor.clipboard.images.upload([image], replace, store)
      return
    }
    // When nothing has changed, no transaction is made and the text stays untouched.
    if (isChanged || fields.src !== before.src) kivo.transact(() => replace([fields.alt]))
  }
}
