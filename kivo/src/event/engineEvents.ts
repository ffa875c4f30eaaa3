import type { Block } from '../block/base/block'
import type { Content } from '../block/base/content'
import type { Format } from '../block/content/formattedText'
import type { TableBodyCell } from '../block/gfm/table/tableCell'
import type { DiagramType } from '../config/blockKinds'
import type { ImageInfo } from '../inline/imageInfo'
import type { LinkInfo } from '../inline/linkInfo'
import type { Search } from '../search/search'
import type { ResolvedSelection } from '../selection/resolved'
import type { ChangePayload } from '../state/changePayload'
import type { PathSuggestions } from '../ui/image/imagePathPicker'
import type { BarType } from '../ui/table/tableDrag'
import type { FloatingTool } from '../ui/ui'

/** What a floating tool is placed beside: an element, or a rectangle of the page. */
export interface Reference {
  getBoundingClientRect(): DOMRect
}

/** A link or an image that the host is asked to open. A link that must not be followed has no `href`. */
export type FormatClick = { readonly event: MouseEvent | KeyboardEvent } & (
  | { readonly formatType: 'link'; readonly data: Pick<LinkInfo, 'href'> & Partial<LinkInfo> }
  | { readonly formatType: 'image'; readonly data: string }
)

export interface SelectionChange {
  readonly selection: ResolvedSelection | null
  readonly docChanged: boolean
}

/** Every event of an engine, with the values that its listeners receive. */
export interface EngineEvents {
  /** An edit was committed. Loading a document raises none. */
  'json-change': [change: ChangePayload]
  /** All of a long document has been read. */
  'document-opened': []
  /** From now on headings and texts show their emoji. Only an engine that started before that raises it. */
  'emoji-loaded': []
  'selection-change': [change: SelectionChange]
  'search-refreshed': [search: Search]
  'read-only-changed': [readOnly: boolean]
  'shortcut-hints-change': []
  focus: []
  blur: []

  // Requests to the host.
  'format-click': [click: FormatClick]
  /** `data` is the image's source. */
  'preview-image': [image: { readonly data: string }]
  'preview-diagram': [
    diagram: {
      readonly type: DiagramType
      readonly code: string
      readonly preview: HTMLElement
      readonly label: string | null
    },
  ]
  'reading-context-menu': [
    request: { readonly event: MouseEvent; readonly href: string | null; readonly image?: string },
  ]
  /**
   * `key` is the heading's slug, `anchor` what leads to it and to no other. The button shows the outcome once `onCopied`
   * is called.
   */
  'heading-copy-link': [
    request: { readonly key: string; readonly anchor: string; onCopied(isCopied: boolean): void },
  ]
  'image-drop-error': [error: unknown]
  /** Pictures of a pasted text lie in files that the engine did not get. */
  'pictures-left-out': []
  /** The host has begun to store an image. A text that is saved meanwhile needs `markdown` in place of `placeholder`. */
  'image-storing': [description: { readonly placeholder: string; readonly markdown: string }]
  /** The Markdown of an image that the host has stored, and what stood for it until then, in whichever document. */
  'image-stored': [image: { readonly placeholder: string; readonly markdown: string }]

  // Between the text and the floating tools.
  /** Something was typed into a paragraph or a language field. */
  'content-change': [change: { readonly block: Content }]
  'kivo-float': [tool: FloatingTool, isShown: boolean]
  'kivo-float-button': [button: FloatingTool, isShown: boolean]
  'kivo-link-tools': [
    request:
      | { readonly reference: HTMLElement; readonly linkInfo: LinkInfo; readonly block: Content | null }
      | { readonly reference: null },
  ]
  'kivo-image-selector': [
    request: {
      readonly block: Content
      readonly reference: Reference & { readonly width?: number; readonly height?: number }
      readonly imageInfo: ImageInfo
      /** The last step has written the image for this. */
      readonly isNew?: boolean
    },
  ]
  'kivo-image-picker': [offer: PathSuggestions]
  /** An empty `emojiText` hides the picker. */
  'kivo-emoji-picker': [
    request: { readonly emojiText: string; readonly reference?: Reference | null; readonly block?: Format },
  ]
  'kivo-footnote-tool': [
    request: {
      readonly reference: Reference
      readonly identifier: string
      readonly footnotes: ReadonlyMap<string, Block>
      /** The text that refers to the footnote. */
      readonly block: Content
    },
  ]
  'kivo-front-menu': [request: { readonly reference: Reference; readonly block: Block }]
  'kivo-table-bar': [
    request: {
      readonly reference: Reference
      readonly tableInfo: { readonly barType: BarType }
      readonly block: TableBodyCell
    },
  ]
  'kivo-table-picker': [
    current: { readonly row: number; readonly column: number },
    reference: Reference,
    onPick: (row: number, column: number) => void,
    /** What the table takes the place of. */
    block: Block,
  ]
}

export type EngineEvent = keyof EngineEvents

export type EngineListener<Name extends EngineEvent> = (...values: EngineEvents[Name]) => void

/** The events of the page, whether an element, the document or the window receives them. */
export type PageEvents = HTMLElementEventMap &
  Omit<DocumentEventMap, keyof HTMLElementEventMap> &
  Omit<WindowEventMap, keyof HTMLElementEventMap | keyof DocumentEventMap> & {
    beforecopy: ClipboardEvent
    beforecut: ClipboardEvent
    contentvisibilityautostatechange: ContentVisibilityAutoStateChangeEvent
  }

export type PageListener<Name extends keyof PageEvents> = (event: PageEvents[Name]) => void
