/*
 * Keeps one text between messages, applies the edits that arrive and answers with the new hash.
 */
import { applyEdits, type TextEdit } from '#common/textEdits'
import { getHash } from '../util'

/**
 * Starts empty like the pieces held by the page, and each message builds on the one before, so
 * none may be skipped.
 */
let text = ''

self.onmessage = ({ data }: MessageEvent<readonly TextEdit[]>) => {
  text = applyEdits(text, data)
  getHash(text).then((hash) => self.postMessage(hash), reportError)
}
