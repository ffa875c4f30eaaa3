/**
 * What windows have written into their files themselves, which must not come back to them as a change from outside. A
 * save is recognised by its bytes: formatters and synchronisation write within moments of a save, and those changes
 * must be reported.
 */
export class OwnSaves {
  /** By window and path, the hashes of what was written, since the version that was seen last. */
  readonly #versions = new Map<string, readonly string[]>()

  add(windowId: number, pathname: string, rawSha256: string): void {
    const key = keyOf(windowId, pathname)
    this.#versions.set(key, [...(this.#versions.get(key) ?? []), rawSha256])
  }

  /** Once the file was missing or unwatched, a saved text that is there again is a change like any other. */
  forget(windowId: number, pathname: string): void {
    this.#versions.delete(keyOf(windowId, pathname))
  }

  clear(): void {
    this.#versions.clear()
  }

  /** Whether a version that is seen now is the window's own. All earlier versions are forgotten. */
  isOwn(windowId: number, pathname: string, rawSha256: string): boolean {
    const key = keyOf(windowId, pathname)
    const versions = this.#versions.get(key) ?? []
    const seen = versions.lastIndexOf(rawSha256)
    if (seen < 0) this.#versions.delete(key)
    else this.#versions.set(key, versions.slice(seen))
    return seen >= 0
  }
}

function keyOf(windowId: number, pathname: string): string {
  return `${windowId} ${pathname}`
}
