import path, { dirname } from 'node:path'
import { isChildOfDirectory } from '#common/filesystem/paths'

/** The file is open in the window already. */
export const ALREADY_OPEN = -1

/** How well one file fits into one window. */
export interface Candidate {
  readonly id: number | null
  readonly score: number
}

/** Files that open together; without an id they need a window of their own. */
export interface FileGroup {
  readonly windowId: number | null
  readonly fileList: string[]
}

/**
 * How well a file fits into a window: 5 when it lies in one of the window's folders, and 1 for each opened file that
 * lies in a folder above it. All of them by their real paths.
 */
export function scoreFile(real: string, opened: readonly string[], rootKeys: readonly string[]): number {
  if (opened.includes(real)) return ALREADY_OPEN
  const lieAbove = (folder: string) => isChildOfDirectory(path, folder, real)
  return (rootKeys.some(lieAbove) ? 5 : 0) + opened.filter((other) => lieAbove(dirname(other))).length
}

/**
 * Gives each file to the window that has it open, else to the one into which it fits best, else to `activeId`.
 *
 * @param candidates for each window how well each of the files fits into it
 */
export function groupByBestWindow(
  files: readonly string[],
  candidates: readonly (readonly Candidate[])[],
  activeId: number | null,
): FileGroup[] {
  const groups = new Map<number | null, FileGroup>()
  files.forEach((file, index) => {
    const windowId = bestWindow(candidates.flatMap((ofWindow) => ofWindow[index] ?? [])) ?? activeId
    const group = groups.get(windowId) ?? { windowId, fileList: [] }
    group.fileList.push(file)
    groups.set(windowId, group)
  })
  return [...groups.values()]
}

function bestWindow(candidates: readonly Candidate[]): number | null {
  const highest = Math.max(0, ...candidates.map(({ score }) => score))
  const best =
    candidates.find(({ score }) => score === ALREADY_OPEN) ??
    candidates.find(({ score }) => score === highest && highest > 0)
  return best?.id ?? null
}
