import { isDeepStrictEqual } from 'node:util'

/** `previous` when `next` equals it: a record that did not change keeps its identity, and whatever is kept with it. */
export function unchanged<T>(previous: T | null | undefined, next: T): T {
  return previous !== null && previous !== undefined && isDeepStrictEqual(previous, next) ? previous : next
}
