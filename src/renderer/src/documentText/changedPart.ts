import { commonEnd, commonStart } from 'kivo'
import type { TextEdit } from '#common/textEdits'

/** What stands between the beginning and the end that two texts have in common. */
export function changedPart(before: string, after: string): TextEdit {
  const shorter = Math.min(before.length, after.length)
  const from = commonStart(before, after, shorter)
  const behind = commonEnd(before, after, shorter - from)
  return { from, to: before.length - behind, text: after.slice(from, after.length - behind) }
}
