import type { Point, PopupMenuItem } from '#common/bridge/pageGlobals'
import { log } from '../log'
import { listen } from '../messages'
import { together } from '../util'

/** A menu whose items take a payload cannot be shown without one. */
type Handed<Payload> = undefined extends Payload ? [] : [payload: Payload]

export interface ContextMenuItem<Payload = void> extends Omit<PopupMenuItem, 'submenu'> {
  readonly submenu?: ContextMenu<Payload>
  readonly click?: (...payload: Handed<Payload>) => void
}

/** A null stands for an item that is left out. */
export type ContextMenu<Payload = void> = readonly (ContextMenuItem<Payload> | null)[]

type Handlers<Payload> = Map<string, ContextMenuItem<Payload>['click']>

export const SEPARATOR = { type: 'separator' } as const

/** Never restarts, so two menus that overlap in time cannot run each other's items. */
let itemCount = 0

let openMenus = 0

/** Shows a native menu at a point of the page. The `click` of the chosen item is called with `payload`. */
export function popupContextMenu<Payload = void>(
  items: ContextMenu<Payload>,
  position?: Point,
  ...payload: Handed<Payload>
): void {
  const handlers: Handlers<Payload> = new Map()
  const template = serialize(items, handlers)
  // A menu that takes the place of another one hears of the end of that first.
  let earlierMenus = openMenus
  openMenus += 1
  // Not `subscribe`: the menu may outlive the component that opened it.
  const stop = together([
    listen('lv::menu::click', ({ id }) => {
      try {
        handlers.get(id ?? '')?.(...payload)
      } catch (error) {
        log.error('A menu item failed', error)
      }
    }),
    listen('lv::menu::closed', () => {
      earlierMenus -= 1
      if (earlierMenus >= 0) return
      openMenus -= 1
      stop()
    }),
  ])
  desktopBridge.windowControl.popupMenu(template, position && { x: position.x, y: position.y })
}

function serialize<Payload>(items: ContextMenu<Payload>, handlers: Handlers<Payload>): PopupMenuItem[] {
  return items
    .filter((item) => item !== null)
    .map(({ id: prefix, label, type, accelerator, enabled, checked, submenu, click }) => {
      if (type === 'separator') return SEPARATOR
      itemCount += 1
      const id = prefix ? `${prefix}-mi-${itemCount}` : `mi-${itemCount}`
      handlers.set(id, click)
      return {
        id,
        label,
        type,
        accelerator,
        enabled: enabled !== false,
        checked: Boolean(checked),
        submenu: submenu && serialize(submenu, handlers),
      }
    })
}
