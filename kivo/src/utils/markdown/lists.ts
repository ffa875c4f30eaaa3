import { trimBlankStart } from './blanks'
import { datesAsText } from './dates'
import type { BlockToken, ListItemToken, ListToken } from './tokens'

const BOX = /^\[[ x]\](?=[ \t]|$)/i
const BOX_BESIDE_MARKER = /^\S+[ \t]+\[[ x]\]/i

/**
 * The engine keeps bullets, numbers and tasks in lists of their own: this classifies the items, at any depth, and cuts
 * every list into runs of one kind. Dates are no items, unless they are to be `counted`.
 */
export const compatibleTaskList = (tokens: readonly BlockToken[] = [], counted = false): BlockToken[] =>
  tokens.flatMap((token): BlockToken[] => {
    if (token.type === 'list') {
      const dates = counted ? null : datesAsText(token)
      return dates ? compatibleTaskList(dates) : listRuns(token, counted)
    }
    if ('tokens' in token) token.tokens = compatibleTaskList(token.tokens, counted)
    return [token]
  })

function listRuns(list: ListToken, counted: boolean): ListToken[] {
  const runs: ListToken[] = []
  list.items.forEach((item, index) => {
    readItem(item, list.loose, counted)
    const run = runs.at(-1)
    if (run?.listType === item.listItemType) run.items.push(item)
    else {
      const start = list.start === '' ? '' : list.start + index
      runs.push({ ...list, start, listType: item.listItemType, items: [item] })
    }
  })
  return runs
}

function readItem(item: ListItemToken, isLoose: boolean, counted: boolean): void {
  item.tokens = compatibleTaskList(item.tokens, counted)
  readTask(item)
  if (isLoose) return
  for (const token of item.tokens) if (token.type === 'paragraph') token.type = 'text'
}

/** Takes the box from the text of a task: one with a blank behind it, or as all that the item holds. */
function readTask(item: ListItemToken): void {
  const [first, ...others] = item.tokens
  if (first?.type !== 'paragraph' || !BOX_BESIDE_MARKER.test(item.raw)) return
  const box = BOX.exec(first.text)?.[0]
  if (!box || (box === first.text && others.length > 0)) return
  item.task = true
  item.checked = box !== '[ ]'
  item.listItemType = 'task'
  first.text = trimBlankStart(first.text.slice(box.length))
  if (!first.text) item.tokens = others
}
