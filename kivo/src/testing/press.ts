import { expect } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { CLASS_NAMES } from '../config/classNames'
import type { KivoOptions } from '../config/options'
import { getTextContent } from '../inline/pagePosition'
import type { Kivo } from '../kivo'
import { getBlock } from '../page/getBlock'
import type { BlockState } from '../state/blockState'
import { namespace } from '../utils/logger'
import { readWithCaret, writeWithCaret } from './caretInMarkdown'
import { openEditor, treeState } from './editor'
import { textsOf } from './mouse'

/** "Enter", "Shift+Tab", "Control+z" and the like; the last part is the key. */
const KEY = /^(?:(?:Shift|Control|Alt|Meta)\+)*(?:\w+|.)$/

/**
 * Presses real keys in a document and returns what became of it: `press('Enter', '- ab|cd')` gives `'- ab\n- |cd'`.
 *
 * Documents are Markdown with "|" for the caret, or twice for the ends of a selection; with "¦" where bars mean something
 * else. Keys stand between blanks, text to type in quotes: `'"- a" Enter Shift+Tab'`. An input method shows the words in
 * angle brackets one after the other and commits the last: `'<n に 日>'`.
 *
 * Every run also proves that the block tree and the document are equal after each key, and that undoing everything gives
 * back the document from before, and redoing it the one from after.
 */
export async function press(
  keys: string,
  before: string,
  options: Partial<KivoOptions> = {},
): Promise<string> {
  const page = new TestPage(before, options)
  try {
    await page.press(keys)
    const after = page.shown
    page.expectAllCanBeUndone()
    return after
  } finally {
    page.close()
  }
}

/** An editor with a document in which keys are pressed, for tests that look at it in between. */
export class TestPage {
  readonly kivo: Kivo
  /** What the engine could not do and healed quietly. */
  private readonly complaints: unknown[] = []
  private readonly sign: string
  private readonly start: readonly BlockState[]

  constructor(
    before: string,
    private readonly options: Partial<KivoOptions> = {},
  ) {
    namespace.setSink((level, name, ...message) => {
      if (level === 'error') this.complaints.push([name, ...message])
    })
    this.sign = before.includes('¦') ? '¦' : '|'
    const { records, points } = readWithCaret(before, this.sign, options)
    this.kivo = openEditor('', { ...options, json: records })
    this.start = this.kivo.getState()
    const [anchor, focus = anchor] = points
    if (!anchor || !focus) throw new Error(`No "${this.sign}" for the caret in ${before}`)
    const block = this.kivo.editor.scrollPage?.queryBlock([...anchor.path])
    if (anchor.path.join() === focus.path.join() && block?.isContent())
      block.setCursor(anchor.offset, focus.offset, true)
    else this.kivo.setSelection({ kind: 'text', anchor, focus })
  }

  /** The document as it is now, with the caret. */
  get shown(): string {
    this.kivo.flush()
    const selection = this.kivo.editor.selection.getTextSelection()
    const points = selection ? [selection.anchor, ...(selection.isCollapsed ? [] : [selection.focus])] : []
    return writeWithCaret({ records: this.kivo.getState(), points }, this.sign, this.options)
  }

  async press(keys: string): Promise<void> {
    for (const [, text, composed, key = ''] of keys.matchAll(/"([^"]*)"|<([^>]*)>|(\S+)/g)) {
      if (text !== undefined) await userEvent.keyboard(text.replace(/[{[]/g, '$&$&'))
      else if (composed !== undefined) await compose(composed.split(' '))
      else if (KEY.test(key)) await userEvent.keyboard(chord(key.split('+')))
      else throw new Error(`No such key: ${key}`)
      this.expectTreeShowsDocument()
    }
  }

  /**
   * The records of the block tree are those of the document, and each text stands in the page letter by letter, but for
   * those far in long lists that have no place there yet.
   */
  expectTreeShowsDocument(): void {
    this.kivo.flush()
    expect(this.complaints).toEqual([])
    expect(treeState(this.kivo)).toEqual(this.kivo.getState())
    const { domNode } = this.kivo
    const shown = [...domNode.querySelectorAll('.pk-content')]
    const onPage = new Set(shown.map(getBlock))
    const waiting = new Set(
      [...domNode.querySelectorAll('.pk-item-group:empty')].map(({ parentElement }) =>
        getBlock(parentElement),
      ),
    )
    const texts = textsOf(this.kivo).filter(
      (text) => onPage.has(text) || !text.getAncestors().some((block) => waiting.has(block)),
    )
    expect(shown.map(getTextContent)).toEqual(texts.map(({ text }) => text))
  }

  /** Undoing everything gives the first document, redoing it the last one, and both look as if they had been opened. */
  expectAllCanBeUndone(): void {
    const { kivo } = this
    const { history } = kivo.editor
    while (history.canRedo()) kivo.redo()
    const end = kivo.getState()
    while (history.canUndo()) kivo.undo()
    expect([kivo.getState(), treeState(kivo)]).toEqual([this.start, this.start])
    this.expectBlocksLookFresh()
    while (history.canRedo()) kivo.redo()
    expect([kivo.getState(), treeState(kivo)]).toEqual([end, end])
    this.expectBlocksLookFresh()
  }

  private expectBlocksLookFresh(): void {
    const elements = (): string[] =>
      [...(this.kivo.editor.scrollPage?.descendants() ?? [])]
        .filter((node) => node.isParent() && !node.isScrollPage)
        .map(({ domNode }) => {
          const element = domNode.cloneNode()
          if (element instanceof HTMLElement) {
            // A table stays laid out for as many rows as it was first shown with.
            element.classList.remove(CLASS_NAMES.PK_ACTIVE, 'pk-long-table')
            const selected = [...element.classList].filter((name) => name.startsWith('pk-table-cell-'))
            element.classList.remove(...selected)
            // Until the next frame, new elements may be laid out in any case. Items of long lists get their numbers soon,
            // and the columns of a long table keep the room that they once needed.
            for (const name of ['content-visibility', 'grid-template-columns', 'width'])
              element.style.removeProperty(name)
            if (element.style.length === 0) element.removeAttribute('style')
            element.removeAttribute('value')
          }
          return new XMLSerializer().serializeToString(element)
        })
    const shown = elements()
    this.kivo.editor.rebuild()
    expect(shown).toEqual(elements())
  }

  close(): void {
    namespace.setSink()
    this.kivo.destroy()
  }
}

/** Holds all keys but the last while that is pressed. */
const chord = (keys: readonly string[]): string => {
  const modifiers = keys.slice(0, -1)
  const down = modifiers.map((key) => `{${key}>}`).join('')
  const up = modifiers.map((key) => `{/${key}}`).join('')
  return `${down}{${keys.at(-1)}}${up}`
}

/** Lets an input method show texts one after the other, and commit the last. */
export async function compose(stages: readonly string[]): Promise<void> {
  for (const text of stages)
    await cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  await cdp().send('Input.insertText', { text: stages.at(-1) ?? '' })
}
