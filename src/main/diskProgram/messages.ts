import type { Failure } from '../filesystem/errors'
import type { WatchEvent } from './watches'

/** How the main process and the one that touches disks talk: each request gets one reply with its number. */
export interface DiskRequest {
  readonly id: number
  readonly name: string
  readonly values: readonly unknown[]
}

export type DiskReply =
  | { readonly watch: number; readonly event: WatchEvent }
  | { readonly id: number; readonly result: unknown }
  | {
      readonly id: number
      readonly failure: Failure
    }
