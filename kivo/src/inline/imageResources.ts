import { type LoadedImage, loadImage } from '../utils/image'
import { getUniqueId } from '../utils/uniqueId'

const UPLOAD_PREFIX = 'loading-'

/** Milliseconds after which a source that failed is tried again, when its image is drawn anew. */
const PATIENCE = 5000

/** What is known of the images that the document shows. Each source is loaded once, however often it appears. */
export class ImageResources {
  private readonly loaded = new Map<string, LoadedImage>()
  /** The time of each source's last failure. */
  private readonly failed = new Map<string, number>()
  private readonly pending = new Map<string, Promise<LoadedImage | null | undefined>>()
  private readonly previews = new Map<string, string>()
  private readonly uploads = new Set<string>()
  /** Raised when all is forgotten: what was asked for before no longer counts. */
  private generation = 0

  /** `onRecovered` is called when a source has been loaded that had failed before. */
  constructor(private readonly onRecovered: () => void = () => {}) {}

  /** What is known already: an image, or null when its source has just failed. */
  get(source: string): LoadedImage | null | undefined {
    const failedAt = this.failed.get(source) ?? -Infinity
    return performance.now() - failedAt < PATIENCE ? null : this.loaded.get(source)
  }

  /** Whether a source could not be loaded the last time. */
  hasFailed(source: string): boolean {
    return this.failed.has(source)
  }

  /** The image; null when it cannot be loaded, undefined when the sources were forgotten meanwhile. */
  request(source: string, detectContentType = false): Promise<LoadedImage | null | undefined> {
    const known = this.get(source)
    if (known !== undefined) return Promise.resolve(known)
    const request = this.pending.get(source) ?? this.load(source, detectContentType)
    this.pending.set(source, request)
    return request
  }

  /** What to show for a source, or for an upload, until the real image is there. */
  getPreview(source: string): string | undefined {
    return this.previews.get(source)
  }

  setPreview(source: string, preview: string): void {
    this.previews.set(source, preview)
  }

  /** The alt text under which an image stands in the document while it is being stored; `endUpload` ends that. */
  startUpload(): string {
    const id = `${UPLOAD_PREFIX}${getUniqueId()}`
    this.uploads.add(id)
    return id
  }

  endUpload(id: string): void {
    this.uploads.delete(id)
    this.previews.delete(id)
  }

  isUploading(alt: string): boolean {
    return this.uploads.has(alt)
  }

  /** Forgets the images, so that changed files are read again. */
  invalidate(): void {
    this.generation++
    this.loaded.clear()
    this.failed.clear()
    this.pending.clear()
    this.previews.clear()
  }

  private async load(source: string, detectContentType: boolean): Promise<LoadedImage | null | undefined> {
    const { generation } = this
    const image = await loadImage(freshAddress(source), detectContentType).catch(() => null)
    if (generation !== this.generation) return undefined
    this.pending.delete(source)
    this.previews.delete(source)
    if (image) this.loaded.set(source, image)
    else this.failed.set(source, performance.now())
    if (image && this.failed.delete(source)) this.onRecovered()
    return image
  }
}

/** The browser caches a file address; another address for the same file reads it again. */
function freshAddress(source: string): string {
  if (!/^file:\/\//i.test(source)) return source
  return `${source}${source.includes('?') ? '&' : '?'}pkcache=${getUniqueId()}`
}
