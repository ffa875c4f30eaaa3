/*
 * Supplies the values to begin with, a window's layout and an application state without windows or
 * workspaces, as new objects at each call, so that no two callers share one.
 */
import type { ApplicationState, WindowLayout } from './records'

export interface LayoutPreferences {
  readonly tocPosition: 'left' | 'right'
  readonly sourceCodeModeEnabled: boolean
}

/**
 * The default stands in only for a missing argument as a whole; a caller who passes preferences
 * gives both.
 */
export function createDefaultLayout(
  preferences: LayoutPreferences = { tocPosition: 'left', sourceCodeModeEnabled: false },
): WindowLayout {
  return {
    sidebar: {
      visible: false,
      activeView: 'files',
      preferredWidthPx: 280,
      openedFiles: { expanded: true, preferredHeightPx: 112 },
    },
    outline: { visible: true, position: preferences.tocPosition, preferredWidthPx: 220 },
    tabBar: { visible: false },
    modes: { sourceCode: preferences.sourceCodeModeEnabled, focus: false, typewriter: false },
  }
}

/**
 * The id and the time come from the caller, so equal arguments give equal states.
 */
export function createEmptyApplicationState(sessionId: string, nowMs: number): ApplicationState {
  return {
    schemaVersion: 1,
    revision: 0,
    updatedAtMs: nowMs,
    session: { id: sessionId, lifecycle: 'running', windows: [], activeWindowId: null, lastWindow: null },
    recentWorkspaces: [],
    lastActiveWorkspaceId: null,
    recentEmptyWindowLayout: null,
  }
}
