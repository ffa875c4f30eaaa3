interface Save {
  readonly number: number
  readonly rawSha256: string
}

/**
 * What windows write into their files themselves, which must not come back to them as a change from outside. A save is
 * recognised by its bytes: formatters and synchronisation write within moments of a save, and may put back what an
 * earlier save wrote. Those changes must be reported.
 */
export class OwnSaves {
  /** By window and path, since the version of somebody else that was seen last. */
  readonly #saves = new Map<string, readonly Save[]>()
  /** By window and path, the last save that is complete. */
  readonly #onDisk = new Map<string, number>()
  #count = 0

  /** The window is about to write. On a slow disk the text is seen there long before the write has ended. */
  begin(windowId: number, pathname: string, rawSha256: string): void {
    const key = keyOf(windowId, pathname)
    this.#count += 1
    this.#saves.set(key, [...(this.#saves.get(key) ?? []), { number: this.#count, rawSha256 }])
  }

  /** A text that was not written comes from somebody else when it is in the file after all. */
  end(windowId: number, pathname: string, isWritten: boolean): void {
    const key = keyOf(windowId, pathname)
    const saves = this.#saves.get(key) ?? []
    const last = saves.at(-1)
    if (!isWritten) this.#saves.set(key, saves.slice(0, -1))
    else if (last) this.#onDisk.set(key, last.number)
  }

  /** Once the file was missing or unwatched, a saved text that is there again is a change like any other. */
  forget(windowId: number, pathname: string): void {
    this.#saves.delete(keyOf(windowId, pathname))
  }

  clear(): void {
    this.#saves.clear()
  }

  /**
   * To be called when a reading of the file begins. The returned function tells whether what was read is the window's own:
   * the save that was on disk by then, or a later one.
   */
  watchReading(windowId: number, pathname: string): (rawSha256: string) => boolean {
    const key = keyOf(windowId, pathname)
    const onDisk = this.#onDisk.get(key) ?? 0
    return (rawSha256) => {
      const saves = this.#saves.get(key) ?? []
      const isOwn = saves.some((save) => save.number >= onDisk && save.rawSha256 === rawSha256)
      const isStillNew = ({ number }: Save) => (isOwn ? number >= onDisk : number > onDisk)
      this.#saves.set(key, saves.filter(isStillNew))
      return isOwn
    }
  }
}

function keyOf(windowId: number, pathname: string): string {
  return `${windowId} ${pathname}`
}
