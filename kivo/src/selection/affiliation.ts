import type { BlockName } from '../block/base/blockName'
import type { Content } from '../block/base/content'
import type { Parent } from '../block/base/parent'
import type { AlertType } from '../config/blockKinds'
import type { BlockStateName } from '../state/blockState'

/** A block around the selection, as the host's menus see it. */
export interface SelectionAffiliationEntry {
  /** The HTML element that stands for the kind of block. */
  readonly type: string
  readonly blockName: BlockName
  /** With the option `githubAlerts`, of top-level blocks. */
  readonly alertType?: AlertType
  readonly canGithubAlerts?: boolean
  readonly listType?: ListType
  readonly isLooseListItem?: boolean
  readonly listItemType?: ListType
}

/** One end of a text selection, as the host's menus see it. */
export interface EndpointBlockInfo {
  readonly blockName: BlockName
  readonly type: string
  readonly functionType?: string
}

type ListType = 'bullet' | 'order' | 'task'

/** Null is for what no menu names. Headings know their element. */
const CONTAINER_TYPES: Partial<Record<BlockName, string | null>> = {
  paragraph: 'p',
  'block-quote': 'blockquote',
  'github-alert': 'blockquote',
  'bullet-list': 'ul',
  'task-list': 'ul',
  'order-list': 'ol',
  'list-item': 'li',
  'task-list-item': 'li',
  'code-block': 'pre',
  frontmatter: 'pre',
  'html-block': 'pre',
  'math-block': 'pre',
  table: 'figure',
  diagram: 'figure',
  'thematic-break': 'hr',
  'table.row': null,
  'table.cell': null,
  footnote: null,
} satisfies Record<Exclude<BlockStateName, 'atx-heading' | 'setext-heading'>, string | null>

const LIST_TYPES: Partial<Record<BlockName, ListType>> = {
  'bullet-list': 'bullet',
  'order-list': 'order',
  'task-list': 'task',
}

const FUNCTION_TYPES: Partial<Record<BlockName, string>> = {
  'codeblock.content': 'codeContent',
  'table.cell.content': 'cellContent',
  'language-input': 'languageInput',
  'paragraph.content': 'paragraphContent',
  'atxheading.content': 'paragraphContent',
  'setextheading.content': 'paragraphContent',
}

/** The blocks around a text that Markdown has a name for, from the outside in. */
export const buildAffiliation = (leaf: Content): SelectionAffiliationEntry[] =>
  containersOf(leaf).map(describe)

/** The blocks around both ends of a selection. */
export function buildSelectionAffiliation(anchor: Content, focus: Content): SelectionAffiliationEntry[] {
  const around = new Set(containersOf(focus))
  return containersOf(anchor)
    .filter((block) => around.has(block))
    .map(describe)
}

export const endpointBlockInfo = ({ blockName, tagName }: Content): EndpointBlockInfo => {
  const functionType = FUNCTION_TYPES[blockName]
  return { blockName, type: tagName || 'span', ...(functionType && { functionType }) }
}

function containersOf(leaf: Content): Parent[] {
  const containers: Parent[] = []
  for (let block = leaf.parent; block && !block.isScrollPage; block = block.parent)
    if (containerType(block)) containers.unshift(block)
  return containers
}

const containerType = ({ blockName, tagName }: Parent): string | null | undefined =>
  /^(?:atx|setext)-heading$/.test(blockName) ? tagName : CONTAINER_TYPES[blockName]

function describe(block: Parent): SelectionAffiliationEntry {
  const { blockName } = block
  const type = containerType(block) ?? ''
  const list = type === 'li' ? nearestList(block) : LIST_TYPES[blockName] ? block : null
  const listType = list && LIST_TYPES[list.blockName]
  return {
    type,
    blockName,
    ...alertInfo(block),
    ...(listType && (type === 'li' ? { listItemType: listType } : { listType })),
    ...((listType || type === 'li') && { isLooseListItem: list !== null && isLoose(list) }),
  }
}

export const isList = ({ blockName }: Parent): boolean => LIST_TYPES[blockName] !== undefined

/** Whether blank lines stand between the items of a list. */
export const isLoose = (list: Parent): boolean => metaOf(list).loose === true

function nearestList(block: Parent): Parent | null {
  let list = block.parent
  while (list && !isList(list)) list = list.parent
  return list
}

function alertInfo(block: Parent): Pick<SelectionAffiliationEntry, 'alertType' | 'canGithubAlerts'> {
  if (!block.kivo.options.githubAlerts || !block.isOutMostBlock) return {}
  const { type, style } = metaOf(block)
  switch (block.blockName) {
    case 'github-alert':
      return { alertType: type, canGithubAlerts: true }
    case 'block-quote':
      return { canGithubAlerts: style !== 'fenced' }
    default:
      return { canGithubAlerts: block.blockName === 'paragraph' }
  }
}

interface Properties {
  readonly loose?: boolean
  readonly type?: AlertType
  readonly style?: string
}

const hasProperties = (block: Parent): block is Parent & { readonly meta: Properties } => 'meta' in block

/** What a record says of its block beside text and children. */
const metaOf = (block: Parent): Properties => (hasProperties(block) && block.meta) || {}
