import { stat } from 'node:fs/promises'

interface OwnSave {
  readonly windowId: number
  readonly pathname: string
  readonly duration: number
  readonly start: number
}

/** The echoes of a window's own saves, which must not come back to it as changes from outside. */
export class OwnSaves {
  #saves: readonly OwnSave[] = []

  add(windowId: number, pathname: string, duration: number): void {
    this.#saves = [...this.#saves, { windowId, pathname, duration, start: Date.now() }]
  }

  clear(): void {
    this.#saves = []
  }

  /**
   * Whether a change that is seen now is such an echo. A save is used up by the first change that is held against it.
   * One that comes late is told by the file's time, unless that comes from the clock of another machine.
   */
  async explain(windowId: number, pathname: string, hasOwnClock: boolean): Promise<boolean> {
    for (const save of this.#saves.filter((one) => one.windowId === windowId && one.pathname === pathname)) {
      this.#saves = this.#saves.filter((one) => one !== save)
      if (Date.now() - save.start < save.duration) return true
      if (!hasOwnClock && (await modifiedAt(pathname)) - save.start < save.duration) return true
    }
    return false
  }
}

async function modifiedAt(pathname: string): Promise<number> {
  return stat(pathname).then(
    ({ mtimeMs }) => mtimeMs,
    () => Number.POSITIVE_INFINITY,
  )
}
