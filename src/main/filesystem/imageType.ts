/** How the files of each type begin. */
const SIGNATURES = Object.entries({
  png: /^\x89PNG/,
  jpg: /^\xff\xd8\xff/,
  gif: /^GIF8[79]a/,
  webp: /^RIFF.{4}WEBP/s,
  bmp: /^BM.{4}\0{4}/s,
  tiff: /^(?:II\*\0|MM\0\*)/,
  avif: /^.{4}ftypavif/s,
  heic: /^.{4}ftypheic/s,
  ico: /^\0\0.\0.\0/s,
  emf: /^.{40} EMF/s,
  wmf: /^\xd7\xcd\xc6\x9a/,
  svg: /^(?:\xef\xbb\xbf)?(?:\s|<\?[^>]*>|<!--(?:(?!-->).)*-->|<!DOCTYPE svg[^[>]*(?:\[[^\]]*\]\s*)?>)*<svg[\s>]/s,
})

/** So many bytes of a file tell its type. */
export const HEAD_LENGTH = 4096

/** The extension for what a file holds; undefined when it is no picture. */
export function imageType(content: Uint8Array): string | undefined {
  const head = Buffer.from(content.subarray(0, HEAD_LENGTH)).toString('latin1')
  return SIGNATURES.find(([, signature]) => signature.test(head))?.[0]
}
