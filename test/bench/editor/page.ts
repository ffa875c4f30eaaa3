/** The paragraph in the middle of every document, at whose end the benchmark types. */
export const MIDDLE = 'Here the benchmark types:'

/** What an editor's page offers to the benchmark. */
export interface EditorPage {
  /** Shows the document. */
  open(markdown: string): void
  /** Resolves when all of the document can be edited. */
  whole(): void
  /** Puts the caret to the end of the paragraph `MIDDLE` and shows it. */
  goToMiddle(): void
  /** Whether the document holds this text. */
  holds(text: string): boolean
}

declare global {
  interface Window {
    editorPage: EditorPage
  }
}
