/// <reference lib="esnext.typedarrays" />
import type { BytesAsText } from '../transport/values'

/**
 * Carries bytes as Base64 text; `toBytes` throws on text that is not valid Base64.
 */
export const pageBytes: BytesAsText = {
  toText: (bytes) => bytes.toBase64(),
  toBytes: (text) => Uint8Array.fromBase64(text),
}
