/*
 * Draws diagram source asynchronously and puts the result into the page once it is complete. A
 * render starts a drawing in an element of its own; the nodes or the error come back to
 * showDrawing or showError, provided no later render has begun. Both paths end in show, which
 * replaces the content and first resets what the previous drawing left behind.
 */
import { errorMessage } from '@quirelle/primitives'
import type { DiagramType } from '../../../config/blockKinds'
import { CLASS_NAMES } from '../../../config/classNames'
import type { InterfaceText } from '../../../config/locale'
import type { Engine } from '../../../engine'
import { element } from '../../../inline/renderer/element'
import { finalizeRenderedDiagram } from '../../../utils/diagram/finalizeRenderedDiagram'
import { type DiagramOptions, renderDiagram } from '../../../utils/diagram/renderDiagram'
import { namespace } from '../../../utils/logger'
import { Preview } from '../../commonMark/code/preview'

const log = namespace('diagramPreview:')

/** The drawing of a diagram. While a new one is made, the old one stays. */
export class DiagramPreview extends Preview {
  static readonly blockName = 'diagram-preview'

  /** A drawing takes the page so long that nobody could type in the meantime. */
  protected override readonly pause = 300
  /**
   * True only while a finished drawing is shown; it decides whether the loading text appears and
   * whether a reader's click emits the event.
   */
  private isRendered = false
  /** Counts the drawings: one that ends after a newer one has begun is not shown. */
  private attempt = 0
  /**
   * Set anew by each drawing that is shown, and called by show before the nodes are replaced. It
   * is not reset afterwards, so it has to bear repeated calls.
   */
  private stopWaiting = (): void => {}

  constructor(
    kivo: Engine,
    source: string,
    private readonly type: DiagramType,
  ) {
    super(kivo, 'pk-diagram-preview', source)
  }

  protected override render(): void {
    const { kivo, source } = this
    // Counted before the check for empty source, so that clearing the text also discards a drawing
    // under way. If drawing 1 ends after 2 has begun, it finds this.attempt at 2 and is dropped.
    const attempt = ++this.attempt
    if (!source.trim()) {
      this.show([element('div', CLASS_NAMES.PK_EMPTY, [`< ${kivo.i18n.t('Empty Diagram')} >`])])
      return
    }
    if (!this.isRendered) this.show([kivo.i18n.t('Loading...')])
    draw(this.type, source, kivo.options).then(
      (drawing) => {
        if (attempt === this.attempt) this.showDrawing(drawing)
      },
      (error) => {
        if (attempt === this.attempt) this.showError(error)
      },
    )
  }

  /** A reader sees the drawing on its own; an author its source. */
  protected override click(event: MouseEvent): void {
    const { kivo, domNode, type, source } = this
    event.preventDefault()
    event.stopPropagation()
    if (!kivo.isReadOnly) super.click(event)
    else if (this.isRendered)
      kivo.eventCenter.emit('preview-diagram', {
        type,
        code: source,
        preview: domNode,
        label: domNode.ariaLabel,
      })
  }

  private show(nodes: readonly (Node | string)[]): void {
    this.stopWaiting()
    this.isRendered = false
    this.domNode.role = null
    this.domNode.ariaLabel = null
    this.domNode.replaceChildren(...nodes)
  }

  private showDrawing(nodes: readonly Node[]): void {
    this.show(nodes)
    this.isRendered = true
    this.stopWaiting = finalizeRenderedDiagram(this.domNode, this.kivo.i18n.t('Diagram'))
    // A server draws some kinds, and may be out of reach.
    const picture = nodes.find((node) => node instanceof HTMLImageElement)
    picture?.addEventListener('error', () => {
      // The picture fails after its nodes are shown, beyond the attempt check; one that has since
      // been replaced must not overwrite its successor.
      if (this.domNode.contains(picture))
        this.showNotice('Load image failed', this.kivo.options.plantumlServer)
    })
  }

  private showError(error: unknown): void {
    const detail = errorMessage(error)
    log.warn(`render ${this.type} diagram failed: ${detail}`)
    this.showNotice('Invalid Diagram Code', detail)
  }

  private showNotice(text: InterfaceText, detail: string): void {
    const notice = `< ${this.kivo.i18n.t(text)} >`
    this.show([
      element('div', 'pk-diagram-error', [notice, element('div', 'pk-diagram-error-detail', [detail])]),
    ])
  }
}

async function draw(type: DiagramType, code: string, options: DiagramOptions): Promise<readonly Node[]> {
  // Each call has its own element, so drawings that overlap don't mix their nodes.
  const target = document.createElement('div')
  const { mermaidTheme, vegaTheme, plantumlServer, sequenceTheme } = options
  await renderDiagram({ type, code, target, mermaidTheme, vegaTheme, plantumlServer, sequenceTheme })
  return [...target.childNodes]
}
