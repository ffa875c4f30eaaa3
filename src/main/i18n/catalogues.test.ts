import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Catalogue } from '../../common/i18n'
import { staticFolder } from '../places'

const folder = join(staticFolder, 'locales')
const textsOf = (file: string) => flatten(JSON.parse(readFileSync(join(folder, file), 'utf8')))
const english = textsOf('en.json')

function flatten(catalogue: Catalogue, prefix = ''): Map<string, string> {
  return new Map(
    Object.entries(catalogue).flatMap(([name, value]) =>
      typeof value === 'string' ? [[prefix + name, value]] : [...flatten(value, `${prefix}${name}.`)],
    ),
  )
}

function placeholders(text = ''): string[] {
  return [...text.matchAll(/\{[^}]*\}/g)].map(([token]) => token).sort()
}

test.each(readdirSync(folder))('%s has every text, with the placeholders of the English one', (file) => {
  const texts = textsOf(file)
  expect([...texts.keys()].sort()).toEqual([...english.keys()].sort())
  for (const [key, text] of texts) {
    expect(placeholders(text), key).toEqual(placeholders(english.get(key)))
    // The pages' message syntax gives these a meaning of their own.
    expect(text, key).toMatch(/^(?=.*\S)[^\\@|]*$/s)
  }
})
