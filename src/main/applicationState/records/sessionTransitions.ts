import type { DocumentSnapshot, SessionState, WindowSnapshot } from '#common/applicationState/records'

/** The preferred window when it is there, else the one that was last active. */
export function getActiveSessionWindow(
  windows: readonly WindowSnapshot[],
  preferredId: string | null,
): WindowSnapshot | null {
  const preferred = windows.find((window) => window.id === preferredId)
  if (preferred) return preferred
  return windows.reduce<WindowSnapshot | null>(
    (latest, window) => (latest && latest.lastActivatedAtMs >= window.lastActivatedAtMs ? latest : window),
    null,
  )
}

export function activateSessionWindow(session: SessionState, id: string, nowMs: number): SessionState {
  if (!session.windows.some((window) => window.id === id)) return session
  const windows = session.windows.map((window) =>
    window.id === id ? { ...window, lastActivatedAtMs: nowMs } : window,
  )
  return { ...session, windows, activeWindowId: id }
}

/** Closing the last window keeps it as the one to come back to. */
export function closeSessionWindow(session: SessionState, id: string): SessionState {
  const closed = session.windows.find((window) => window.id === id)
  if (!closed) return session
  const windows = session.windows.filter((window) => window !== closed)
  return {
    ...session,
    windows,
    activeWindowId: getActiveSessionWindow(windows, session.activeWindowId)?.id ?? null,
    lastWindow: windows.length === 0 ? closed : null,
  }
}

/** A quit keeps every window for the next start. */
export function finishSession(session: SessionState): SessionState {
  return { ...session, lifecycle: 'closed' }
}

export function unsavedDocuments(window: WindowSnapshot): readonly DocumentSnapshot[] {
  return window.documents.filter((document) => document.content.kind === 'recovery')
}
