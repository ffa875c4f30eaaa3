/*
 * Wires the application together in a fixed order: first the handlers for page requests, then the
 * container they draw on, then the `App` that opens windows. The handlers are given a function
 * instead of the container itself, because they are registered before it exists. File moves go
 * from the page to its editor window and on to that window's session.
 */
import type { Desktop } from 'shell'
import type { CommandLine } from '../cli'
import { mainEvents } from '../events'
import { registerSandboxIpcHandlers } from '../ipc'
import type { FileOperations } from '../ipc/files'
import type { Preference } from '../preferences'
import type { AppEnvironment } from '../utils/environment'
import { InitializationError } from '../utils/startError'
import { toError } from '../utils/toError'
import { Accessor } from './accessor'
import { App } from './app'

/** Builds everything that the first page may ask for. */
export function buildApplication(
  desktop: Desktop,
  env: AppEnvironment,
  preferences: Preference,
  args: CommandLine,
): App {
  let accessor: Accessor | null = null
  /** No page asks before the container is there. */
  const container = () => {
    // Reached if a request needs the container before the constructor below has returned.
    if (!accessor) throw new Error('Quirelle is still starting')
    return accessor
  }
  const closeServices = registerSandboxIpcHandlers(desktop, fileOperations(container), {
    // Read from `preferences` directly at each call, so this answer does not depend on the
    // container.
    plantumlServer: () => preferences.getItem('plantumlServer'),
    uploader: () => container().dataCenter.getAll(),
  })
  desktop.on('allWindowsClosed', closeServices)
  try {
    accessor = new Accessor(desktop, env, preferences)
  } catch (error) {
    // Whatever building the container throws leaves here as one error type, which the caller can
    // tell from other failures.
    throw new InitializationError(toError(error))
  }
  mainEvents.on('language-changed', (language) => {
    for (const window of desktop.windows) window.page.push('language-changed', language)
  })
  return new App(accessor, args)
}

/** Moves that pages ask for go through the session of their window, so that open documents follow their files. */
function fileOperations(container: () => Accessor): FileOperations {
  return {
    trapsIn: (folder) => container().windowManager.watcher.trapsIn(folder),
    async moveInProject(sender, request) {
      const { sessionHost, windowManager } = container()
      const editor = windowManager.getEditorForPage(sender)
      // A move inside a project needs the session id of an editor window, so there is no fallback
      // as in `move`.
      if (!editor) throw new Error('Project session unavailable')
      return sessionHost.moveSidebarItem(editor.sessionStateId, request)
    },
    async move(sender, source, destination, write) {
      const { sessionHost, windowManager } = container()
      const editor = windowManager.getEditorForPage(sender)
      // A page without an editor has no session to update, so the write runs directly. Otherwise
      // the session receives `write` along with both paths.
      return editor ? sessionHost.moveResource(editor.sessionStateId, source, destination, write) : write()
    },
  }
}
