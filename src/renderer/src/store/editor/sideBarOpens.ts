import { nextTick } from 'vue'
import type { SearchMatch } from '#common/filesystem/search'
import { emitter } from '../../bus'
import { send } from '../../messages'
import { rangeInText } from '../../util/searchMatch'
import type { IFileState } from './documentState'
import type { Tabs } from './tabs'

interface OpenIntent {
  /** Whether the editor takes the focus when the file is there. */
  readonly focus: boolean
  readonly preview: boolean
}

const isSamePath = (a: string, b: string) => fileUtils.isSamePathSync(a, b)

/**
 * Files that the side bar opens. Of several single clicks the last one counts; a double click makes a lasting tab and
 * goes on in the editor.
 */
export function createSideBarOpens({ tabs, UPDATE_CURRENT_FILE, flushActiveEditor }: Tabs) {
  const intents = new Map<string, OpenIntent>()
  let requestCount = 0
  let latest: { readonly id: number; readonly pathname: string } | null = null
  /** Ends the wait of what was typed for the latest file before it was there. */
  let releaseKeys = () => {}

  const intentFor = (pathname: string) =>
    [...intents].find(([intended]) => isSamePath(intended, pathname)) ?? null

  function SET_OPEN_INTENT(pathname: string, focus: boolean, preview = false): void {
    intents.set(pathname, { focus, preview })
  }

  function DISCARD_OPEN_INTENT(pathname: string): void {
    for (const intended of [...intents.keys()]) if (isSamePath(intended, pathname)) intents.delete(intended)
  }

  /** Whether the editor is to take the focus; null when the caller did not say. */
  function TAKE_OPEN_INTENT(pathname: string): boolean | null {
    const [intended, intent] = intentFor(pathname) ?? []
    if (intended === undefined || !intent) return null
    intents.delete(intended)
    return intent.focus
  }

  /** The id for the request to the main process; null when the file is on its way already. */
  function BEGIN_SIDEBAR_OPEN(pathname: string, preview: boolean): number | null {
    if (latest && isSamePath(latest.pathname, pathname)) return null
    requestCount += 1
    latest = { id: requestCount, pathname }
    SET_OPEN_INTENT(pathname, false, preview)
    return requestCount
  }

  function forgetLatest(): void {
    latest = null
    releaseKeys()
  }

  /** The file is there: the next click on it asks again. */
  function SETTLE_SIDEBAR_OPEN(requestId = latest?.id, pathname = latest?.pathname): void {
    if (latest?.id === requestId && latest?.pathname === pathname) forgetLatest()
  }

  /** The file will not come, and what was intended for it does not hold for a later opening. */
  function abandonSideBarOpen(requestId = latest?.id): void {
    if (!latest || latest.id !== requestId) return
    DISCARD_OPEN_INTENT(latest.pathname)
    forgetLatest()
  }

  /** Goes on with the file in the editor, as soon as it is open. */
  function FOCUS_FILE(pathname: string): void {
    const tab = tabs.value.find((open) => isSamePath(open.pathname, pathname))
    if (tab) {
      tab.isPreview = false
      UPDATE_CURRENT_FILE(tab)
      emitter.emit('editor-focus')
    } else {
      DISCARD_OPEN_INTENT(pathname)
      SET_OPEN_INTENT(pathname, true)
    }
  }

  return {
    abandonSideBarOpen,
    FOCUS_FILE,
    SET_OPEN_INTENT,
    DISCARD_OPEN_INTENT,
    TAKE_OPEN_INTENT,
    BEGIN_SIDEBAR_OPEN,
    SETTLE_SIDEBAR_OPEN,
    PEEK_OPEN_INTENT: (pathname: string): OpenIntent | null => intentFor(pathname)?.[1] ?? null,

    CANCEL_PENDING_SIDEBAR_OPEN() {
      if (!latest) return
      send('lv::cancel-pending-preview', latest.id)
      abandonSideBarOpen()
    },

    /** Shows a tab with a match of the search in folders selected, whichever view is on. */
    async SHOW_MATCH(tab: IFileState, match: SearchMatch) {
      flushActiveEditor()
      const range = rangeInText(match, tab.markdown)
      // The view that the session has stored would be put back over the range.
      tab.viewState = null
      UPDATE_CURRENT_FILE(tab)
      tab.kivoIndexCursor = range
      // For the window's first document the views are yet to be made.
      await nextTick()
      emitter.emit('file-changed', { id: tab.id, kivoIndexCursor: range })
    },

    /**
     * The key that is being pressed in the side bar goes to the document, be it the one that is on its way: then the result
     * tells when it is there.
     */
    TYPE_IN_DOCUMENT(): Promise<void> | null {
      emitter.emit('editor-focus')
      if (!latest) return null
      FOCUS_FILE(latest.pathname)
      const opening = new Promise<void>((resolve) => (releaseKeys = resolve))
      desktopBridge.holdKeys(opening)
      return opening
    },
  }
}
