/*
 * These tests cover reading a paragraph as a reference definition, the folding of labels, and the
 * index that gathers the definitions of a document. The index tests share one document, whose
 * records must be passed on as the same objects, because changes are found by identity.
 */
import { describe, expect, test } from 'vitest'
import type { BlockState } from '../state/blockState'
import { getReferenceDefinition, normalizeReferenceLabel, ReferenceDefinitionIndex } from './references'

const paragraph = (text: string): BlockState => ({ name: 'paragraph', text })

// A quoted title must end the text and bare words may hold no quotes, so `"b" c` rules out the
// whole definition. Four blanks of indentation do too.
test.each([
  ['[Foo  Bar]: /url "Title"', { label: 'foo bar', info: { href: '/url', title: 'Title' } }],
  ['[a]: <b c> (d)  ', { label: 'a', info: { href: 'b c', title: 'd' } }],
  ["[a]:\n  /url\n  'two\nlines'", { label: 'a', info: { href: '/url', title: 'two\nlines' } }],
  ['[a]: /url it\\*s bare words', { label: 'a', info: { href: '/url', title: 'it*s bare words' } }],
  ['[a\\]b]: /&amp; "\\""', { label: 'a\\]b', info: { href: '/&', title: '"' } }],
  ['[a]: /url "b" c', { label: null, info: null }],
  ['[a]: /url\nmore text', { label: null, info: null }],
  ['[ ]: /url', { label: null, info: null }],
  ['    [a]: /url', { label: null, info: null }],
])('the definition %j', (text, expected) => {
  expect(getReferenceDefinition({ text })).toEqual(expected)
})

test('labels match in any case and with any white space', () => {
  // Both sides become `strasse σασ`: ß unfolds to ss, either small sigma ends up as σ, and the run
  // of white space shrinks to one blank.
  expect(normalizeReferenceLabel(' Straße\u00a0\n ΣΑΣ ')).toBe(normalizeReferenceLabel('STRASSE σας'))
  expect(normalizeReferenceLabel('Ꮳ')).toBe(normalizeReferenceLabel('ꮳ'))
  expect(normalizeReferenceLabel('ı')).not.toBe(normalizeReferenceLabel('i'))
})

describe('the index of a document', () => {
  const first = paragraph('[a]: /first')
  const quote: BlockState = {
    name: 'block-quote',
    children: [paragraph('text'), { name: 'block-quote', children: [paragraph('[b]: /b')] }],
  }
  // `[A]` has the same key as `[a]` and comes later, so it must lose.
  const document = [paragraph('text'), first, quote, paragraph('[A]: /second')]

  test('holds definitions at any depth, the first of each label', () => {
    const labels = new ReferenceDefinitionIndex().collect(document)
    expect([...labels].map(([label, { href }]) => [label, href])).toEqual([
      ['a', '/first'],
      ['b', '/b'],
    ])
  })

  test('reads only changed records again and keeps its map until a definition changes', () => {
    const index = new ReferenceDefinitionIndex()
    const read: string[] = []
    const collect = (state: readonly BlockState[]) =>
      index.collect(state, (state) => {
        read.push(state.text)
        return getReferenceDefinition(state)
      })
    const labels = collect(document)
    // The first pass reads every candidate; only later reads are of interest.
    read.length = 0

    // The new paragraph begins with a bracket and so has to be read, but it defines nothing: the
    // very same map must come back, hence `toBe`.
    expect(collect([paragraph('[no definition'), ...document.slice(1)])).toBe(labels)
    expect(read).toEqual(['[no definition'])

    const changed = collect([...document.slice(0, 1), paragraph('[a]: /changed'), ...document.slice(2)])
    expect(changed.get('a')?.href).toBe('/changed')
    // The map is built anew here, yet `[b]` and `[A]` come from the cache, and `text` is never
    // read because it has no opening bracket.
    expect(read).toEqual(['[no definition', '[a]: /changed'])
  })
})
