/*
 * Checks which numbered lines lexBlock keeps as text, because they are dates, and which ones it
 * reads as lists. Each row holds a name, a Markdown source and the blocks expected from it, in
 * order.
 */
import { expect, test } from 'vitest'
import { lexBlock } from './lexBlock'

// In "lists of their own", "3. d" becomes a text although it holds no date, since 3 doesn't follow
// the 1 of "1. c".
test.each([
  ['days', '3. mai\nrain\n\n7. mai\n   - a', ['3. mai\nrain', '7. mai', 'list']],
  ['days of other languages', '3. junija\n5. августа\n9. dubna', ['3. junija\n5. августа\n9. dubna']],
  [
    'days in a row, one below the other',
    '3. mai: a\n4. mai: b\n\n5. mai: c',
    ['3. mai: a\n4. mai: b', '5. mai: c'],
  ],
  [
    'one that is written otherwise',
    '23. Mai\n\n24. und 25. Mai\n\n27. Mai',
    ['23. Mai', '24. und 25. Mai', '27. Mai'],
  ],
  ['days in figures', '12. 5. 1999 a\n\n17. 5. 1999 b', ['12. 5. 1999 a', '17. 5. 1999 b']],
  ['years', '1898. a\n1944. b', ['1898. a\n1944. b']],
  [
    'lists of their own',
    '3. mai\n\n1. a\n2. b\n\n7. mai\n1. c\n\n3. d',
    ['3. mai', 'list', '7. mai', 'list', '3. d'],
  ],
  ['a list above', '3. a\n   - b\n4. c\n\n12. Mai 2024\nAnn', ['list', '12. Mai 2024\nAnn']],
  ['one item below a date', '2027. Mai 5.\n1. a', ['2027. Mai 5.', 'list']],
  ['people', '1. Marta\n2. Maja', ['list']],
  ['months that are counted', '1. Januar\n2. Februar', ['list']],
  ['a day among other items', '1. a\n2. Mai\n3. b', ['list']],
  ['items that begin with a day', '1. 3. Mai: a\n2. 10. Juni: b', ['list']],
  ['a list in a list', '1. 1. a\n2. 1. b', ['list']],
  ['large numbers', '123456789. a', ['list']],
])('%s', (_, markdown, blocks) => {
  // Tokens without a text show up by their type, so "list" says nothing about the items inside.
  expect(lexBlock(markdown).map((token) => ('text' in token ? token.text : token.type))).toEqual(blocks)
})
