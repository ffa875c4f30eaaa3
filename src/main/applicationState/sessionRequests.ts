import type { Page } from 'shell'
import type { SessionRequests, WindowInitialization } from '../../common/applicationState/protocol'
import { isCheckpointRequest } from './checkpointRequest'
import type { DocumentOpening } from './documentOpening'
import type { DocumentSaving } from './documentSaving'
import type { ManagedWindow } from './managedWindow'
import { isTakenIn, type PageCheckpoints } from './pageCheckpoints'
import type { RunningSession } from './runningSession'
import type { SessionClosing } from './sessionClosing'

export interface SessionParts {
  readonly session: RunningSession
  readonly checkpoints: PageCheckpoints
  readonly opening: DocumentOpening
  readonly saving: DocumentSaving
  readonly closing: SessionClosing
  initializePage(window: ManagedWindow): Promise<WindowInitialization>
  pageInitialized(window: ManagedWindow): void
  restoreUnsaved(): Promise<void>
}

type Handlers = {
  readonly [Name in keyof SessionRequests]: (
    sender: Page,
    ...values: Parameters<SessionRequests[Name]>
  ) => ReturnType<SessionRequests[Name]> | Promise<ReturnType<SessionRequests[Name]>>
}

/** Answers the pages. What they send is what it should be only as far as it is checked. */
export function registerSessionRequests(parts: SessionParts): void {
  const { session } = parts
  const { messages } = session.services.desktop
  messages.on('lv::window-initialized', (sender) => {
    const window = [...session.windows.values()].find(({ editor }) => editor.nativeWindow?.page === sender)
    if (window) parts.pageInitialized(window)
  })
  for (const [name, handler] of Object.entries(sessionHandlers(parts))) messages.handle(name, handler)
}

function sessionHandlers(parts: SessionParts): Handlers {
  const { session, checkpoints, opening, saving, closing } = parts
  const { desktop, preferences, windowManager } = session.services
  const isCurrent = (window: ManagedWindow, contextToken: string) =>
    session.service.getWindow(window.id) !== null && contextToken === window.pageToken

  return {
    'lv::state::get-window-initialization': (sender) => parts.initializePage(session.windowOf(sender)),

    'lv::state::restore-unsaved': async (sender) => {
      session.windowOf(sender)
      await parts.restoreUnsaved()
    },

    'lv::state::register-untitled': async (sender, request) => {
      const window = session.windowOf(sender)
      const { contextToken, title, markdown = '', selected = true } = request
      if (!isCurrent(window, contextToken)) return { status: 'failed', reason: 'stale-context' }
      if (typeof title !== 'string' || typeof markdown !== 'string') {
        return { status: 'failed', reason: 'invalid-data' }
      }
      return { status: 'registered', document: await opening.newDocument(window, title, markdown, selected) }
    },

    'lv::state::checkpoint': async (sender, request) => {
      const window = session.windowOf(sender)
      const result = await session.service.checkpoint(window.id, request)
      if (result.status === 'failed' && result.reason === 'stale-context') await window.contextChange
      if (!isCheckpointRequest(request)) return result
      if (isTakenIn(result)) {
        const { previewDocumentId } = request
        const documents = session.service.getWindow(window.id)?.documents ?? []
        window.previewId = documents.some(({ id }) => id === previewDocumentId) ? previewDocumentId : null
      }
      checkpoints.answered(window, request, result)
      return result
    },

    'lv::state::save-document': async (sender, contextToken, documentId, saveAs) => {
      const window = session.windowOf(sender)
      if (!isCurrent(window, contextToken)) return { status: 'failed' }
      return saving.saveDocument(window, documentId, saveAs === true)
    },

    'lv::state::close-documents': async (sender, contextToken, ids) => {
      const window = session.windowOf(sender)
      const areIds = Array.isArray(ids) && ids.every((id) => typeof id === 'string')
      if (!isCurrent(window, contextToken) || !areIds) return { status: 'failed' }
      return closing.closeDocuments(window, ids)
    },

    'lv::preferences::get': () => preferences.getAll(),

    'lv::preferences::update': (_sender, patch) => {
      const result = preferences.update(patch)
      if (result.status === 'persisted') {
        windowManager.pushToAll('lv::preferences::changed', result.preferences)
      }
      return result
    },

    'lv::preferences::choose-directory': async (sender) => {
      const [folder] = await desktop.dialogs.showOpen(sender.window, { choose: 'folder' })
      return folder ?? null
    },
  }
}
