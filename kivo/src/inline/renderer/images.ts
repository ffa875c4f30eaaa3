import { CLASS_NAMES } from '../../config/classNames'
import { getImageSrc, type LoadedImage, usesDefaultObjectSize } from '../../utils/image'
import { getUniqueId } from '../../utils/uniqueId'
import type { ImageResources } from '../imageResources'
import { normalizeReferenceLabel } from '../references'
import type { HtmlTagToken, ImageToken, ReferenceImageToken } from '../token'
import type { Drawing } from './drawing'
import { element } from './element'
import { BROKEN_IMAGE_ICON, DELETE_ICON, IMAGE_ICON, renderIcon } from './icons'

/** Below this many pixels on one side, the tools of an image would cover it. */
const SMALL = 100

interface ImageAttributes {
  readonly src?: string
  readonly alt?: string
  readonly title?: string
  readonly width?: string
  readonly height?: string
  readonly 'data-align'?: string
}

type PictureToken = ImageToken | HtmlTagToken

/** The picture, or its source while the caret stands in it. */
export const image = (token: PictureToken, drawing: Drawing): HTMLElement =>
  isShownAsSource(token, drawing) ? imageSource(token, drawing) : framedPicture(token, drawing)

export const isShownAsSource = ({ range }: PictureToken, drawing: Drawing): boolean =>
  !drawing.settings.isReading && (drawing.holdsCaret(range) || drawing.matchesIn(range).length > 0)

function imageSource({ range, raw }: PictureToken, drawing: Drawing): HTMLElement {
  const className = `${CLASS_NAMES.PK_GRAY} ${CLASS_NAMES.PK_IMAGE_SOURCE}`
  const source = element('span', className, drawing.source(range.start, range.end))
  source.dataset.raw = raw
  return source
}

/** A picture with what belongs to it. The caret cannot enter it; its source stands in it, hidden. */
function framedPicture({ raw, range, attrs }: PictureToken, drawing: Drawing): HTMLElement {
  const { selectedImage, translate } = drawing.settings
  const container = element('span', CLASS_NAMES.PK_IMAGE_CONTAINER)
  if (attrs.title) container.dataset.title = attrs.title
  const frame = element('span', CLASS_NAMES.PK_INLINE_IMAGE, [
    drawing.mark(CLASS_NAMES.PK_HIDE, range.start, range.end),
    renderIcon('pk-image-icon-success', IMAGE_ICON),
    renderIcon('pk-image-icon-fail', BROKEN_IMAGE_ICON),
    renderIcon('pk-image-icon-close', DELETE_ICON),
    container,
  ])
  frame.id = getUniqueId()
  frame.contentEditable = 'false'
  frame.dataset.raw = raw
  frame.setAttribute('empty-text', translate('Click to add an image'))
  frame.setAttribute('fail-text', translate('Load image failed'))
  if (selectedImage?.start === range.start && selectedImage.end === range.end)
    frame.classList.add(CLASS_NAMES.PK_INLINE_IMAGE_SELECTED)
  fillFrame(frame, container, attrs, drawing.settings.images)
  return frame
}

/** Shows the picture, now or when it has been loaded. */
function fillFrame(
  frame: HTMLElement,
  container: HTMLElement,
  attributes: ImageAttributes,
  images: ImageResources,
): void {
  const { alt = '', 'data-align': align = '' } = attributes
  if (/^(?:left|center|right)$/.test(align)) frame.classList.add(align)
  const isUploading = images.isUploading(alt)
  if (isUploading) {
    frame.classList.add(CLASS_NAMES.PK_IMAGE_UPLOADING)
    frame.dataset.id = alt
  }
  const show = (loaded: ShownImage | null): void => {
    frame.classList.add(loaded ? CLASS_NAMES.PK_IMAGE_SUCCESS : CLASS_NAMES.PK_IMAGE_FAIL)
    if (!loaded) return
    const { width = Infinity, height = Infinity } = loaded
    if (Math.min(width, height) < SMALL) frame.classList.add(CLASS_NAMES.PK_SMALL_IMAGE)
    container.append(picture(loaded, attributes))
  }

  const { src, isUnknownType } = getImageSrc(attributes.src ?? '')
  const preview = (isUploading && images.getPreview(alt)) || images.getPreview(src)
  const known = preview ? { url: preview } : images.get(src)
  if (!src && !preview) frame.classList.add(CLASS_NAMES.PK_EMPTY_IMAGE)
  else if (known !== undefined) show(known)
  else if (images.hasFailed(src)) {
    // Tried again in silence: the text must not jump each time.
    show(null)
    void images.request(src, isUnknownType)
  } else {
    frame.classList.add(CLASS_NAMES.PK_IMAGE_LOADING)
    load(frame, src, isUnknownType, images).then((loaded) => {
      if (loaded === undefined) return
      frame.classList.remove(CLASS_NAMES.PK_IMAGE_LOADING)
      show(loaded)
    })
  }
}

/**
 * Loads the picture that `element` will show. Until then, no element that looks like it can stand in its place: that one may
 * wait for a picture that has been forgotten.
 */
async function load(
  element: HTMLElement,
  src: string,
  isUnknownType: boolean,
  images: ImageResources,
): Promise<LoadedImage | null | undefined> {
  element.dataset.request = getUniqueId()
  const loaded = await images.request(src, isUnknownType)
  delete element.dataset.request
  return loaded
}

type ShownImage = Pick<LoadedImage, 'url'> & Partial<LoadedImage>

function picture({ url, width, height }: ShownImage, attributes: ImageAttributes): HTMLImageElement {
  const made = document.createElement('img')
  // A text that is drawn anew must not show without its images for a moment.
  made.decoding = 'sync'
  made.src = url
  for (const name of ['alt', 'title', 'width', 'height'] as const) {
    const value = attributes[name]
    if (value) made.setAttribute(name, value)
  }
  const hasOwnSize = attributes.width || attributes.height
  if (!hasOwnSize && usesDefaultObjectSize(width, height)) made.style.width = `${width}px`
  return made
}

/** `![description][label]`: the source with the image behind it, which hides the source once it is there. */
export function referenceImage(
  { range, label, attrs }: ReferenceImageToken,
  drawing: Drawing,
): HTMLElement[] {
  const { images, references } = drawing.settings
  const reference = references.get(normalizeReferenceLabel(label))
  const { src, isUnknownType } = getImageSrc(reference?.href ?? '')
  const source = element('span', '', drawing.source(range.start, range.end))
  const whole = element('span', '', [source])
  whole.dataset.marks = drawing.markClass(range)

  const show = (loaded: LoadedImage | null | undefined): void => {
    // By the time an image has been loaded, the caret may have come or gone.
    const state = loaded ? whole.dataset.marks : CLASS_NAMES.PK_IMAGE_FAIL
    source.className = `${CLASS_NAMES.PK_IMAGE_MARKED_TEXT} ${CLASS_NAMES.PK_OUTPUT_REMOVE} ${state}`
    if (!loaded) return
    const shown = picture(loaded, { alt: attrs.alt, title: reference?.title ?? '' })
    shown.className = CLASS_NAMES.PK_COPY_REMOVE
    whole.append(shown)
  }
  const known = images.get(src)
  show(known)
  if (src && known === undefined) load(whole, src, isUnknownType, images).then(show)
  return [whole]
}
