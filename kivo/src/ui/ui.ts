import { EVENT_KEYS } from '../config/constants'
import type { Engine, FloatingTools } from '../engine'

/** A tool that floats over the text: a menu, a picker, a toolbar, a button beside a block. */
export interface FloatingTool {
  readonly name: string
  /** Whether Enter, Escape, Tab and the arrows up and down are the tool's while it is shown. */
  readonly capturesContentKeydown?: boolean
  /** True while Enter has nothing to choose in it, and is the text's. */
  readonly leavesEnter?: boolean
  hide(): void
}

const CAPTURED_KEYS: ReadonlySet<string> = new Set([
  EVENT_KEYS.Enter,
  EVENT_KEYS.Escape,
  EVENT_KEYS.Tab,
  EVENT_KEYS.ArrowUp,
  EVENT_KEYS.ArrowDown,
])

/** The floating tools that are shown now. They report themselves by the events "kivo-float" and "kivo-float-button". */
export class Ui implements FloatingTools {
  readonly shownFloat = new Set<FloatingTool>()
  private readonly shownButtons = new Set<FloatingTool>()

  constructor({ eventCenter }: Pick<Engine, 'eventCenter'>) {
    eventCenter.on('kivo-float', (tool: FloatingTool, isShown: boolean) =>
      remember(this.shownFloat, tool, isShown),
    )
    eventCenter.on('kivo-float-button', (button: FloatingTool, isShown: boolean) =>
      remember(this.shownButtons, button, isShown),
    )
  }

  hideAllFloatTools(): void {
    for (const tool of [...this.shownFloat, ...this.shownButtons]) tool.hide()
  }

  /** True when a shown tool takes the key. */
  handleContentKeydown(event: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'preventDefault'>): boolean {
    const extendsSelection = event.shiftKey && event.key.startsWith('Arrow')
    if (!CAPTURED_KEYS.has(event.key) || extendsSelection) return false
    const isTaken = [...this.shownFloat].some(
      (tool) => tool.capturesContentKeydown && !(event.key === EVENT_KEYS.Enter && tool.leavesEnter),
    )
    if (!isTaken) return false
    event.preventDefault()
    return true
  }
}

function remember(shown: Set<FloatingTool>, tool: FloatingTool, isShown: boolean): void {
  if (isShown) shown.add(tool)
  else shown.delete(tool)
}
