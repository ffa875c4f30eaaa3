import type { ProjectViewState, WorkspaceDescriptor } from '../../../../common/applicationState/records'
import type { ProjectRootsSnapshot } from '../../../../common/types/projectRoots'

/** The side bar's part in the session. */
export interface ProjectSession {
  applyRoots(roots: ProjectRootsSnapshot): void
  restoreView(workspace: WorkspaceDescriptor | null, view: ProjectViewState): void
  captureView(workspace: WorkspaceDescriptor | null): ProjectViewState
  /** A name is being typed in the tree: a document that opens meanwhile must not take the focus. */
  readonly isRenaming: boolean
}

let project: ProjectSession | null = null

export function setProjectSession(session: ProjectSession | null): void {
  project = session
}

export function getProjectSession(): ProjectSession | null {
  return project
}
