import type { SaveFormat } from '#common/applicationState/records'
import { emitter, subscribe } from '../../bus'
import { adjustEnd, type DocumentText, isSameText } from '../../documentText/textPieces'
import { log } from '../../log'
import { request } from '../../messages'
import { usePreferencesStore } from '../preferences'
import { getSessionActions, type SaveResult, scheduleWindowCheckpoint } from '../sessionActions'
import type { IFileState } from './documentState'
import type { Tabs } from './tabs'

interface ContentChange {
  readonly id: string
  readonly text: DocumentText
}

/** In milliseconds; doubled after each failure. */
const FIRST_RETRY = 5000
const LAST_RETRY = 300_000

const isLocked = (tab: IFileState) => tab.readOnly || tab.modeChanging === true

/** What is typed, and how it gets into its file. */
export function createSaving({ currentFile, findTab, flushActiveEditor }: Tabs) {
  const preferences = usePreferencesStore()
  const autoSaveTimers = new Map<string, ReturnType<typeof setTimeout>>()

  function cancelAutoSave(id: string): void {
    clearTimeout(autoSaveTimers.get(id))
    autoSaveTimers.delete(id)
  }

  /** Saves the tab's file when nothing has changed for a while. Where that fails, it is tried again. */
  function HANDLE_AUTO_SAVE({ id, pathname }: Pick<IFileState, 'id' | 'pathname'>): void {
    if (!id || !pathname) throw new Error('HANDLE_AUTO_SAVE: Invalid tab.')
    saveLater(id, preferences.autoSaveDelay, FIRST_RETRY)
  }

  function saveLater(id: string, delay: number, retryDelay: number): void {
    cancelAutoSave(id)
    const save = async () => {
      autoSaveTimers.delete(id)
      const tab = findTab(id)
      if (!tab || tab.isSaved || isLocked(tab) || tab.diskConflict) return
      const result = await getSessionActions()?.save(id, 'auto-save')
      // Whoever has typed on has begun the next one.
      const isOver = result?.status !== 'failed' || autoSaveTimers.has(id) || !preferences.autoSave
      if (!isOver) saveLater(id, retryDelay, Math.min(retryDelay * 2, LAST_RETRY))
    }
    autoSaveTimers.set(
      id,
      setTimeout(() => save().catch(log.error), delay),
    )
  }

  /** Where something kept the tab from being saved. False when there is nothing to save automatically. */
  function resumeAutoSave(tab: IFileState): boolean {
    const isDue = preferences.autoSave && tab.pathname !== '' && !tab.isSaved && !tab.diskConflict
    if (isDue) HANDLE_AUTO_SAVE(tab)
    return isDue
  }

  /** The document is no longer what is on disk. Its text follows with the next flush: a key press must not wait for it. */
  function MARK_EDITED(id: string): void {
    const tab = findTab(id)
    if (!tab || tab.readOnly) return
    tab.isSaved = false
    tab.isPreview = false
    if (tab.pathname && preferences.autoSave && !tab.modeChanging) HANDLE_AUTO_SAVE(tab)
    scheduleWindowCheckpoint()
  }

  /** Takes over a text from one of the views. */
  function LISTEN_FOR_CONTENT_CHANGE({ id, text: written }: ContentChange): void {
    if (!id) throw new Error('Listen for document change but id was not set!')
    const tab = findTab(id)
    if (!tab || tab.readOnly) return
    const text = adjustEnd(written, tab.trimTrailingNewline)
    if (!isSameText(written, tab.text) && !isSameText(text, tab.text)) {
      tab.text = text
      MARK_EDITED(id)
    } else {
      scheduleWindowCheckpoint()
    }
  }

  async function save(saveAs: boolean): Promise<SaveResult | undefined> {
    const tab = currentFile.value
    const session = getSessionActions()
    if (!tab || isLocked(tab) || !session) return undefined
    emitter.emit('document-saving')
    flushActiveEditor()
    const saved = session.save(tab.id, saveAs ? 'save-as' : 'save')
    // What is typed next is the file's name.
    if (saveAs || !tab.pathname) desktopBridge.holdKeys(saved)
    return saved
  }

  /** Changes how the current document is written, unless it is so already. */
  function changeFormat(isSame: (tab: IFileState) => boolean, change: (tab: IFileState) => void): void {
    const tab = currentFile.value
    if (!tab || isLocked(tab) || isSame(tab)) return
    change(tab)
    tab.isSaved = false
    scheduleWindowCheckpoint()
  }

  function SET_LINE_ENDING(lineEnding: SaveFormat['lineEnding']): void {
    changeFormat(
      (tab) => tab.lineEnding === lineEnding,
      (tab) => {
        tab.lineEnding = lineEnding
        tab.adjustLineEndingOnSave = lineEnding !== 'lf'
      },
    )
  }

  /**
   * Who exchanges one old encoding for another sees wrong letters: the file was read in the wrong one. It is read anew then.
   * Written in the other encoding, the wrong letters would stay for good.
   */
  async function setEncoding(encoding: string): Promise<void> {
    const tab = currentFile.value
    if (!tab) return
    const present = tab.encoding.encoding
    const isMisread = present !== encoding && ![present, encoding].some((id) => id.startsWith('utf'))
    const canBeRead = tab.isSaved && tab.pathname !== '' && !isLocked(tab)
    if (isMisread && canBeRead && (await request('lv::read-file-as', tab.pathname, encoding))) return
    if (currentFile.value?.id !== tab.id) return
    changeFormat(
      (current) => current.encoding.encoding === encoding && !current.encoding.isBom,
      (current) => {
        current.encoding = { encoding, isBom: false }
      },
    )
  }

  function LISTEN_FOR_FORMATS(): void {
    subscribe('lv::set-line-ending', SET_LINE_ENDING)
    // What is typed next comes after the text that may be read anew.
    subscribe('lv::set-file-encoding', (encoding) =>
      desktopBridge.holdKeys(setEncoding(encoding).catch(log.error)),
    )
    subscribe('lv::set-final-newline', (mode) =>
      changeFormat(
        (tab) => tab.trimTrailingNewline === mode,
        (tab) => {
          flushActiveEditor()
          tab.trimTrailingNewline = mode
          tab.text = adjustEnd(tab.text, mode)
        },
      ),
    )
  }

  return {
    cancelAutoSave,
    HANDLE_AUTO_SAVE,
    resumeAutoSave,
    MARK_EDITED,
    LISTEN_FOR_CONTENT_CHANGE,
    SET_LINE_ENDING,
    LISTEN_FOR_FORMATS,

    /** With `waitForResult` the caller learns what became of it. */
    FILE_SAVE({ waitForResult = false } = {}): Promise<SaveResult | undefined> | undefined {
      const result = save(false)
      if (waitForResult) return result
      result.catch(log.error)
      return undefined
    },

    FILE_SAVE_AS() {
      save(true).catch(log.error)
    },

    ASK_FOR_SAVE_ALL(closeTabs: boolean) {
      emitter.emit('document-saving')
      flushActiveEditor()
      getSessionActions()?.saveAll(closeTabs).catch(log.error)
    },
  }
}
