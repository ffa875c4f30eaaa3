import { createHash } from 'node:crypto'

/** 64 lower-case hex digits. A text is taken as its UTF-8 bytes. */
export function contentSha256(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}

/** What identifies a version of a document's file: its bytes, and the target of its links. */
export function versionOf(rawSha256: string, locationKey: string): string {
  return `${rawSha256} ${locationKey}`
}
