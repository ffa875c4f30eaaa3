/*
 * Turns values into a form that survives JSON text, and back. `pack` walks down a value before
 * `JSON.stringify` and puts tagged objects where JSON would fail or lose something; `unpack` walks
 * down what `JSON.parse` made and has `#restore` rebuild each tagged part. `pack` leaves its
 * argument as it was, whereas `unpack` works in place, so the text has to come between them.
 */
import type { MessageValue } from '../messages'

/** How the two ends write bytes as base64: Node and pages have different means for it. */
export interface BytesAsText {
  toText(bytes: Uint8Array): string
  toBytes(text: string): Uint8Array
}

/**
 * Writes the values of messages as JSON and reads them back unchanged. What JSON cannot express is written as an object
 * whose only key is "$": a list with the kind and what it was made of.
 */
export class ValueCodec {
  readonly #bytes: BytesAsText

  constructor(bytes: BytesAsText) {
    this.#bytes = bytes
  }

  /** What `JSON.stringify` can write. Parts without anything special are passed on as they are, not copied. */
  pack(value: unknown): unknown {
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return value
      case 'number':
        // JSON would write null for NaN and the infinities, and 0 for -0. `String(-0)` is "0" as
        // well, so the sign is spelled out; `Number('-0')` brings it back.
        return Number.isFinite(value) && !Object.is(value, -0)
          ? value
          : tagged('number', [Object.is(value, -0) ? '-0' : String(value)])
      case 'undefined':
        return tagged('undefined', [])
      case 'bigint':
        return tagged('bigint', [String(value)])
      case 'object':
        return value === null ? null : this.#packObject(value)
      default:
        throw new TypeError(`A message cannot carry a ${typeof value}`)
    }
  }

  /** The inverse of `pack`. It changes and reuses what `JSON.parse` has made. */
  unpack(packed: unknown): MessageValue {
    if (Array.isArray(packed)) {
      for (let index = 0; index < packed.length; index++) packed[index] = this.unpack(packed[index])
      return packed
    }
    if (isRecord(packed)) return '$' in packed ? this.#restore(packed.$) : this.#unpackRecord(packed)
    return packed as null | string | number | boolean
  }

  #packObject(value: object): unknown {
    if (Array.isArray(value)) return this.#packList(value)
    // An invalid date has the time NaN, which JSON writes as null. `#restore` turns that into NaN
    // again, since `new Date(null)` would be a valid date in 1970.
    if (value instanceof Date) return tagged('date', [value.getTime()])
    if (value instanceof Uint8Array) return tagged('bytes', [this.#bytes.toText(value)])
    if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
      throw new TypeError('A message carries bytes only as a Uint8Array')
    }
    // Flattened by one level, keys and values alternate: a map of "b" to 1 and 2 to 3 gives "b",
    // 1, 2, 3. A key that is itself a list stays whole.
    if (value instanceof Map)
      return tagged(
        'map',
        [...value].flat().map((part) => this.pack(part)),
      )
    if (value instanceof Set)
      return tagged(
        'set',
        [...value].map((part) => this.pack(part)),
      )
    return isRecord(value) ? this.#packRecord(value) : null
  }

  #packList(list: readonly unknown[]): unknown {
    let copy: unknown[] | undefined
    for (let index = 0; index < list.length; index++) {
      const packed = this.pack(list[index])
      // Getting the same value back means that nothing inside it needed a tag. The first part that
      // differs causes the copy, so the sender's list stays untouched.
      if (packed === list[index]) continue
      copy ??= [...list]
      copy[index] = packed
    }
    return copy ?? list
  }

  #packRecord(record: Record<string, unknown>): unknown {
    const prototype = Object.getPrototypeOf(record)
    // An instance of a class is copied at once, so that `JSON.stringify` sees its own fields and
    // no inherited `toJSON`.
    let copy = prototype === Object.prototype || prototype === null ? undefined : { ...record }
    for (const key of Object.keys(record)) {
      const packed = this.pack(record[key])
      if (packed === record[key]) continue
      copy ??= { ...record }
      copy[key] = packed
    }
    // A record with a "$" of its own would be read as a tag, so `{ $: 1 }` travels as `{ $:
    // ['record', { $: 1 }] }`.
    return Object.hasOwn(record, '$') ? tagged('record', [copy ?? record]) : (copy ?? record)
  }

  #unpackRecord(record: Record<string, unknown>): MessageValue {
    for (const key of Object.keys(record)) record[key] = this.unpack(record[key])
    return record as { [key: string]: MessageValue }
  }

  #restore(tag: unknown): MessageValue {
    const [kind, ...parts] = Array.isArray(tag) ? tag : []
    const [first] = parts
    switch (kind) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(first)
      case 'bigint':
        return BigInt(first)
      case 'date':
        return new Date(first ?? Number.NaN)
      case 'bytes':
        return this.#bytes.toBytes(first)
      case 'set':
        return new Set(parts.map((part) => this.unpack(part)))
      case 'map': {
        const map = new Map<MessageValue, MessageValue>()
        for (let index = 0; index < parts.length; index += 2) {
          map.set(this.unpack(parts[index]), this.unpack(parts[index + 1]))
        }
        return map
      }
      case 'record':
        // Calling `unpack` here would take the record's own "$" for a tag again.
        return this.#unpackRecord(first)
      default:
        throw new TypeError(`A message carries an unknown kind of value: ${kind}`)
    }
  }
}

function tagged(kind: string, parts: readonly unknown[]): { $: unknown[] } {
  return { $: [kind, ...parts] }
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}
