/*
 * Sends values through `pack`, JSON text and `unpack` in turn and compares what comes out with
 * what went in. The table holds one case for each kind of value, with its awkward members; two
 * further tests cover a key named `__proto__` and values that `pack` refuses.
 */
import { describe, expect, test } from 'vitest'
import { nodeBytes } from '../window/pageLink'
import { ValueCodec } from './values'

const codec = new ValueCodec(nodeBytes)
/**
 * The trip through text also gives `unpack` objects of its own. Without it, `unpack` could change
 * the test's value, which `pack` may hand back uncopied.
 */
const travel = (value: unknown) => codec.unpack(JSON.parse(JSON.stringify(codec.pack(value))))

describe('a value that travels', () => {
  test.each([
    ['text with lone surrogates and separators', 'a\ud800b\u2028"\\'],
    ['numbers that JSON lacks', [Number.NaN, -0, Number.POSITIVE_INFINITY, 2 ** 53]],
    ['absent and null', { absent: undefined, nothing: null, list: [undefined, null] }],
    ['dates', [new Date(5), new Date(Number.NaN)]],
    ['bytes', new Uint8Array([0, 128, 255])],
    ['a big integer', 2n ** 70n],
    [
      'an ordered map with keys of every kind',
      new Map<unknown, unknown>([
        ['b', 1],
        [2, new Map()],
        ['a', [new Set(['x'])]],
      ]),
    ],
    ['keys that mean something elsewhere', { $: ['undefined'], constructor: 1, nested: { $: 1 } }],
  ])('%s', (_, value) => {
    expect(travel(value)).toStrictEqual(value)
  })

  test('cannot change what an object is', () => {
    // `JSON.parse` makes `__proto__` an own key, where an object literal would set the prototype.
    const result = travel(JSON.parse('{"__proto__":{"polluted":true,"at":{}}}'))
    expect(Object.getPrototypeOf(result)).toBe(Object.prototype)
    expect(Object.keys(result as object)).toEqual(['__proto__'])
  })

  test('what would arrive as something else is refused', () => {
    expect(() => travel({ run: () => {} })).toThrow('cannot carry a function')
    expect(() => travel([new ArrayBuffer(4)])).toThrow('only as a Uint8Array')
  })
})
