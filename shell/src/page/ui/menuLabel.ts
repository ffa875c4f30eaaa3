interface MenuLabel {
  readonly before: string
  /** The letter that chooses the item, as it stands in the label. */
  readonly accessKey: string
  readonly after: string
}

/** Takes a label apart at its access key: "&" marks the next letter, "&&" is an ampersand. */
export function parseMenuLabel(label: string): MenuLabel {
  const marker = /&(&|[\p{L}\p{N}])/gu
  let text = ''
  let accessKeyAt = -1
  let copied = 0
  for (const match of label.matchAll(marker)) {
    text += label.slice(copied, match.index)
    const [whole, letter = ''] = match
    if (letter !== '&') {
      if (accessKeyAt >= 0) text += '&'
      else accessKeyAt = text.length
    }
    text += letter
    copied = match.index + whole.length
  }
  text += label.slice(copied)
  if (accessKeyAt < 0) return { before: text, accessKey: '', after: '' }
  const accessKey = String.fromCodePoint(text.codePointAt(accessKeyAt) ?? 0)
  return {
    before: text.slice(0, accessKeyAt),
    accessKey,
    after: text.slice(accessKeyAt + accessKey.length),
  }
}

export function plainMenuLabel(label: string): string {
  const { before, accessKey, after } = parseMenuLabel(label)
  return before + accessKey + after
}
