import { type FormatClick, headingElement } from 'kivo'
import { emitter } from '../../bus'
import { send } from '../../messages'
import { holdPlace, TYPEWRITER_LINE } from '../../services/documentView/caret'
import { animatedScrollTo } from '../../services/documentView/scroll'
import { useEditorStore } from '../../store/editor'
import { together } from '../../util'
import type { RenderedEditor } from './renderedEditor'

/** Where a heading that is jumped to comes to stand below the upper edge of the view, in pixels. */
const HEADING_PLACE = 24
/** In milliseconds. */
const JUMP = 300

/** Jumps to what the outline or a link in the document names; every other link is opened by the main process. */
export function followLinks({ engine, container, command }: RenderedEditor): () => void {
  const editor = useEditorStore()

  const follow = ({ formatType, data }: FormatClick) => {
    if (formatType === 'link') openLink(data)
  }

  const reveal = (target: Element | null | undefined, wanted: number) => {
    if (!target) return
    engine.goToElement(target)
    const place = () => target.getBoundingClientRect().top - container.getBoundingClientRect().top
    animatedScrollTo(container, container.scrollTop + place() - wanted, JUMP, () => {
      void holdPlace(container, wanted, () => (target.isConnected ? place() : null))
    })
  }

  const jumpToAnchor = (anchor: string) => {
    const target = engine.findAnchor(anchor)
    const isHeading = target?.matches('h1, h2, h3, h4, h5, h6')
    reveal(target, isHeading ? HEADING_PLACE : TYPEWRITER_LINE - container.getBoundingClientRect().top)
  }

  /** Just after the blocks were made anew, the outline knows a heading only by its place. */
  const jumpToHeading = (slug: string) => {
    const headings = engine.getTOC()
    const isMeant = (item: { readonly slug: string }) => item.slug === slug
    const heading = headings.find(isMeant) ?? headings[editor.listToc.findIndex(isMeant)]
    reveal(heading && headingElement(heading), HEADING_PLACE)
    // The last headings of a document cannot come to the top of the view.
    if (heading) editor.SET_ACTIVE_HEADING(slug)
  }

  return together([
    engine.on('format-click', follow),
    command('scroll-to-anchor', jumpToAnchor),
    command('scroll-to-header', jumpToHeading),
  ])
}

interface ClickedLink {
  readonly href: string | null
  readonly raw?: string
  readonly text?: string
}

export function openLink({ href, raw, text }: ClickedLink): void {
  if (!href) return
  if (href.startsWith('#')) {
    emitter.emit('scroll-to-anchor', href.slice(1))
    return
  }
  const readOnly = useEditorStore().currentFile?.readOnly ? { readOnly: true } : {}
  const data = { href: addressAsWritten(href, raw), text }
  send('lv::format-link-click', { data, dirname: globalThis.DIRNAME, ...readOnly })
}

/** In Markdown an address with a blank stands between brackets, which the engine has taken away. HTML has none. */
function addressAsWritten(href: string, raw = '<'): string {
  return /\s/.test(href) && !raw.startsWith('<') ? `<${href}>` : href
}
