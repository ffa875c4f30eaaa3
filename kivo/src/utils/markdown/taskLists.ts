import type { Token, Tokens } from 'marked'
import type { ListItemToken, ListToken } from './tokens'

const BULLET = /^ {0,3}([*+-])/
const NUMBER = /^ {0,3}(\d{1,9}[.)]|\((?:[\da-z]+|#)\)|(?:[a-z]+|#)[.)])/i
const TASK =
  /^ {0,3}(?:[*+-]|\d{1,9}[.)]|\((?:[\da-z]+|#)\)|(?:[a-z]+|#)[.)])[ \t]+(\[[ x]\])(?:[ \t]|[ \t\n]*$)/i

const CONTAINERS = new Set(['blockquote', 'multilineBlockquote', 'githubAlert', 'footnote'])

/**
 * The engine keeps bullets, numbers and tasks in lists of their own: this tells the items apart, at any depth, and cuts
 * every list into runs of one kind.
 */
export function compatibleTaskList(tokens: readonly Token[] = []): Token[] {
  return tokens.flatMap((token): Token[] => {
    if (isList(token)) return listRuns(token)
    if (CONTAINERS.has(token.type) && 'tokens' in token) token.tokens = compatibleTaskList(token.tokens)
    return [token]
  })
}

const isList = (token: Token): token is Tokens.List => token.type === 'list'

function listRuns(list: Tokens.List): ListToken[] {
  const runs: ListToken[] = []
  list.items.forEach((item, index) => {
    const known = classify(item, list.ordered)
    const run = runs.at(-1)
    if (run?.listType === known.listItemType) run.items.push(known)
    else {
      const start = list.ordered ? (Number.isFinite(list.start) ? Number(list.start) : 1) + index : ''
      runs.push({ ...list, start, listType: known.listItemType, items: [known] })
    }
  })
  return runs
}

function classify(item: Tokens.ListItem, isOrdered: boolean): ListItemToken {
  item.tokens = compatibleTaskList(item.tokens)
  if (!item.task) findTask(item)
  if (item.task) dropCheckbox(item)
  const marker = (isOrdered ? NUMBER : BULLET).exec(item.raw)?.[1]
  return Object.assign(item, {
    listItemType: item.task ? ('task' as const) : isOrdered ? ('order' as const) : ('bullet' as const),
    bulletMarkerOrDelimiter: marker?.slice(-1) ?? '',
    ...(isOrdered && marker !== undefined && { orderMarker: marker }),
  })
}

/** Boxes that the library leaves in the text: those with nothing beside them, or with a tab. */
function findTask(item: Tokens.ListItem): void {
  const box = TASK.exec(item.raw)?.[1]
  const [first] = item.tokens
  if (!box || !item.text.startsWith(box) || (first?.type !== 'text' && first?.type !== 'paragraph')) return
  item.task = true
  item.checked = box !== '[ ]'
  item.text = withoutBox(item.text, box)
  first.text = withoutBox(first.text, box)
  first.raw = withoutBox(first.raw, box)
  if (!item.text) item.tokens = []
}

/** `text` without the box at its start, the blanks after it and, when nothing else stands there, the rest of the line. */
const withoutBox = (text: string, box: string) =>
  text.startsWith(box) ? text.slice(box.length).replace(/^[ \t]*(?:\r?\n)?/, '') : text

/** The box that the library has put in place of the source; the item's own fields tell the same. */
function dropCheckbox(item: Tokens.ListItem): void {
  const [first] = item.tokens
  if (first?.type === 'checkbox') {
    item.tokens.shift()
  } else if (first?.type === 'paragraph' && first.tokens?.[0]?.type === 'checkbox') {
    const { raw } = first.tokens[0]
    first.tokens.shift()
    if (first.text.startsWith(raw)) first.text = first.text.slice(raw.length)
    if (first.raw.startsWith(raw)) first.raw = first.raw.slice(raw.length)
  }
}
