import { CLASS_NAMES, headingElement, roughTopOf, type SelectionChange, type TocItem } from 'kivo'
import { watch } from 'vue'
import { subscribe } from '../../bus'
import { caretTop } from '../../services/documentView/caret'
import { useEditorStore } from '../../store/editor'
import { together } from '../../util'
import { findActiveHeadingSlug, SCROLL_PROBE } from './findActiveHeading'
import type { RenderedEditor } from './renderedEditor'

/** In pixels: the caret of a heading with a tight line begins above the heading. */
const INTO_CARET = 8

const ACTS = ['wheel', 'pointerdown', 'keydown'] as const

/** Reports the selection to the menus and the statistics. While the source is shown, nothing can be formatted. */
export function reportSelection(editor: RenderedEditor): () => void {
  const { engine } = editor
  const store = useEditorStore()
  // A reader selects what is seen, without the marks of the syntax.
  const selectedText = () =>
    engine.isReadOnly && !engine.editor.selection.isPartial
      ? String(getSelection())
      : engine.editor.clipboard.getClipboardData().text

  const report = ({ selection }: Pick<SelectionChange, 'selection'>) => {
    if (editor.isHidden) return
    const isEmpty = selection?.kind === 'text' ? selection.context.isCollapsed : selection?.kind !== 'table'
    if (!engine.isReadOnly) store.SET_SELECTION_WORD_COUNT(isEmpty ? null : selectedText)
    store.SELECTION_CHANGE(selection, engine.editor.shownState[0]?.name === 'frontmatter')
    store.SELECTION_FORMATS(selection?.kind === 'text' ? selection.context.formats : [])
  }
  const countForReader = () => {
    const { anchorNode = null, isCollapsed } = (engine.isReadOnly && getSelection()) || {}
    if (engine.domNode.contains(anchorNode)) store.SET_SELECTION_WORD_COUNT(isCollapsed ? null : selectedText)
  }
  const enableMenus = () => {
    store.SET_FORMAT_MENUS_ENABLED(true)
    report({ selection: engine.getSelection() })
  }

  document.addEventListener('selectionchange', countForReader)
  enableMenus()
  return together([
    engine.on('selection-change', report),
    subscribe('source-takeover', () => store.SET_FORMAT_MENUS_ENABLED(false)),
    subscribe('file-changed', ({ reason }) => reason && enableMenus()),
    watch(
      () => store.currentFile?.id,
      () => editor.isHidden || store.SET_SELECTION_WORD_COUNT(null),
      { flush: 'sync' },
    ),
    () => {
      document.removeEventListener('selectionchange', countForReader)
      store.SET_SELECTION_WORD_COUNT(null)
    },
  ])
}

/** The outline marks the heading above the caret, or above the top of the view when that moved last. */
export function followActiveHeading(editor: RenderedEditor): () => void {
  const { engine, container } = editor
  const store = useEditorStore()
  const atTop = () => container.getBoundingClientRect().top + SCROLL_PROBE
  const atCaret = () => {
    // While the find bar has the focus, the page has no caret in the document.
    const top = caretTop(container) ?? engine.editor.selection.focusBlock?.domNode.getBoundingClientRect().top
    return top === undefined ? null : top + INTO_CARET
  }
  let lineOf: () => number | null = atTop
  /** What moves the view: the user, the caret that it follows, or a jump, whose aim stays marked until the user goes on. */
  let mover: 'user' | 'caret' | 'jump' = 'user'
  let frame = 0

  /** Once per frame: measuring the headings forces a layout. */
  const update = (source = lineOf) => {
    lineOf = source
    if (editor.isHidden || store.listToc.length === 0) return
    frame ||= requestAnimationFrame(() => {
      frame = 0
      const line = editor.isHidden || mover === 'jump' ? null : lineOf()
      if (line === null) return
      store.SET_ACTIVE_HEADING(findActiveHeadingSlug(store.listToc, (item) => topOf(item, line), line))
    })
  }
  const scrolled = () => update(mover === 'caret' && !engine.isReadOnly ? atCaret : atTop)
  const act = ({ type }: Event) => {
    mover = type === 'keydown' ? 'caret' : 'user'
  }
  let caretBlock: unknown = null
  const caretMoved = ({ docChanged }: SelectionChange) => {
    const block = engine.editor.selection.focusBlock
    const isTyping = docChanged && block === caretBlock && lineOf === atCaret
    caretBlock = block
    if (!engine.isReadOnly && !isTyping) update(atCaret)
  }

  container.addEventListener('scroll', scrolled, { passive: true })
  for (const type of ACTS) container.addEventListener(type, act, { capture: true, passive: true })
  return together([
    subscribe('scroll-to-header', () => {
      mover = 'jump'
    }),
    // A link puts the caret where it leads.
    subscribe('scroll-to-anchor', () => {
      mover = 'caret'
    }),
    subscribe('file-changed', () => {
      mover = 'user'
    }),
    engine.on('selection-change', caretMoved),
    watch(
      () => store.listToc,
      () => update(),
    ),
    () => {
      container.removeEventListener('scroll', scrolled)
      for (const type of ACTS) container.removeEventListener(type, act, true)
      cancelAnimationFrame(frame)
    },
  ])
}

function topOf(item: TocItem, line: number): number | null {
  const heading = headingElement(item)
  return heading && !heading.classList.contains(CLASS_NAMES.PK_FOLDED_CONTENT)
    ? roughTopOf(heading, line)
    : null
}
