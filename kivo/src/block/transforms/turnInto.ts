import type { BlockLabel } from '../../config/actions'
import { frontMatterMeta } from '../../config/blockKinds'
import type { Engine } from '../../engine'
import { emptyStates } from '../../state/blockState'
import { namespace } from '../../utils/logger'
import type { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import { isListBlock } from '../base/listBlock'
import { isAtxHeading, isQuote } from '../base/nodeKinds'
import { changeAtxHeadingLevel } from '../commonMark/headingLine'
import { canConvertGithubAlert, convertGithubAlert } from '../gfm/githubAlertConversion'
import { canInsertLabel, headingLevelOfLabel, stateOfLabel } from './labelState'
import { showTablePicker } from './tablePicker'

const log = namespace('quickInsert:')

const HOLD_TEXT = /^(?:paragraph|atx-heading \d|block-quote|(?:order|bullet|task)-list)$/

/** The empty line of a new HTML block, between its tags. */
const HTML_CARET = 6

interface TurnInto {
  readonly kivo: Engine
  readonly block: Block
  readonly label: BlockLabel
  /** What the new block is to hold, if it can hold text. */
  readonly text?: string
}

/** Whether a block can become the one that a label of the menus names. */
export function canTurnInto(block: Block, label: string): boolean {
  if (isForAlerts(block, label) || (isQuote(block) && block.kivo.options.githubAlerts))
    return canConvertGithubAlert(block, label)
  if (!canInsertLabel(label, block.kivo)) return false
  if (block.blockName === 'paragraph')
    return block.content?.text.trim() ? HOLD_TEXT.test(label) : label !== 'frontmatter'
  if (isAtxHeading(block)) return label === 'paragraph' || headingLevelOfLabel(label) !== null
  return isListBlock(block) && label.endsWith('-list')
}

/** Turns a block into the one that a label names. The caret goes to where its text, or its source, goes on. */
export function replaceBlockByLabel({ block, kivo, label, text = '' }: TurnInto): void {
  if (isForAlerts(block, label)) {
    convertGithubAlert(block, label, text)
  } else if (label === 'frontmatter') {
    if (insertFrontMatterAtStart(kivo)) clearText(block)
  } else if (label === 'table') {
    showTablePicker(kivo, block)
  } else {
    const made = createLabelled(kivo, label, text, block)
    if (made) placeCaret(block.replaceWith(made))
  }
}

/** Adds an empty block below another one. */
export function insertBlockBelowByLabel({ block, kivo, label }: TurnInto): void {
  const made = createLabelled(kivo, label, '')
  if (made && block.parent) placeCaret(block.parent.insertAfter(made, block))
}

/** False when the document has front matter already. */
export function insertFrontMatterAtStart(kivo: Engine): boolean {
  const { scrollPage } = kivo.editor
  if (!kivo.canMutate || !scrollPage || scrollPage.firstChild?.blockName === 'frontmatter') return false
  const state = { ...emptyStates.frontmatter, meta: frontMatterMeta(kivo.options.frontmatterType) }
  const frontMatter = scrollPage.insertBefore(createBlock(kivo, state), scrollPage.firstChild)
  frontMatter.firstContentInDescendant()?.setCursor(0, 0, true)
  return true
}

/** Quotes and alerts become each other, and paragraphs, in a way of their own. */
function isForAlerts(block: Block, label: string): boolean {
  const isBetweenQuotes = isQuote(block) && (label === 'paragraph' || label === 'block-quote')
  return label.startsWith('github-alert ') || (isBetweenQuotes && block.kivo.options.githubAlerts)
}

function createLabelled(kivo: Engine, label: BlockLabel, text: string, source?: Block): Block | null {
  if (!kivo.canMutate || !canInsertLabel(label, kivo)) return null
  const state = stateOfLabel(label, text, kivo.options)
  if (!state) {
    log.warn('Unknown label in quick insert')
    return null
  }
  // A heading's line keeps its spacing and the marks that close it.
  return createBlock(
    kivo,
    state.name === 'atx-heading' && source && isAtxHeading(source)
      ? { ...state, text: changeAtxHeadingLevel(source.getState().text, state.meta.level) }
      : state,
  )
}

function placeCaret(made: Block): void {
  const { kivo } = made
  if (made.blockName === 'thematic-break') {
    made.parent?.insertAfter(createBlock(kivo, emptyStates.paragraph), made).content?.setCursor(0, 0, true)
    return
  }
  const content = made.firstContentInDescendant()
  const offset = made.blockName === 'html-block' ? HTML_CARET : (content?.text.length ?? 0)
  content?.setCursor(offset, offset, true)
}

/** Takes away what was typed to call up the menu. */
function clearText(block: Block): void {
  const content = block.firstContentInDescendant()
  if (!content) return
  content.edit({ start: 0, end: content.text.length, insert: '' })
  content.update()
}
