import type { BlockState, ParagraphState } from '../state/blockState'
import { isReferenceDefinition, MAX_LABEL_LENGTH } from '../utils/markdown/referenceDefinition'
import { decodeMarkdownString } from '../utils/markdownEscape'
import { sharedEnds } from '../utils/sharedEnds'
import { splitBackslashes, trimmedEnd } from './characters'
import type { InlineLabels, ReferenceDefinitionParts, ReferenceInfo } from './token'

const LABEL = String.raw`(?<opening> {0,3}\[)(?<label>(?!\s*\])(?:\\[\s\S]|[^[\]\\])+)(?<colon>\]:[ \t]*(?:\n[ \t]*)?)`
const DESTINATION = String.raw`(?:<(?<bracketed>(?:\\.|[^\n<>\\])*)>|(?<bare>[^<\s]\S*))`
const TITLES = [
  String.raw`"(?<double>(?:\\[\s\S]|[^"\\])*)"`,
  String.raw`'(?<single>(?:\\[\s\S]|[^'\\])*)'`,
  String.raw`\((?<round>(?:\\[\s\S]|[^()\\])*)\)`,
].join('|')
const TITLE = String.raw`(?<space>[ \t]+(?:\n[ \t]*)?|\n[ \t]*)(?:${TITLES})`
/** Words without marks are a title too, as long as they stay on the line. */
const BARE_TITLE = String.raw`(?<blanks>[ \t]+)(?<words>[^\s"'()][^\n"'()]*)`
const DEFINITION = new RegExp(`^${LABEL}${DESTINATION}(?:${TITLE}|${BARE_TITLE})?$`)

interface ParsedDefinition extends ReferenceDefinitionParts {
  readonly raw: string
}

/**
 * Reads a text that is one reference definition and nothing else but an empty line below it, as the block lexer would:
 * destination and title may stand on lines of their own.
 */
export function parseReferenceDefinition(source: string): ParsedDefinition | null {
  if (!/^ {0,3}\[/.test(source) || /\n[ \t]*\n/.test(source)) return null
  const text = source.replace(/\n[ \t]*$/, '')
  const end = trimmedEnd(text)
  const parts = DEFINITION.exec(text.slice(0, end))?.groups
  if (!parts?.label || parts.label.length > MAX_LABEL_LENGTH) return null

  const [label, backlash] = splitBackslashes(parts.label)
  const { opening = '', colon = '', bracketed, bare = '', double, single, round, words = '' } = parts
  const leftTitleSpace = parts.space ?? parts.blanks
  const isBracketed = bracketed !== undefined
  return {
    raw: text,
    leftBracket: opening,
    label,
    backlash,
    rightBracket: colon,
    leftHrefMarker: isBracketed ? '<' : '',
    href: isBracketed ? bracketed : bare,
    rightHrefMarker: isBracketed ? '>' : '',
    ...(leftTitleSpace !== undefined && { leftTitleSpace }),
    titleMarker: double !== undefined ? '"' : single !== undefined ? "'" : round !== undefined ? '(' : '',
    title: double ?? single ?? round ?? words,
    rightTitleSpace: text.slice(end),
  }
}

/** Full case folding: labels match whatever case they are written in, in every script. */
function foldCharacter(character: string): string {
  if (character === 'ı') return character
  if (/\p{Script=Cherokee}/u.test(character)) return character.toUpperCase()
  return character.toLowerCase().toUpperCase().toLowerCase()
}

/** The key under which a label is looked up: letter case and the amount of white space don't matter. */
export function normalizeReferenceLabel(label: string): string {
  if (/^[!-~]*$/.test(label)) return label.toLowerCase()
  const spaced = label.replace(/[\t\n\f\r\p{Zs}]+/gu, ' ').replace(/^ | $/g, '')
  // Character by character, because a capital sigma becomes another letter at the end of a word.
  return Array.from(spaced, foldCharacter).join('')
}

type ReferenceDefinition =
  { readonly label: string; readonly info: ReferenceInfo } | { readonly label: null; readonly info: null }

const NO_DEFINITION: ReferenceDefinition = { label: null, info: null }

/** The definition that a paragraph, as a block or as a record, consists of. */
export function getReferenceDefinition({ text }: { readonly text: string }): ReferenceDefinition {
  const parsed = parseReferenceDefinition(text)
  if (!parsed) return NO_DEFINITION
  const { label, backlash, href, title } = parsed
  return {
    label: normalizeReferenceLabel(label + backlash),
    info: { href: decodeMarkdownString(href), title: decodeMarkdownString(title) },
  }
}

/** The same for a file, where words without marks are no title. */
export const getWrittenDefinition = (paragraph: ParagraphState): ReferenceDefinition =>
  isReferenceDefinition(paragraph.text) ? getReferenceDefinition(paragraph) : NO_DEFINITION

type Records = readonly BlockState[]
type ReadDefinition = (paragraph: ParagraphState) => ReferenceDefinition

const nestedIn = (record: BlockState): Records => ('children' in record ? record.children : [])

/** The parts of two lists between the records that they share at their start and their end. */
function changedParts(before: Records, after: Records): [removed: Records, added: Records] {
  const { start, tail } = sharedEnds(before, after)
  return [before.slice(start, before.length - tail), after.slice(start, after.length - tail)]
}

/**
 * The reference definitions of a document. A change is found by the identity of records, so after a key press only the
 * changed ones are read again, and the map stays the same object until a definition changes.
 */
export class ReferenceDefinitionIndex {
  private state: Records = []
  private labels: InlineLabels = new Map()
  private readonly definitions = new WeakMap<ParagraphState, ReferenceDefinition>()

  collect(state: Records, read: ReadDefinition = getReferenceDefinition): InlineLabels {
    if (state === this.state) return this.labels
    if (this.hasChangedDefinitions(this.state, state, read)) {
      const labels = new Map<string, ReferenceInfo>()
      for (const { label, info } of this.definitionsIn(state, read))
        if (label !== null && !labels.has(label)) labels.set(label, info)
      this.labels = labels
    }
    this.state = state
    return this.labels
  }

  private hasChangedDefinitions(before: Records, after: Records, read: ReadDefinition): boolean {
    let [removed, added] = changedParts(before, after)
    // An edit inside a list or a quote changes one record at each level down to it.
    while (removed.length === 1 && added.length === 1) {
      const [children, changedChildren] = [removed, added].map(([record]) => (record ? nestedIn(record) : []))
      if (!children?.length || !changedChildren?.length) break
      ;[removed, added] = changedParts(children, changedChildren)
    }
    const [old, current] = [removed, added].map((records) => [...this.definitionsIn(records, read)])
    return JSON.stringify(old) !== JSON.stringify(current)
  }

  /** In document order, at any depth. */
  private *definitionsIn(records: Records, read: ReadDefinition): Generator<ReferenceDefinition> {
    const pending = records.toReversed()
    for (let record = pending.pop(); record; record = pending.pop()) {
      if (record.name === 'paragraph') {
        const definition = this.definitionOf(record, read)
        if (definition.label !== null) yield definition
      } else {
        for (const child of nestedIn(record).toReversed()) pending.push(child)
      }
    }
  }

  private definitionOf(paragraph: ParagraphState, read: ReadDefinition): ReferenceDefinition {
    // Nearly all paragraphs are ruled out by how they begin; only the others are worth remembering.
    if (!/^ {0,3}\[/.test(paragraph.text)) return NO_DEFINITION
    let definition = this.definitions.get(paragraph)
    if (!definition) {
      definition = read(paragraph)
      this.definitions.set(paragraph, definition)
    }
    return definition
  }
}
