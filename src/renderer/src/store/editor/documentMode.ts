import type { EditorState, StateEffect } from '@codemirror/state'

/** How a document was left in the source view. */
interface SourceHistory {
  /** The text, the selection and the steps that can be undone. */
  readonly state: EditorState
  /** Scrolls back to what was in view. */
  readonly scroll: StateEffect<unknown>
  /** The tab's text at that time. It differs from the state's where the tab's rule for the last line break says so. */
  readonly canonicalMarkdown: string
}

let setReadOnly: ((readOnly: boolean) => void) | null = null
let commitSource: (() => void | Promise<void>) | null = null
const sourceHistories = new Map<string, SourceHistory>()

/** The rendered view registers its switch between editing and reading; null takes it away. */
export function registerDocumentView(view: typeof setReadOnly): void {
  setReadOnly = view
}

/** The source view registers what writes its text into the tab; null takes it away. */
export function registerSourceView(view: typeof commitSource): void {
  commitSource = view
}

/** Before a tab is locked: what was typed reaches it, and nothing more can be typed. */
export async function prepareReading(): Promise<void> {
  await commitSource?.()
  applyReadOnly(true)
}

export function applyReadOnly(readOnly: boolean): void {
  setReadOnly?.(readOnly)
}

export function captureSourceHistory(id: string, history: SourceHistory): void {
  if (id) sourceHistories.set(id, history)
}

/** A history is valid only for the text that it was stored with. */
export function restoreSourceHistory(id: string, markdown: string): SourceHistory | undefined {
  const history = sourceHistories.get(id)
  return history?.canonicalMarkdown === markdown ? history : undefined
}

/** The text with which a document was left in the source view. */
export function leftSourceText(id: string): string | undefined {
  return sourceHistories.get(id)?.canonicalMarkdown
}

/** Forgets the documents that are not among `ids`. */
export function pruneSourceHistory(ids: ReadonlySet<string>): void {
  for (const id of sourceHistories.keys()) if (!ids.has(id)) sourceHistories.delete(id)
}
