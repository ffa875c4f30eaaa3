/*
 * Offers a heading's link for copying but writes nothing to the clipboard itself. Pressing the
 * button emits an event with the heading's key, its anchor and a callback, and the feedback
 * appears once a listener calls that back with the outcome.
 */
import type { Engine } from '../../engine'
import { showCopyFeedback } from '../copyFeedback'
import { anchorOfHeading } from '../documentAnchors'
import { stableSlug } from '../tableOfContents'
import { HeadingButton } from './headingButton'

const ICON = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40" viewBox="0 0 20 20" fill="none" stroke="#888c93" ' +
    'stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round">' +
    '<path d="M8.5 11.5a3 3 0 0 0 4.3 0l3-3a3 3 0 0 0-4.3-4.3l-1 1"/>' +
    '<path d="M11.5 8.5a3 3 0 0 0-4.3 0l-3 3a3 3 0 0 0 4.3 4.3l1-1"/></svg>',
)}`

/** Asks the host to copy a link to the heading. */
export class HeadingCopyLink extends HeadingButton {
  static readonly blockName = 'heading-copy-link'

  constructor(kivo: Engine) {
    super(kivo, 'i', 'pk-copy-header-link')
  }

  protected get initialLabel(): string {
    return this.kivo.i18n.t('Copy anchor link to this heading')
  }

  protected createIcon(): HTMLElement {
    const icon = document.createElement('img')
    icon.className = 'pk-icon-inner'
    icon.alt = ''
    icon.src = ICON
    return icon
  }

  protected activate(): void {
    const { kivo, parent, domNode } = this
    // Key and anchor are both derived from the heading, so a detached button emits nothing.
    if (!parent) return
    // The label is read when the answer comes, so it is in the language that i18n has by then.
    const onCopied = (ok: boolean): void => showCopyFeedback(domNode, ok, this.initialLabel, kivo.i18n)
    kivo.eventCenter.emit('heading-copy-link', {
      key: stableSlug(parent),
      anchor: anchorOfHeading(kivo, parent),
      onCopied,
    })
  }
}
