/*
 * Follows a language from the word behind a fence through aliases, search and loading to coloured
 * lines. The tests share one Prism instance, so grammars that one of them loads are still there
 * for the next.
 */
import components from 'prismjs/components.js'
import { expect, test } from 'vitest'
import { GRAMMARS } from './grammars'
import { languageOfInfo } from './languages'
import { isLanguageLoaded, loadLanguage } from './loadLanguage'
import { readLines } from './readLines'
import { searchLanguages } from './searchLanguages'

test.each([
  ['js {1,2}', 'javascript'],
  ['c++', 'cpp'],
  ['nonsense', 'nonsense'],
  ['', ''],
])('%j names the language %j', (info, language) => {
  expect(languageOfInfo(info)).toBe(language)
})

test('a search finds languages by their aliases too, and never many', () => {
  for (const name of ['h++', 'typescript', 'js', 'c', 'text', 'console', 'math', 'vega-lite'])
    expect(searchLanguages(name)[0]).toBe(name)
  // No name begins with this misspelling, so the match comes from the fuzzy index.
  expect(searchLanguages('pyhton')[0]).toMatch(/^py/)
  expect(searchLanguages('a')).toHaveLength(5)
  expect(searchLanguages('')).toEqual([])
})

test('languages come with those that they build on', async () => {
  await expect(loadLanguage([])).rejects.toThrow('The first parameter should be a list')
  // JavaScript is part of Prism's core and counts as cached without a fetch.
  expect(await loadLanguage(['ts', 'js', 'nonsense'])).toEqual([
    { lang: 'typescript', status: 'loaded' },
    { lang: 'javascript', status: 'cached' },
    { lang: 'nonsense', status: 'noexist' },
  ])
  await loadLanguage('php')
  expect(isLanguageLoaded('markup-templating')).toBe(true)
  // PHP within markup is found by Prism's tokenizing hooks, which readLines has to run itself.
  const [line] = readLines('<b><?php echo 1 ?></b>', 'php')
  expect(line?.length).toBe('<b><?php echo 1 ?></b>'.length)
  expect(line?.runs.some(({ classes }) => classes.includes('keyword'))).toBe(true)
})

test('a percent sign behind a backslash is no comment in LaTeX', async () => {
  await loadLanguage('latex')
  // One backslash makes the first percent sign text; two are a pair of their own, so the second
  // sign begins a comment.
  const [line] = readLines('5\\% a \\\\% b', 'latex')
  expect(line?.runs.at(-1)).toEqual({ length: '% b'.length, classes: 'token comment' })
})

test('each language of the highlighter can be fetched', () => {
  const present = ['markup', 'css', 'clike', 'javascript', 'meta']
  const names = Object.keys(components.languages).filter((name) => !present.includes(name))
  // The order counts too: GRAMMARS lists its names as Prism's components do.
  expect(Object.keys(GRAMMARS)).toEqual(names)
})
