import { element } from './element'
import printStyle from './print.css?inline'
import { loadPrintFonts } from './printFonts'

/** A picture that has not come by then is left out. */
const PICTURE_LIMIT_MS = 20_000

/** What the window prints instead of itself. On the screen nothing of it shows, and none of its styles applies. */
export class MarkdownPrint {
  readonly #container = element('article', 'print-container')
  readonly #listening = new AbortController()

  /** Takes the page's content. Resolves when it is ready to be printed, with the pictures that could not be loaded. */
  async renderMarkdown(page: Document): Promise<string[]> {
    const container = this.#container
    container.hidden = true
    if (page.dir) container.dir = page.dir
    const styles = [element('style', '', printStyle), ...page.head.querySelectorAll('style')]
    container.append(...styles, ...page.body.childNodes)
    for (const style of container.querySelectorAll('style')) style.media = 'print'
    openDetails(container)
    // Links and the markers of drawings find the first element of an id, and the editor may have the same ones.
    document.body.prepend(container)
    const sheets = styles.flatMap(({ sheet }) => sheet ?? [])
    const [missing, removeFonts] = await Promise.all([loadPictures(container), loadPrintFonts(sheets)])
    this.#listening.signal.addEventListener('abort', removeFonts)
    this.#followPrinting(page.title)
    return missing
  }

  clearup(): void {
    this.#listening.abort()
    this.#container.remove()
  }

  #followPrinting(title: string): void {
    const { signal } = this.#listening
    let windowTitle = ''
    const begin = () => {
      keepWindowStylesOnScreen(this.#container)
      // It becomes the title of a PDF, and the name of a print job.
      windowTitle = document.title
      document.title = title || windowTitle
    }
    const end = () => {
      if (document.title === title) document.title = windowTitle
    }
    window.addEventListener('beforeprint', begin, { signal })
    window.addEventListener('afterprint', end, { signal })
  }
}

/** Neither the theme nor the user's own sheet for the editor reaches the paper. The window itself is never printed. */
function keepWindowStylesOnScreen(container: Element): void {
  for (const { ownerNode, media } of document.styleSheets)
    if (media.length === 0 && !container.contains(ownerNode)) media.appendMedium('screen')
}

/** Paper cannot be clicked. */
function openDetails(container: Element): void {
  for (const details of container.querySelectorAll('details')) {
    // Of those with the same name only one can be open.
    details.removeAttribute('name')
    details.open = true
  }
}

async function loadPictures(container: Element): Promise<string[]> {
  const images = [...container.querySelectorAll<HTMLImageElement>('img[src]')]
  const limit = AbortSignal.timeout(PICTURE_LIMIT_MS)
  const timeUp = new Promise((resolve) => limit.addEventListener('abort', resolve))
  await Promise.race([Promise.all(images.map(settled)), timeUp])
  const missing = images.filter((image) => !image.complete || image.naturalWidth === 0)
  return [...new Set(missing.map((image) => image.getAttribute('src') ?? ''))]
}

function settled(image: HTMLImageElement): Promise<unknown> {
  image.loading = 'eager'
  return new Promise((resolve) => {
    if (image.complete) resolve(undefined)
    image.addEventListener('load', resolve)
    image.addEventListener('error', resolve)
  })
}
