import type { Accessor } from '../app/accessor'
import type { AppMenu } from '../app/services'
import type { EditorWindow } from '../windows/editorWindow'
import type { ProjectRoots } from '../windows/projectRoots'
import type { WindowManager } from '../windows/windowManager'

/** What the session asks of the rest of the main process. */
export interface SessionServices extends Pick<Accessor, 'desktop' | 'paths' | 'preferences'> {
  readonly menu: Pick<
    AppMenu,
    'addRecentlyUsedDocument' | 'relocateRecentlyUsedDocuments' | 'removeWindowMenu'
  >
  readonly windowManager: Pick<WindowManager, 'pushToAll' | 'withIgnoredFileDeletions'>
}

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
