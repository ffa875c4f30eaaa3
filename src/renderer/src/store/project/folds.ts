import { STATE_LIMITS } from '#common/applicationState/records'
import { getSubdirectoriesFromRoot, type ProjectTreeFolder } from './treeCtrl'

const LIMIT = STATE_LIMITS.collapsedPathsPerRoot

/**
 * Which folders of a root are folded, as paths relative to it; the empty path is the root itself. A folder's fold
 * outlives its node, so it is still known when a root that has vanished returns.
 */
export class Folds {
  readonly #collapsed: Set<string>
  /** Remembered folds are still to be given to folders that the watcher has not reported yet. */
  restoring: boolean
  /** The stored list was cut short, so a folder that it lacks was not necessarily open. */
  readonly #isPartial: boolean

  constructor(
    private readonly tree: ProjectTreeFolder,
    remembered: readonly string[] | null,
  ) {
    this.#collapsed = new Set(remembered)
    this.restoring = remembered !== null
    this.#isPartial = remembered?.length === LIMIT
    this.adopt([tree, ...descendants(tree)])
  }

  /** Folds or unfolds folders that are new in the tree, outermost first. */
  adopt(folders: readonly ProjectTreeFolder[]): void {
    for (const folder of folders) {
      const own = this.#pathOf(folder)
      const wasCollapsed = () => this.#collapsed.has(own) || (this.#isPartial && this.#isHidden(own))
      this.set(folder, this.restoring ? wasCollapsed() : folder !== this.tree)
    }
  }

  set(folder: ProjectTreeFolder, isCollapsed: boolean): void {
    folder.isCollapsed = isCollapsed
    if (isCollapsed) this.#collapsed.add(this.#pathOf(folder))
    else this.#collapsed.delete(this.#pathOf(folder))
  }

  /** The folded folders of the tree. While it is incomplete, also those that it does not hold. */
  collect(isComplete: boolean): string[] {
    const inTree = [this.tree, ...descendants(this.tree)]
      .filter(({ isCollapsed }) => isCollapsed)
      .map((folder) => this.#pathOf(folder))
    return isComplete && !this.restoring ? inTree : [...new Set([...this.#collapsed, ...inTree])]
  }

  /** As many as can be stored. Of too many, those that the user sees are kept. */
  capture(isComplete: boolean): string[] {
    const all = this.collect(isComplete)
    if (all.length <= LIMIT) return safeFolds(all)
    const hidden = new Set(all.filter((own) => this.#isHidden(own)))
    return safeFolds([...all.filter((own) => !hidden.has(own)), ...hidden])
  }

  #isHidden(own: string): boolean {
    for (let end = own.indexOf(path.sep); end > 0; end = own.indexOf(path.sep, end + 1)) {
      if (this.#collapsed.has(own.slice(0, end))) return true
    }
    return false
  }

  #pathOf(folder: ProjectTreeFolder): string {
    return getSubdirectoriesFromRoot(this.tree.pathname, folder.pathname)?.join(path.sep) ?? ''
  }
}

/** Only paths that stay inside their root, each once, and no more than can be stored. */
export function safeFolds(paths: readonly string[]): string[] {
  const staysInside = (relative: string) => !/^([a-z]:|[\\/])|(^|[\\/])\.\.([\\/]|$)/i.test(relative)
  return [...new Set(paths.filter(staysInside))].slice(0, LIMIT)
}

function descendants(folder: ProjectTreeFolder, found: ProjectTreeFolder[] = []): ProjectTreeFolder[] {
  for (const child of folder.folders) {
    found.push(child)
    descendants(child, found)
  }
  return found
}
