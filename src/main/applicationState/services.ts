/*
 * Declares, as types only, which parts of the main process and of an editor window the session
 * works with.
 */
import type { Desktop } from 'shell'
import type { AppMenu } from '../menu'
import type { Preference } from '../preferences'
import type { AppPaths } from '../utils/environment'
import type { EditorWindow } from '../windows/editorWindow'
import type { ProjectRoots } from '../windows/projectRoots'
import type { WindowManager } from '../windows/windowManager'

/** What the session asks of the rest of the main process. */
export interface SessionServices {
  readonly desktop: Desktop
  readonly paths: AppPaths
  readonly preferences: Preference
  /**
   * `Pick` takes the types from the class itself, so renaming one of these members there fails to
   * compile here.
   */
  readonly menu: Pick<
    AppMenu,
    'addRecentlyUsedDocument' | 'relocateRecentlyUsedDocuments' | 'removeWindowMenu'
  >
  readonly windowManager: Pick<WindowManager, 'pushToAll' | 'withIgnoredFileDeletions'>
}

/**
 * An `EditorWindow` narrowed to the named members, with `projectRoots` narrowed in the same way.
 * Code that takes a `SessionEditor` cannot reach the rest without adding it here.
 */
export interface SessionEditor
  extends Pick<
    EditorWindow,
    | 'addToOpenedFiles'
    | 'bringToFront'
    | 'changeOpenedFilePath'
    | 'destroy'
    | 'id'
    | 'nativeWindow'
    | 'reload'
    | 'removeFromOpenedFiles'
    | 'sessionReady'
    | 'sessionStateId'
  > {
  readonly projectRoots: Pick<ProjectRoots, 'add' | 'remove' | 'restore' | 'roots' | 'snapshot'>
}
