import type { Kivo } from 'kivo'
import { emitter } from '../../bus'
import { send } from '../../messages'
import { useEditorStore } from '../../store/editor'
import { together } from '../../util'
import { holdPlace } from '../../util/caret'
import { animatedScrollTo } from '../../util/scroll'
import type { RenderedEditor } from './renderedEditor'

interface Click {
  readonly formatType: 'link' | 'image'
  /** A link that must not be followed has no address. */
  readonly data: { readonly href: string | null; readonly text?: string }
}

/** Where the target of a jump comes to stand below the upper edge of the view, in pixels. */
const HEADING_PLACE = 24
const ELEMENT_PLACE = 320
/** In milliseconds. */
const JUMP = 300

/** Jumps to what a link in the document names; every other link is opened by the main process. */
export function followLinks({ engine, container }: RenderedEditor): () => void {
  const editor = useEditorStore()

  const follow = ({ formatType, data: { href, text } }: Click) => {
    if (formatType !== 'link' || !href) return
    if (href.startsWith('#')) return emitter.emit('scroll-to-anchor', href.slice(1))
    const readOnly = editor.currentFile?.readOnly ? { readOnly: true } : {}
    send('lv::format-link-click', { data: { href, text }, dirname: globalThis.DIRNAME, ...readOnly })
  }

  const jump = (anchor: string) => {
    const name = decoded(anchor)
    if (!name) return
    const heading = findHeading(engine, name)
    const target = heading ?? container.querySelector(`#${CSS.escape(name)}`)
    if (!target) return
    engine.revealElement(target)
    const wanted = heading ? HEADING_PLACE : ELEMENT_PLACE
    const place = () => target.getBoundingClientRect().top - container.getBoundingClientRect().top
    animatedScrollTo(container, container.scrollTop + place() - wanted, JUMP, () => {
      void holdPlace(container, wanted, place)
    })
  }

  engine.on('format-click', follow)
  return together([emitter.on('scroll-to-anchor', jump), () => engine.off('format-click', follow)])
}

function decoded(anchor: string): string {
  try {
    return decodeURIComponent(anchor)
  } catch {
    return anchor
  }
}

function findHeading(engine: Kivo, name: string): Element | undefined {
  const index = engine.getTOC().findIndex(({ githubSlug }) => githubSlug === name)
  return [...engine.domNode.querySelectorAll('.pk-group > :is(h1, h2, h3, h4, h5, h6)')][index]
}
