import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import type { FileRecord } from '#common/filesystem/watchRecords'
import { emitter, subscribe } from '../../bus'
import { documentText } from '../../documentText/textPieces'
import { i18n, t } from '../../i18n'
import { log } from '../../log'
import { request } from '../../messages'
import { notification } from '../../notification'
import { scheduleWindowCheckpoint } from '../sessionActions'
import { type DiskVersion, getOptionsFromState, type IFileState } from './documentState'
import type { createTabNotices } from './notices'
import type { createSaving } from './saving'
import type { Tabs } from './tabs'

/** What other programs do to the files of open documents. Unsaved text never gives way unasked. */
export function createDiskChanges(
  { tabs, currentFile, flushActiveEditor }: Tabs,
  { cancelAutoSave, resumeAutoSave }: ReturnType<typeof createSaving>,
  { pushTabNotification }: ReturnType<typeof createTabNotices>,
) {
  const tabOf = (pathname: string) =>
    tabs.value.find((tab) => fileUtils.isSamePathSync(tab.pathname, pathname))

  function follow(record: FileRecord): void {
    const tab = tabOf(record.change.pathname)
    if (!tab) {
      log.info(`LISTEN_FOR_FILE_CHANGE: Cannot find tab for path "${record.change.pathname}".`)
      return
    }
    if (tab.id === currentFile.value?.id) flushActiveEditor()
    if (record.type === 'unlink') fileRemoved(tab, record.change.isDiskGone)
    else fileChanged(tab, record.change)
  }

  function fileRemoved(tab: IFileState, isDiskGone: boolean): void {
    tab.diskMissing = true
    if (!tab.readOnly) tab.isSaved = false
    pushTabNotification({
      tabId: tab.id,
      msg: isDiskGone
        ? t('fileFailure.diskFailed')
        : t('store.editor.fileRemovedOnDisk', { name: tab.filename }),
      style: 'warn',
      exclusiveType: 'file_changed',
    })
    scheduleWindowCheckpoint()
  }

  function fileChanged(tab: IFileState, change: DiskVersion): void {
    const { markdown } = change.data
    const { diskMissing, diskConflict, keptSinceMs } = tab
    tab.keptSinceMs = undefined
    // Some programs delete a file and write it anew. Its text then counts as unsaved, though nobody has typed.
    const isUntouched = tab.isSaved || (diskMissing && tab.markdown === tab.lastSavedMarkdown)
    tab.diskMissing = false
    if (markdown === tab.markdown || isKnown(tab, change.data)) {
      tab.diskConflict = false
      tab.lastSavedMarkdown = markdown
      // The same text can have other line endings now, or another encoding.
      tab.acceptedDiskSha256 = sha256Of(change.data)
      if (tab.isSaved || diskMissing) Object.assign(tab, getOptionsFromState(change.data))
      // It gives way to every change of the file.
      resumeAutoSave(tab)
      if (!tab.isSaved && !diskMissing && !diskConflict) return
      const isMadeGood = markdown === tab.markdown
      tab.notifications = withoutFileNotices(tab).filter(
        ({ exclusiveType }) => !isMadeGood || exclusiveType !== 'save_failed',
      )
      // The main process determines whether the text now counts as saved.
      scheduleWindowCheckpoint()
    } else if (isUntouched) {
      cancelAutoSave(tab.id)
      loadChange(change)
    } else {
      tab.diskConflict = true
      pushTabNotification({
        tabId: tab.id,
        msg: describeChange(tab.filename, change.data, keptSinceMs),
        showConfirm: true,
        exclusiveType: 'file_changed',
        action: (isConfirmed) => {
          // The file may have another name by now, and its old one may be that of another tab's file.
          const { pathname, filename } = tab
          if (isConfirmed) loadChange({ pathname, data: { ...change.data, filename } })
        },
      })
      scheduleWindowCheckpoint()
    }
  }

  /** Takes over the file as it is on disk. In the rendered view that is a step that can be undone. */
  function loadChange({ pathname, data }: DiskVersion): void {
    const tab = tabOf(pathname)
    if (!tab) {
      const title = t('store.editor.errorLoadingTabTitle')
      void notification.notify({
        title,
        message: t('store.editor.errorLoadingTabMessage'),
        type: 'error',
        time: 20_000,
      })
      return
    }
    const { markdown, filename, lineEnding } = data
    // A file that is seen half written can end in the middle of a letter.
    const isInReadingMode = tab.readOnly && !tab.isLockedByFile
    Object.assign(tab, {
      isReadAnew: true,
      pathname,
      filename,
      text: documentText([markdown]),
      lastSavedMarkdown: markdown,
      ...getOptionsFromState(data),
      acceptedDiskSha256: sha256Of(data),
      isSaved: true,
      readOnly: isInReadingMode || data.isLossy,
      isLockedByFile: !isInReadingMode && data.isLossy,
      isPreview: false,
      diskMissing: false,
      diskConflict: false,
      kivoIndexCursor: null,
      notifications: withoutFileNotices(tab),
    } satisfies Partial<IFileState>)
    if (data.isLossy) {
      const msg = t('session.undecodableBytes')
      pushTabNotification({ tabId: tab.id, msg, style: 'warn', exclusiveType: 'file_changed' })
    }
    if (data.isMixedLineEndings) {
      const parameters = { name: filename, lineEnding: lineEnding.toUpperCase() }
      pushTabNotification({ tabId: tab.id, msg: t('store.editor.mixedLineEndingsNormalized', parameters) })
    }
    if (tab.id === currentFile.value?.id)
      emitter.emit('file-changed', { id: tab.id, markdown, isReload: true })
    scheduleWindowCheckpoint()
  }

  /**
   * Undo has taken back what another program wrote, maybe out of sight. The text is then older than the file, which is
   * reported once more: it is in conflict with the text, as if it had been written only now.
   */
  function FALL_BEHIND_FILE(): void {
    const tab = currentFile.value
    if (!tab?.pathname) return
    flushActiveEditor()
    tab.savedBeforeUndo = [...(tab.savedBeforeUndo ?? []), tab.lastSavedMarkdown]
    tab.lastSavedMarkdown = tab.markdown
    tab.acceptedDiskSha256 = null
    scheduleWindowCheckpoint()
    reportFile(tab)
  }

  /** Redo has brought that back. What was known of the file before the undo holds again, if the file is still the same. */
  function CATCH_UP_WITH_FILE(): void {
    const tab = currentFile.value
    const saved = tab?.savedBeforeUndo?.pop()
    // The text may have been saved since the undo: then redo is a change like any other.
    if (!tab || saved === undefined || tab.acceptedDiskSha256 !== null) return
    tab.lastSavedMarkdown = saved
    reportFile(tab)
  }

  const reportFile = ({ pathname, encoding }: IFileState) =>
    void request('lv::read-file-as', pathname, encoding.encoding).catch(log.error)

  return {
    loadChange,
    FALL_BEHIND_FILE,
    CATCH_UP_WITH_FILE,

    LISTEN_FOR_FILE_CHANGE() {
      const run = betweenCompositions()
      subscribe('lv::update-file', (record) => run(() => follow(record)))
    },

    /** The side bar has renamed or moved a file. */
    RENAME_IF_NEEDED({ src, dest }: { src: string; dest: string }) {
      for (const tab of tabs.value) {
        if (tab.pathname !== src) continue
        tab.pathname = dest
        tab.filename = path.basename(dest)
      }
      scheduleWindowCheckpoint()
    },
  }
}

/**
 * Returns a function that runs each task, but not while an input method is composing: what that shows is in no text yet, and
 * would go with the text around it.
 */
function betweenCompositions(): (task: () => void) => void {
  const tasks: (() => void)[] = []
  let isComposing = false
  const runTasks = () => {
    while (!isComposing && tasks.length > 0) tasks.shift()?.()
  }
  const follow = (event: CompositionEvent | KeyboardEvent) => {
    // Where its element is gone, a composition ends without an event. The next key is none of it.
    isComposing = event instanceof KeyboardEvent ? event.isComposing : event.type === 'compositionstart'
    // The browser puts the caret behind the composed text only after this event.
    if (tasks.length > 0) setTimeout(runTasks)
  }
  for (const type of ['compositionstart', 'compositionend', 'keydown'] as const)
    window.addEventListener(type, follow)
  return (task) => {
    tasks.push(task)
    runTasks()
  }
}

const sha256Of = ({ rawBaseline }: LoadedMarkdownFile) =>
  rawBaseline.exists ? rawBaseline.rawSha256 : undefined

function isKnown(
  { lastSavedMarkdown, originSha256 }: IFileState,
  { markdown, rawBaseline }: LoadedMarkdownFile,
) {
  if (lastSavedMarkdown !== undefined) return markdown === lastSavedMarkdown
  return rawBaseline.exists && rawBaseline.rawSha256 === originSha256
}

/** Of a text that a start has brought back, nobody remembers whether it is older than the file. */
function describeChange(name: string, { rawBaseline }: LoadedMarkdownFile, keptSinceMs?: number): string {
  if (keptSinceMs === undefined || !rawBaseline.exists) return t('store.editor.fileChangedOnDisk', { name })
  const inWords = (time: number) =>
    new Date(time).toLocaleString(i18n.locale, { dateStyle: 'medium', timeStyle: 'medium' })
  const isLater = rawBaseline.mtimeMs > keptSinceMs
  const key = isLater ? 'store.editor.fileWrittenLater' : 'store.editor.fileWrittenEarlier'
  return t(key, { name, written: inWords(rawBaseline.mtimeMs), changed: inWords(keptSinceMs) })
}

const withoutFileNotices = ({ notifications }: IFileState) =>
  notifications.filter(({ exclusiveType }) => exclusiveType !== 'file_changed')
