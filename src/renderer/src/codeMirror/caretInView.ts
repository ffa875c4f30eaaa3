import { EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view'

/** How near the caret comes to the edge of the view, in pixels. */
const EDGE = 50

/** A caret in view stays there when the view gets another size or zoom. */
export const caretInView = ViewPlugin.fromClass(
  class {
    readonly #view: EditorView
    #isInView = false
    /** Of the view, as far as it has been followed. */
    #size = ''
    readonly #resizes = new ResizeObserver(() => this.#resized())
    readonly #look = () => this.#view.requestMeasure({ key: this, read: () => this.#measure() })

    constructor(view: EditorView) {
      this.#view = view
      this.#resizes.observe(view.scrollDOM)
      view.scrollDOM.addEventListener('scrollend', this.#look)
    }

    update({ selectionSet, docChanged }: ViewUpdate): void {
      if (selectionSet || docChanged) this.#look()
    }

    destroy(): void {
      this.#resizes.disconnect()
      this.#view.scrollDOM.removeEventListener('scrollend', this.#look)
    }

    #resized(): void {
      this.#size = this.#sizeNow()
      const { head } = this.#view.state.selection.main
      if (this.#isInView) this.#view.dispatch({ effects: EditorView.scrollIntoView(head, { yMargin: EDGE }) })
      else this.#look()
    }

    #measure(): void {
      // The scrolling that a new size causes may be told of before the size.
      if (this.#sizeNow() !== this.#size) return
      const { scrollDOM, state } = this.#view
      const { top, bottom } = scrollDOM.getBoundingClientRect()
      const caret = this.#view.coordsAtPos(state.selection.main.head)
      this.#isInView = caret !== null && caret.bottom > top && caret.top < bottom
    }

    #sizeNow(): string {
      const { clientWidth, clientHeight } = this.#view.scrollDOM
      return `${clientWidth} × ${clientHeight}`
    }
  },
)
