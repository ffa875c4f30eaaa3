/*
 * Puts a window back where the session last had it, then carries its moves, size changes and focus
 * into the session through `commitState`. Native events lead to a capture of the geometry, which
 * `changeWindow` merges into the window's record. `followGeometry` also replaces the window's
 * `storeGeometry`, which a page checkpoint awaits first, so that its snapshot includes a place
 * that was still waiting to be stored.
 */
import type { Desktop } from 'shell'
import type { WindowGeometry, WindowSnapshot } from '#common/applicationState/records'
import type { HostContext } from '../hostContext'
import { activateSessionWindow } from '../records/sessionTransitions'
import { unchanged } from '../records/unchanged'
import type { ManagedWindow } from './managedWindow'
import { applyWindowGeometry, captureWindowGeometry, type Screen } from './windowGeometry'

const GEOMETRY_DELAY_MS = 200

export function restoreGeometry(host: HostContext, window: ManagedWindow, stored: WindowGeometry): void {
  const { displays, primaryId } = screensOf(host.services.desktop)
  applyWindowGeometry(window.nativeWindow, stored, displays, primaryId)
}

/** Keeps the window's place in the session up to date. `restored` is the place that it was given. */
export async function followGeometry(
  host: HostContext,
  window: ManagedWindow,
  restored: WindowGeometry | undefined,
): Promise<void> {
  const { nativeWindow } = window
  let previous = restored
  let timer: NodeJS.Timeout | undefined

  const store = async () => {
    // An unset `timer` tells `storeGeometry` that no change is waiting, so it is reset before the
    // capture.
    clearTimeout(timer)
    timer = undefined
    // During the delay the window may have been destroyed or have left the session.
    if (nativeWindow.isDestroyed || !host.service.getWindow(window.id)) return
    const { displays, primaryId } = screensOf(host.services.desktop)
    const geometry = captureWindowGeometry(nativeWindow, displays, primaryId, previous)
    // The next capture starts from this one: while the window is maximised, its normal bounds are
    // carried over from here.
    previous = geometry
    await changeWindow(host, window.id, { geometry })
  }
  const report = (error: unknown) => host.report(error, window.id)
  // Each event starts the delay again: events at 0, 50 and 100 ms lead to one store, at 300 ms.
  const storeSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(() => store().catch(report), GEOMETRY_DELAY_MS)
  }
  for (const event of ['move', 'resize', 'maximize', 'unmaximize'] as const) nativeWindow.on(event, storeSoon)
  nativeWindow.on('resizeEnd', () => store().catch(report))
  nativeWindow.on('closed', () => clearTimeout(timer))
  window.storeGeometry = async () => {
    if (timer) await store()
  }
  // Fitting to the present displays can move or shrink the window, so its place may already differ
  // from `restored`.
  await store()
}

/** Notes which window is in use, unless focus only wanders because windows are closing. */
export function followFocus(host: HostContext, window: ManagedWindow, isQuitting: () => boolean): void {
  window.nativeWindow.on('focus', () => {
    if (isQuitting() || !host.service.getWindow(window.id)) return
    host.service
      .commitState((state) => ({
        ...state,
        session: activateSessionWindow(state.session, window.id, Date.now()),
      }))
      .catch((error) => host.report(error, window.id))
  })
}

/** Changes what the session knows of a window, unless there is nothing to change. */
export function changeWindow(
  host: HostContext,
  windowId: string,
  changes: Partial<WindowSnapshot>,
): Promise<void> {
  return host.service.commitState((state) => {
    const windows = state.session.windows.map((window) =>
      window.id === windowId ? unchanged(window, { ...window, ...changes }) : window,
    )
    // Compares by identity. An unknown `windowId` changes no entry, so the state is returned as it
    // was.
    const isSame = windows.every((window, index) => window === state.session.windows[index])
    return isSame ? state : { ...state, session: { ...state.session, windows } }
  })
}

function screensOf(desktop: Pick<Desktop, 'displays'>): { displays: readonly Screen[]; primaryId: string } {
  const displays = desktop.displays()
  return { displays, primaryId: displays.find(({ primary }) => primary)?.id ?? '' }
}
