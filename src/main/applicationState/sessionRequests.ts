/*
 * Connects what the pages send to the parts of the session that do the work. One-way messages are
 * handled where they are registered and dropped when no window has the sending page, while
 * requests that need an answer are in a table built by `sessionHandlers`. Registering, saving and
 * closing documents first compare the page's context token with the window's, so that a page which
 * has been replaced cannot change what its successor shows. The preference requests touch no
 * document and need no token.
 */
import type { Page } from 'shell'
import type { WindowInitialization } from '#common/applicationState/protocol'
import type { Requests as PreferenceRequests } from '#common/channels/preferences'
import type { Requests } from '#common/channels/session'
import { log } from '../utils/logger'
import { isCheckpointRequest } from './checkpoints/checkpointRequest'
import type { SessionClosing } from './closing/sessionClosing'
import type { DocumentOpening } from './documents/opening'
import type { DocumentSaving } from './documents/saving'
import type { HostContext } from './hostContext'
import type { ManagedWindow } from './windows/managedWindow'
import { isTakenIn, type PageCheckpoints } from './windows/pageCheckpoints'

interface SessionParts {
  readonly host: HostContext
  readonly checkpoints: PageCheckpoints
  readonly opening: DocumentOpening
  readonly saving: DocumentSaving
  readonly closing: SessionClosing
  /**
   * A page calls this first, through `get-window-initialization`, which sets the window's token.
   * `pageInitialized` comes once the page shows the result: it shows the window and delivers the
   * notices held until then.
   */
  initializePage(window: ManagedWindow): Promise<WindowInitialization>
  pageInitialized(window: ManagedWindow): void
  restoreUnsaved(): Promise<void>
}

type SessionRequests = Requests &
  Pick<PreferenceRequests, `lv::preferences::${'get' | 'update' | 'choose-directory'}`>

/**
 * A request declared in the channels without a handler here, or with a wrong answer type, does not
 * compile.
 */
type Handlers = {
  readonly [Name in keyof SessionRequests]: (
    sender: Page,
    ...values: Parameters<SessionRequests[Name]>
  ) => ReturnType<SessionRequests[Name]> | Promise<ReturnType<SessionRequests[Name]>>
}

/**
 * Handles the session's requests. A page's values are not trusted to match their types: what matters is checked here.
 */
export function registerSessionRequests(parts: SessionParts): void {
  const { host } = parts
  const { messages } = host.services.desktop
  // Finds nothing once a vanished window has been removed from `host.windows`, though a message of
  // its page may still arrive.
  const windowOf = (sender: Page) =>
    [...host.windows.values()].find(({ editor }) => editor.nativeWindow?.page === sender)
  messages.on('lv::window-initialized', (sender) => {
    const window = windowOf(sender)
    if (window) parts.pageInitialized(window)
  })
  messages.on('lv::state::draft', (sender, draft) => {
    const window = windowOf(sender)
    if (window) parts.checkpoints.keepDraft(window, draft)
  })
  messages.on('lv::state::draft-view', (sender, draft) => {
    const window = windowOf(sender)
    if (window) parts.checkpoints.keepDraftView(window, draft)
  })
  messages.on('lv::state::offer-selected-part', (sender, part) => {
    const window = windowOf(sender)
    const text = window && host.service.getPart(window.id, part)
    if (!text) return
    const failed = (error: unknown) => log.error('A selected text could not be offered:', error)
    host.services.desktop.clipboard.offerSelectedText(text).catch(failed)
  })
  // The table's type has paired each name with its handler; `Object.entries` forgets that.
  const anyRequest: { handle(name: string, handler: unknown): void } = messages
  for (const [name, handler] of Object.entries(sessionHandlers(parts))) anyRequest.handle(name, handler)
}

function sessionHandlers(parts: SessionParts): Handlers {
  // `host.service` is not taken out here: `SessionHost` builds this table in its constructor,
  // before the session has begun, so each handler has to read it when it runs.
  const { host, checkpoints, opening, saving, closing } = parts
  const { desktop, preferences, windowManager } = host.services
  // Each initialization gives the window a new `pageToken`. If a page loaded with A and its reload
  // got B, a late request with A is refused. Before the first load the token is null, which no
  // string matches.
  const isCurrent = (window: ManagedWindow, contextToken: string) =>
    host.service.getWindow(window.id) !== null && contextToken === window.pageToken

  return {
    'lv::state::get-window-initialization': (sender) => parts.initializePage(host.windowOf(sender)),

    'lv::state::restore-unsaved': async (sender) => {
      host.windowOf(sender)
      await parts.restoreUnsaved()
    },

    'lv::state::register-untitled': async (sender, request) => {
      const window = host.windowOf(sender)
      const { contextToken, title, markdown = '', selected = true } = request
      if (!isCurrent(window, contextToken)) return { status: 'failed', reason: 'stale-context' }
      // The defaults above replace only `undefined`, so a `markdown` of null is refused here.
      if (typeof title !== 'string' || typeof markdown !== 'string') {
        return { status: 'failed', reason: 'invalid-data' }
      }
      return { status: 'registered', document: await opening.newDocument(window, title, markdown, selected) }
    },

    'lv::state::checkpoint': async (sender, sent) => {
      const window = host.windowOf(sender)
      // The steps below use the request returned here, not `sent`, since that is the one the
      // service gets.
      const request = checkpoints.withDraftedEdits(window, sent)
      // A page that sends a checkpoint is responding, so a close that had given it up no longer
      // counts.
      window.isPageGivenUp = false
      const result = await host.service.checkpoint(window.id, request)
      if (result.status === 'failed' && result.reason === 'stale-context') await window.contextChange
      // The fields are read from here on, so a malformed request leaves with the service's answer
      // and changes no preview.
      if (!isCheckpointRequest(request)) return result
      if (isTakenIn(result)) {
        const { previewDocumentId } = request
        const documents = host.service.getWindow(window.id)?.documents ?? []
        // With documents a and b, a preview id of c becomes null, as it does when the window has
        // left the session.
        window.previewId = documents.some(({ id }) => id === previewDocumentId) ? previewDocumentId : null
      }
      checkpoints.received(window, request, result)
      return result
    },

    'lv::state::save-document': async (sender, contextToken, documentId, kind) => {
      const window = host.windowOf(sender)
      if (!isCurrent(window, contextToken)) return { status: 'failed' }
      return saving.saveDocument(window, documentId, kind)
    },

    'lv::state::close-documents': async (sender, contextToken, ids) => {
      const window = host.windowOf(sender)
      // `Array.isArray` has to come first, as `every` would throw on another value. One wrong id
      // refuses the whole list: with ['a', 3] nothing is closed.
      const areIds = Array.isArray(ids) && ids.every((id) => typeof id === 'string')
      if (!isCurrent(window, contextToken) || !areIds) return { status: 'failed' }
      return closing.closeDocuments(window, ids)
    },

    'lv::preferences::get': () => preferences.getAll(),

    'lv::preferences::update': (_sender, patch) => {
      const result = preferences.update(patch)
      // A patch that was not stored is reported to the sender alone, through the result.
      if (result.status === 'persisted') {
        windowManager.pushToAll('lv::preferences::changed', result.preferences)
      }
      return result
    },

    'lv::preferences::choose-directory': async (sender) => {
      // A dialog that ends without a choice gives an empty list, which the page receives as null.
      const [folder] = await desktop.dialogs.showOpen(sender.window, { choose: 'folder' })
      return folder ?? null
    },
  }
}
