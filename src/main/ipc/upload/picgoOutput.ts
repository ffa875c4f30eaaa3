/*
 * Finds the image's address in PicGo's printed text by trying three shapes. Once the colour codes
 * are stripped, each line is read first as a JSON result and then as a success word with an
 * address behind it, and the first hit wins. Only when no line has one does the text after the
 * last success marker count.
 */
import { isPlainObject } from '#common/rules'

const SUCCESS_MARKER = '[PicGo SUCCESS]:'

/** The address of the uploaded image in what PicGo has printed, which differs between its versions; null without one. */
export function parsePicgoOutput(output: string): string | null {
  const text = withoutColors(output)
  for (const line of text.split(/\r?\n/)) {
    const address = addressInJson(line.trim()) ?? addressAfterSuccess(line)
    if (address) return address
  }
  const marker = text.lastIndexOf(SUCCESS_MARKER)
  // Trimming takes line breaks too, so an address on the line below the marker is found.
  const rest = marker < 0 ? '' : text.slice(marker + SUCCESS_MARKER.length).trim()
  return /^https?:\/\/\S+/i.exec(rest)?.[0] ?? null
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: colours begin with one.
export const withoutColors = (output: string): string => output.replace(/\x1b\[[\d;]*m/g, '')

function addressAfterSuccess(line: string): string | null {
  return line.match(/(?:success|succeeded|uploaded)(?:\s*:)?\s*(https?:\/\/\S+)/i)?.[1] ?? null
}

function addressInJson(line: string): string | null {
  if (!/^\{.*\}$/.test(line)) return null
  try {
    const parsed: unknown = JSON.parse(line)
    if (!isPlainObject(parsed)) return null
    const { success, imgUrl, result, url } = parsed
    if (success !== true) return null
    if (typeof imgUrl === 'string') return imgUrl
    // Of several results the last one counts.
    if (Array.isArray(result) && result.length > 0) return String(result.at(-1))
    return typeof url === 'string' ? url : null
  } catch {
    return null
  }
}
