type PlainRecord = Record<string, unknown>

function isPlainRecord(value: object): value is PlainRecord {
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

/**
 * A copy that shares nothing with `value`, while what is shared inside `value`, cycles included, is shared in the copy.
 * It works without recursion: documents nest as deep as their authors like.
 */
export function deepClone<T>(value: T): T
export function deepClone(value: unknown): unknown {
  const copies = new Map<object, unknown>()
  const lists: { readonly source: unknown[]; readonly copy: unknown[] }[] = []
  const records: { readonly source: PlainRecord; readonly copy: PlainRecord }[] = []

  /** The copy of `source`, still to be filled when it is a list or a record met for the first time. */
  const copyOf = (source: unknown): unknown => {
    if (typeof source !== 'object' || source === null) return source
    const known = copies.get(source)
    if (known) return known
    if (Array.isArray(source)) {
      const copy: unknown[] = []
      lists.push({ source, copy })
      copies.set(source, copy)
      return copy
    }
    if (!isPlainRecord(source)) return structuredClone(source)
    const copy: PlainRecord = {}
    records.push({ source, copy })
    copies.set(source, copy)
    return copy
  }

  const result = copyOf(value)
  while (lists.length + records.length > 0) {
    const list = lists.pop()
    if (list) for (const entry of list.source) list.copy.push(copyOf(entry))
    const record = records.pop()
    if (record) for (const key of Object.keys(record.source)) record.copy[key] = copyOf(record.source[key])
  }
  return result
}
