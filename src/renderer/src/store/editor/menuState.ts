import type { BlockName, InlineToken, SelectionChange } from 'kivo'
import { shallowRef } from 'vue'
import type { ApplicationMenuState, SelectionFormatState } from '#common/channels/menus'
import { debounce } from '#common/pacing'
import { send } from '../../messages'
import { usePreferencesStore } from '../preferences'
import { countInPieces, readingOptions, type WordCount } from './countWords'
import type { SearchMatches } from './documentState'
import type { Tabs } from './tabs'

type Selection = SelectionChange['selection']

/** What the menus call the blocks that hold code and the like. */
const CODE_KINDS: { readonly [Name in BlockName]?: string } = {
  'code-block': 'fencecode',
  frontmatter: 'frontmatter',
  'html-block': 'html',
  'math-block': 'multiplemath',
  diagram: 'diagram',
}

/** This many of the blocks around a selection, from the outside in, can get a check mark. Lists get one at any depth. */
const CHECKED_DEPTH = 3
/** A selection is counted when it has stopped growing for this many milliseconds. */
const COUNT_DELAY = 100
/** In milliseconds: that of a whole book is counted so long at a time. */
const COUNT_SLICE = 5

/** What is selected in the current document, for the menus, the statistics and the searches. */
export function createSelectionState({ currentFile }: Tabs) {
  /** Null while nothing is selected that people read. */
  const selectionWordCount = shallowRef<WordCount | null>(null)
  /** Only changes are sent to the menus: most keys change nothing for them. */
  const told = new Map<string, string>()

  let nextSlice = 0
  const countOn = (counting: ReturnType<typeof countInPieces>) => {
    const end = performance.now() + COUNT_SLICE
    let step = counting.next()
    while (!step.done && performance.now() < end) step = counting.next()
    if (step.done) selectionWordCount.value = step.value.character > 0 ? step.value : null
    else nextSlice = requestIdleCallback(() => countOn(counting))
  }
  const count = debounce((read: () => string) => {
    countOn(countInPieces([read()], readingOptions(usePreferencesStore())))
  }, COUNT_DELAY)

  function hasChanged(subject: 'blocks' | 'formats', state: object): boolean {
    const now = JSON.stringify(state)
    if (told.get(subject) === now) return false
    told.set(subject, now)
    return true
  }

  return {
    selectionWordCount,

    /** `read` returns the selected text, and is called only when the selection rests; null for no selection. */
    SET_SELECTION_WORD_COUNT(read: (() => string) | null) {
      cancelIdleCallback(nextSlice)
      if (read) return count(read)
      count.cancel()
      selectionWordCount.value = null
    },

    SELECTION_CHANGE(selection: Selection, hasFrontMatter: boolean) {
      if (currentFile.value) currentFile.value.searchMatches.selectedText = textInOneBlock(selection)
      const state = createApplicationMenuState(selection, hasFrontMatter)
      if (hasChanged('blocks', state))
        send('lv::editor-selection-changed', window.quirelle.env.windowId, state)
    },

    SELECTION_FORMATS(formats: readonly InlineToken[]) {
      const state = createSelectionFormatState(formats)
      if (hasChanged('formats', state)) send('lv::update-format-menu', window.quirelle.env.windowId, state)
    },

    /** The next selection sends the whole state to the menus again. */
    SET_FORMAT_MENUS_ENABLED(isEnabled: boolean) {
      told.clear()
      send('lv::set-editor-format-menus-enabled', window.quirelle.env.windowId, isEnabled)
    },

    SEARCH(found: Omit<SearchMatches, 'selectedText'>) {
      if (currentFile.value) Object.assign(currentFile.value.searchMatches, found)
    },
  }
}

function textInOneBlock(selection: Selection): string {
  if (selection?.kind !== 'text' || !selection.context.isSelectionInSameBlock) return ''
  return selection.context.anchorBlock.text.substring(selection.anchor.offset, selection.focus.offset)
}

function createApplicationMenuState(selection: Selection, hasFrontMatter: boolean): ApplicationMenuState {
  const around = selection?.context.affiliation ?? []
  const text = selection?.kind === 'text' ? selection.context : null
  const ends = [text?.anchorBlockInfo.functionType, text?.focusBlockInfo.functionType]
  const isCodeContent = ends.includes('codeContent')
  const lists = around.filter(({ type }) => type === 'ul' || type === 'ol')
  const others = around.slice(0, CHECKED_DEPTH).filter((block) => !lists.includes(block))
  const isTable = others.some(({ blockName }) => blockName === 'table')

  const kinds = new Set([
    ...lists.map(({ type, listType }) => (listType === 'task' ? 'task' : type)),
    ...others.map(({ type, blockName }) => CODE_KINDS[blockName] ?? type),
  ])
  // A paragraph in a list or a quote is not shown as a plain one.
  if (kinds.size > 1) kinds.delete('p')
  if (kinds.has('ul') || kinds.has('ol')) kinds.delete('li')

  return {
    affiliation: checked(kinds),
    isDisabled: isTable,
    isMultiline: text !== null && !text.isSelectionInSameBlock,
    isLooseListItem: lists.at(-1)?.isLooseListItem === true,
    isTaskList: lists.at(-1)?.listType === 'task',
    isCodeFences:
      isCodeContent ||
      ends.every((end) => end === 'cellContent') ||
      others.some(({ blockName }) => blockName in CODE_KINDS),
    isCodeContent,
    isTable,
    hasFrontMatter,
    alertType: around[0]?.alertType,
    canGithubAlerts: around[0]?.canGithubAlerts === true,
  }
}

function createSelectionFormatState(formats: readonly InlineToken[]): SelectionFormatState {
  return checked(formats.map((token) => (token.type === 'html_tag' ? token.tag : token.type)).filter(Boolean))
}

const checked = (names: Iterable<string>): Record<string, true> =>
  Object.fromEntries(Array.from(names, (name) => [name, true]))
