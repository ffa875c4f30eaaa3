import { TypedEmitter } from '@quirelle/primitives'
import type { Unsubscribe } from './desktop'
import { throwLater } from './utils/events'

export interface UpdateEvents {
  available: []
  notAvailable: []
  downloaded: []
  /** The check or the download failed. */
  error: [error: Error]
}

/** Newer releases of the application. Each request ends in one event; nothing is downloaded unasked. */
export interface Updates {
  on<Name extends keyof UpdateEvents>(
    event: Name,
    listener: (...values: UpdateEvents[Name]) => void,
  ): Unsubscribe
  check(): void
  /** Fetches the release that the last check found. */
  download(): void
  quitAndInstall(): void
}

/** This desktop knows no place where releases are published, and every request ends in an error that says so. */
export class UnavailableUpdates extends TypedEmitter<UpdateEvents> implements Updates {
  readonly check = () => this.#refuse()
  readonly download = this.check
  readonly quitAndInstall = this.check

  constructor() {
    super(throwLater)
  }

  #refuse(): void {
    queueMicrotask(() => this.emit('error', new Error('This installation has no source of releases.')))
  }
}
