/*
 * Types what a page and the main process send each other about the project's folders and the
 * searches in them. The reply to "lv::rg::start" only confirms it: what is found, and how the
 * search ends, comes as separate pushes.
 */
import type { FileMatches, SearchRequest } from '../filesystem/search'
import type { TreeUpdate } from '../filesystem/watchRecords'
import type { ProjectRootsSnapshot } from '../types/projectRoots'

export interface Requests {
  'lv::project-remove-root'(key: string): boolean
  'lv::project-retry-root'(key: string): boolean
  'lv::project-move-item'(request: SidebarMove): SidebarMoveResult
  'lv::rg::start'(request: SearchRequest): true
}

export interface Messages {
  /** The page can take the content of its folders. */
  'lv::project-renderer-ready'(): void
  'lv::rg::cancel'(searchId: string): void
}

export interface Pushes {
  'lv::project-roots-changed'(snapshot: ProjectRootsSnapshot): void
  'lv::update-object-tree'(update: TreeUpdate): void
  /** A path in a search for files, a file's matches in a search for text. */
  'lv::rg::match'(match: OfSearch & { readonly payload: string | FileMatches }): void
  'lv::rg::progress'(progress: OfSearch & { readonly num: number }): void
  'lv::rg::done'(search: OfSearch): void
  'lv::rg::cancelled'(search: OfSearch): void
  'lv::rg::error'(failure: OfSearch & { readonly error: string }): void
}

/**
 * Part of every search push, as that is all that ties it to its search; "lv::rg::cancel" takes the
 * same kind of id.
 */
interface OfSearch {
  readonly searchId: string
}

export interface SidebarMove {
  readonly rootKey: string
  readonly source: string
  readonly targetDirectory: string
}

/**
 * Test `status` first: `destination` and `message` each exist in one case only.
 */
export type SidebarMoveResult =
  | { readonly status: 'moved'; readonly destination: string }
  | { readonly status: 'canceled' }
  | { readonly status: 'failed'; readonly message: string }
