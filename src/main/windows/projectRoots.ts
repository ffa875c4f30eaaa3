import { randomUUID } from 'node:crypto'
import path, { basename, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { containsPath } from '#common/filesystem/paths'
import type { ProjectRoot, ProjectRootsSnapshot } from '#common/types/projectRoots'
import { disk } from '../filesystem'
import { failureInWords } from '../filesystem/failureWords'
import { t } from '../i18n'

const MOUNT_CHECK_MS = 2000

type Folder = Pick<ProjectRoot, 'key' | 'pathname' | 'needsDisk'>

/** How the roots reach the window's page, the folder watcher and the recent documents. */
interface ProjectRootsEffects {
  publish(snapshot: ProjectRootsSnapshot): void
  /** May throw; the root is then unavailable. */
  watch(root: ProjectRoot): void
  unwatch(root: ProjectRoot): void
  remember(pathname: string): void
}

/** The folders of one window, none inside another, and whether each can be watched. */
export class ProjectRoots {
  readonly #effects: ProjectRootsEffects
  /** Tokens of restored roots whose watch waits for the page, which could not take its events yet. */
  #waiting = new Set<string>()
  #roots: readonly ProjectRoot[] = []
  #revision = 0

  constructor(effects: ProjectRootsEffects) {
    this.#effects = effects
  }

  get roots(): readonly ProjectRoot[] {
    return this.#roots
  }

  snapshot(): ProjectRootsSnapshot {
    return { revision: this.#revision, reason: 'restore', roots: this.#roots }
  }

  /** With `replace` the folder becomes the only root. Rejects, and changes nothing, for a folder that cannot be one. */
  async add(pathname: string, replace = false): Promise<void> {
    const key = await disk.resolveRoot(pathname)
    const needsDisk = await disk.isMountPoint(key)
    if (replace) {
      this.clear()
    } else if (this.#find(key)) {
      this.#publish('reveal', key)
      return
    }
    const other = this.#roots.find((root) => overlap(root.key, key))
    if (other) throw new Error(t('fileFailure.overlappingFolder', { name: basename(other.pathname) }))
    const root = unwatched({ key, pathname, needsDisk })
    this.#roots = [...this.#roots, root]
    this.#effects.remember(root.pathname)
    this.#publish(replace ? 'replace' : 'add', key)
    this.#watch(root)
  }

  remove(key: string): boolean {
    const root = this.#find(key)
    if (!root) return false
    this.#roots = this.#roots.filter((other) => other !== root)
    this.#effects.unwatch(root)
    this.#publish('remove', key)
    return true
  }

  /** Tries again to reach and watch a folder. True when there is such a root, whatever the outcome. */
  async retry(key: string): Promise<boolean> {
    const root = this.#find(key)
    if (!root) return false
    this.#effects.unwatch(root)
    const fresh = unwatched(root)
    this.#replace(fresh)
    try {
      if ((await disk.resolveRoot(root.pathname)) !== key) throw new Error('Folder location changed')
    } catch (error) {
      this.setStatus(key, fresh.watchToken, 'unavailable', failureInWords(error))
      return true
    }
    if (this.#find(key) !== fresh) return true
    this.#publish('status', key)
    this.#watch(fresh)
    return true
  }

  /** Reports of a watch that is no longer the root's own are ignored. */
  setStatus(key: string, watchToken: string, status: ProjectRoot['status'], error?: string): void {
    const root = this.#find(key)
    if (root?.watchToken !== watchToken) return
    const { error: _, ...known } = root
    this.#replace({ ...known, status, ...(error === undefined ? {} : { error }) })
    this.#publish('status', key)
  }

  /** Lists the folders of a stored window. Their watches start with `startRestored`, and find out whether they are there. */
  restore(folders: readonly Folder[]): void {
    this.clear()
    for (const root of folders.map(unwatched)) {
      if (!this.#roots.some((other) => overlap(other.key, root.key))) this.#roots = [...this.#roots, root]
    }
    this.#waiting = new Set(this.#roots.map((root) => root.watchToken))
    this.#publish('restore')
  }

  startRestored(): void {
    for (const root of this.#roots) if (this.#waiting.delete(root.watchToken)) this.#watch(root)
  }

  clear(): void {
    const roots = this.#roots
    this.#roots = []
    this.#waiting.clear()
    for (const root of roots) this.#effects.unwatch(root)
  }

  #find(key: string): ProjectRoot | undefined {
    return this.#roots.find((root) => root.key === key)
  }

  #replace(root: ProjectRoot): void {
    this.#roots = this.#roots.map((other) => (other.key === root.key ? root : other))
  }

  async #watch(root: ProjectRoot): Promise<void> {
    const { key, watchToken, needsDisk } = root
    const isCurrent = () => this.#find(key)?.watchToken === watchToken
    // What is made in the folder that stands there without the disk is out of sight when that is back.
    while (needsDisk && isCurrent() && !(await disk.isMountPoint(key).catch(() => true))) {
      if (this.#find(key)?.status === 'loading') this.setStatus(key, watchToken, 'unavailable')
      await wait(MOUNT_CHECK_MS, undefined, { ref: false })
    }
    if (!isCurrent()) return
    try {
      this.#effects.watch(root)
    } catch (error) {
      this.setStatus(key, watchToken, 'unavailable', failureInWords(error))
    }
  }

  #publish(reason: ProjectRootsSnapshot['reason'], targetKey?: string): void {
    this.#revision += 1
    this.#effects.publish({
      revision: this.#revision,
      reason,
      ...(targetKey === undefined ? {} : { targetKey }),
      roots: this.#roots,
    })
  }
}

function unwatched({ key, pathname, needsDisk }: Folder): ProjectRoot {
  return { key, pathname: resolve(pathname), needsDisk, watchToken: randomUUID(), status: 'loading' }
}

/** Whether one of two folders contains the other. */
function overlap(a: string, b: string): boolean {
  return containsPath(path, a, b) || containsPath(path, b, a)
}
