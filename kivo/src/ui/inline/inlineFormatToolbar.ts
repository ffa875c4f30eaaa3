/*
 * Shows a bar of format and colour buttons above text selected within one formattable block, and
 * runs the format keys for that text. Selection changes and the end of a pointer press both lead
 * to `followSelection`, which decides from the drag, composition, focus and search state whether
 * to hide or to render and show. A button or a key ends in `format`, which hands the type to the
 * editor, while colours go from the panel straight to the remembered block. Keys read the
 * selection from the editor itself, so they work while the bar is hidden.
 */
import type { Format } from '../../block/content/formattedText'
import { isFormattable } from '../../commands/format'
import type { FormatType } from '../../config/actions'
import type { InterfaceText } from '../../config/locale'
import { isOfType } from '../../inline/formats/formatsInRange'
import type { Kivo } from '../../kivo'
import type { ResolvedSelection } from '../../selection/resolved'
import { copySelectionState, equalSelections } from '../../selection/state'
import type { SelectionState } from '../../selection/types'
import { isOsx } from '../../utils/platform'
import { BaseFloat, getShortcutHint, type ShortcutOptions } from '../base/baseFloat'
import { lines, toolButton, toolbar } from '../base/controls'
import type { IconName } from '../base/icons'
import { ColorPanel } from './colorPanel'

/**
 * `type` is the format that the button runs and also the name asked for in the host's shortcuts;
 * `hint` is the fallback passed along with it.
 */
type FormatButton = readonly [type: FormatType, label: InterfaceText, icon: IconName, hint: string]

const COMMAND_KEY = isOsx ? '⌘' : 'Ctrl'

/**
 * The order here is the order on the bar. The entry `color` is no format: `render` puts the colour
 * panel's own element in its place.
 */
const BUTTONS: readonly (FormatButton | 'color')[] = [
  ['strong', 'Emphasize', 'format_strong', `${COMMAND_KEY}+B`],
  ['em', 'Italic', 'format_emphasis', `${COMMAND_KEY}+I`],
  ['u', 'Underline', 'format_underline', `${COMMAND_KEY}+U`],
  ['del', 'Strikethrough', 'format_strike', `${COMMAND_KEY}+D`],
  ['mark', 'Highlight', 'highlight', `⇧+${COMMAND_KEY}+H`],
  'color',
  ['inline_code', 'Inline Code', 'code', isOsx ? '⌃+⌘+C' : 'Ctrl+`'],
  ['inline_math', 'Inline Math', 'format_math', `⇧+${COMMAND_KEY}+M`],
  ['link', 'Link', 'format_link', `${COMMAND_KEY}+L`],
  ['image', 'Image', 'format_image', `⇧+${COMMAND_KEY}+I`],
  ['clear', 'Eliminate', 'format_clear', `⇧+${COMMAND_KEY}+R`],
]

/** The engine's own keys, with Control or Command, for a host without key bindings. */
const FORMAT_SHORTCUTS: Readonly<Record<string, FormatType>> = {
  b: 'strong',
  i: 'em',
  u: 'u',
  d: 'del',
  e: 'inline_code',
  l: 'link',
}
/**
 * Chosen when Shift is held, so `e` means `inline_code` without it and `inline_math` with it. The
 * keys are in lower case because `press` lowers the `H` that Shift produces before it looks here.
 */
const FORMAT_SHORTCUTS_SHIFT: Readonly<Record<string, FormatType>> = {
  h: 'mark',
  e: 'inline_math',
  i: 'image',
  r: 'clear',
}

/**
 * Pressed without Control or Command, these leave the bar open; any other key hides it.
 */
const NON_EDITING_KEYS: ReadonlySet<string> = new Set(['Shift', 'Control', 'Meta', 'Alt', 'Tab'])

/** Above text that is selected within one block: its formats and colours. */
export class InlineFormatToolbar extends BaseFloat {
  static readonly pluginName = 'formatPicker'

  protected override readonly staysInDocument = true
  private readonly colorPanel: ColorPanel
  /**
   * The block that the bar was last shown for. `hide` leaves it set, and both the colour panel and
   * `render` work on it.
   */
  private block: Format | null = null
  /**
   * The rectangle that the bar is held at while the pointer is on it; null after `hide`, so the
   * next showing takes a new one.
   */
  private place: DOMRect | null = null
  /** The user may still be selecting. */
  private isDragging = false
  /** What a search has selected: nobody means to format that. */
  private searchSelection: SelectionState | null = null

  constructor(
    kivo: Kivo,
    private readonly host: ShortcutOptions = {},
  ) {
    // The host's options are spread last and so override the placement and offset given here.
    super(kivo, 'pk-format-picker', { placement: 'top', offsetOptions: { mainAxis: 5 }, ...host })
    this.floatBox.classList.add('pk-format-picker-container')
    this.colorPanel = new ColorPanel(kivo, this.container, (changes) => {
      // All colour changes that the panel reports together go into one transaction.
      kivo.transact(() => {
        for (const [kind, value] of changes) this.block?.formatColor(kind, value)
      })
    })

    const { eventCenter, domNode } = kivo
    kivo.on('selection-change', ({ selection }) => this.followSelection(selection))
    kivo.on('shortcut-hints-change', () => {
      if (this.status) this.render()
    })
    eventCenter.attachDOMEvent(domNode, 'pointerdown', () => {
      this.isDragging = true
      // From here on a selection is the user's own, even if it covers the same text that a search
      // had selected.
      this.searchSelection = null
      this.hide()
    })
    // Dragging the selected text ends the press without a release.
    for (const type of ['pointerup', 'pointercancel'] as const)
      eventCenter.attachDOMEvent(document, type, () => this.release(), true)
    eventCenter.attachDOMEvent(domNode, 'compositionstart', () => this.hide())
    eventCenter.attachDOMEvent(domNode, 'keydown', (event: KeyboardEvent) => this.press(event))
    // Focus that goes elsewhere on the page need not change the selection, so it is watched
    // separately.
    eventCenter.attachDOMEvent(document, 'focusin', () => {
      if (this.isFocusOutside) this.hide()
    })
  }

  override hide(): void {
    if (this.status) this.colorPanel.close()
    this.place = null
    super.hide()
  }

  /**
   * The body counts as no focus at all, and the bar's own controls count as inside; otherwise
   * using them would hide the bar.
   */
  private get isFocusOutside(): boolean {
    const focused = document.activeElement
    return focused !== document.body && !this.kivo.hasFocus() && !this.container.contains(focused)
  }

  /** The click that follows hides every tool, so the bar comes with the next frame. */
  private release(): void {
    this.isDragging = false
    requestAnimationFrame(() => {
      // The float may have been taken out of the page before the frame comes.
      if (this.floatBox.isConnected) this.followSelection(this.kivo.getSelection())
    })
  }

  private followSelection(selection: ResolvedSelection | null): void {
    const { editor, isReadOnly } = this.kivo
    // While a search sets the selection, each change is recorded as its own. The record holds
    // until a different selection arrives, so a repeated event for the same match does not bring
    // up the bar.
    if (editor.searchModule.isUpdatingSelection) this.searchSelection = copySelectionState(selection)
    else if (this.searchSelection && !equalSelections(this.searchSelection, selection))
      this.searchSelection = null

    const context = selection?.kind === 'text' ? selection.context : null
    if (!context || context.isCollapsed || !context.isSelectionInSameBlock) {
      this.hide()
      return
    }
    const { anchorBlock } = context
    const isBusy =
      this.isDragging || editor.isComposing || this.isFocusOutside || this.searchSelection !== null
    const block = isBusy || isReadOnly || !isFormattable(anchorBlock) ? null : anchorBlock
    // `rect` is empty when the block is ruled out or the selection has no coordinates; both cases
    // hide the bar.
    const rect = block && context.selectionCoords
    if (!rect) {
      this.hide()
      return
    }

    this.block = block
    this.render()
    this.show({
      contextElement: block.domNode,
      // Read again at each positioning, so the bar follows scrolling and changed text; `rect`
      // serves when the selection has no coordinates any more.
      getBoundingClientRect: () => this.placeOf(context.selectionCoords ?? rect),
    })
  }

  /** A format moves the text by its marks; the buttons must not run away from under the pointer. */
  private placeOf(selected: DOMRect): DOMRect {
    if (!this.place || !this.floatBox.matches(':hover')) this.place = selected
    return this.place
  }

  private render(): void {
    const formats = this.block?.getFormatsInRange().formats ?? []
    const buttons = BUTTONS.map((button) => {
      if (button === 'color') return this.colorPanel.render(formats)
      const [type, key, icon, fallback] = button
      const label = this.t(key)
      return toolButton({
        type,
        icon,
        label,
        tooltip: lines(label, getShortcutHint(this.host, type, fallback)),
        ...(type !== 'clear' && { isActive: formats.some((token) => isOfType(token, type)) }),
        run: () => this.format(type),
      })
    })
    this.container.replaceChildren(toolbar(this.t('Format'), buttons))
  }

  private format(type: FormatType): void {
    this.kivo.format(type)
    // These two hide the bar at once; after the other formats it can stay for a further one.
    if (type === 'link' || type === 'image') this.hide()
  }

  private press(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, shiftKey, altKey } = event
    if (!ctrlKey && !metaKey) {
      if (!NON_EDITING_KEYS.has(key)) this.hide()
      return
    }
    // Control with Alt types characters on many keyboards.
    if (this.host.keyboardShortcuts === false || altKey || this.kivo.isReadOnly) return
    const type = (shiftKey ? FORMAT_SHORTCUTS_SHIFT : FORMAT_SHORTCUTS)[key.toLowerCase()]
    const selection = this.kivo.editor.selection.getTextSelection()
    if (!type || !selection?.isSelectionInSameBlock || !isFormattable(selection.anchor.block)) return
    // Reached only once a format is certain to run, so other combinations, such as Ctrl+C, keep
    // their usual effect.
    event.preventDefault()
    this.format(type)
  }
}
