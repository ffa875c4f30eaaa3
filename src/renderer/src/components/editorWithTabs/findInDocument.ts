import { CLASS_NAMES, type Kivo } from 'kivo'
import { subscribe } from '../../bus'
import { holdPlace, TYPEWRITER_LINE } from '../../services/documentView/caret'
import { animatedScrollTo } from '../../services/documentView/scroll'
import { useEditorStore } from '../../store/editor'
import { together } from '../../util'
import type { RenderedEditor } from './renderedEditor'

type Search = ReturnType<Kivo['search']>

/** A match is in plain view so many pixels from the edges of the view, and below the find bar. */
const EDGE = 20
const BELOW_BAR = 16

const findBar = () => document.querySelector('.search-bar:not(.pk-editor *)')

/** Does what the find bar asks for, and keeps the tab's count of the matches up to date. */
export function findInDocument(editor: RenderedEditor): () => void {
  const { engine, container } = editor
  const store = useEditorStore()

  const report = ({ index, matches, value, isCutShort }: Search) =>
    store.SEARCH({ index, count: matches.length, value, isCutShort })
  /** The matches of an expression come a moment later, and "search-refreshed" reports them. */
  const show = (search: Search | undefined) => {
    if (search?.waiting) void search.waiting.then(() => scrollToMatch(container, search))
    else if (search) {
      report(search)
      scrollToMatch(container, search)
    }
  }

  return together([
    engine.on('search-refreshed', (search) => editor.isHidden || report(search)),
    editor.command('searchValue', ({ value, opt, isShown }) => {
      const search = engine.search(value, opt)
      if (isShown ?? opt.selectHighlight) show(search)
      else if (!search.waiting) report(search)
    }),
    editor.command('replaceValue', ({ value, opt }) => {
      const search = engine.replace(value, { ...opt, fromSelection: true })
      // Whoever replaces all stays where they are.
      if (opt?.isSingle) show(search)
    }),
    editor.command('find-action', (direction) => show(engine.find(direction))),
    editor.command('search-focus-editor', () => editor.focus()),
    editor.command('search-visibility', (isVisible) => {
      const { activeElement, body } = document
      // A button that has nothing left to do loses the focus to the page.
      const hadFocus = activeElement === body || findBar()?.contains(activeElement)
      engine.setSearchVisible(isVisible)
      if (!isVisible) takeRoom(container)
      if (!isVisible && hadFocus) editor.focus()
    }),
    subscribe('source-takeover', () => engine.setSearchVisible(false)),
  ])
}

/** A match that is in plain view does not move it. Far texts may still have the marks of an earlier search. */
function scrollToMatch(container: HTMLElement, { matches, index }: Search): void {
  const text = matches[index]?.block.domNode
  const match = () => text?.querySelector(`.${CLASS_NAMES.PK_HIGHLIGHT}`)
  const mark = match()
  if (!mark) return
  const { scrollTop } = container
  // A wide table and code scroll by themselves. How far the page does is decided below.
  mark.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' })
  animatedScrollTo(container, scrollTop, 0)
  const found = mark.getBoundingClientRect()
  const view = container.getBoundingClientRect()
  const top = Math.max(view.top + EDGE, (findBar()?.getBoundingClientRect().bottom ?? 0) + BELOW_BAR)
  const bottom = view.bottom - EDGE
  giveRoom(container, top - found.top)
  const isInView = found.top >= top && found.bottom <= bottom
  const line = isInView ? found.top : Math.min(TYPEWRITER_LINE, (top + bottom) / 2)
  void holdPlace(container, line, () => match()?.getBoundingClientRect().top ?? null)
}

/** There is nothing above the first lines that could come into view: the page moves down where the bar would cover them. */
function giveRoom(container: HTMLElement, covered: number): void {
  const lacking = covered - container.scrollTop
  if (lacking > 0) container.style.paddingTop = `${roomIn(container) + lacking}px`
}

/** Where somebody reads further down, the text stays in its place. */
function takeRoom(container: HTMLElement): void {
  const room = roomIn(container)
  container.style.paddingTop = ''
  container.scrollTop -= room
}

const roomIn = ({ style }: HTMLElement): number => Number.parseFloat(style.paddingTop) || 0
