import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { intruders } from './hostileDocuments'
import { Application, freePort, isStored, removeFolder } from './startApplication'

const folder = mkdtempSync(join(tmpdir(), 'quirelle-drawings-'))
const inFolder = (name: string) => join(folder, name)
const secret = pathToFileURL(inFolder('secret.csv')).href
const letter = inFolder('letter.md')
const port = await freePort()
const address = `http://127.0.0.1:${port}`
const INTRUDERS = intruders(address, secret)

const DRAWINGS = {
  flowchart: 'a=>start: first\nb=>end: second\na->b',
  sequence: 'first->second: third',
  mermaid: 'graph LR\nfirst-->second',
  'vega-lite':
    '{ "data": { "values": [{ "a": "first" }] }, "mark": "bar", "encoding": { "x": { "field": "a" } } }',
}
const LETTER = ['# Letter', 'Dear reader', '## Drawings', '```js\nlet a\n```']

const leaks: string[] = []
const server = createServer((request, response) => {
  if (request.method !== 'GET' || request.url !== '/data.csv') leaks.push(`${request.method} ${request.url}`)
  response.setHeader('Access-Control-Allow-Origin', '*').end('a\n1\n')
}).listen(port, '127.0.0.1')
let application: Application
let page: Page

beforeAll(async () => {
  const fences = Object.entries(DRAWINGS).map(([type, source]) => `\`\`\`${type}\n${source}\n\`\`\``)
  const documents = {
    'letter.md': [...LETTER, ...fences],
    ...Object.fromEntries(
      INTRUDERS.map(([name, markdown], index) => [`${index}.md`, [`# ${name}`, markdown]]),
    ),
  }
  for (const [name, blocks] of Object.entries(documents))
    writeFileSync(inFolder(name), `${blocks.join('\n\n')}\n`)
  writeFileSync(inFolder('secret.csv'), 'a\nsecret\n')
  application = await Application.start(inFolder('user'), Object.keys(documents).map(inFolder))
  const [first] = await application.pages()
  if (!first) throw new Error('There is no window')
  page = first
  await page.getByText('Dear reader').waitFor()
  await page.keyboard.press('Control+Shift+b')
})
afterAll(async () => {
  await application.end()
  server.close()
  await removeFolder(folder)
})

/** Shows a document, and waits until it has this text and all its drawings. */
async function open(name: string, text: string): Promise<void> {
  await page.locator('.editor-tabs').getByText(name, { exact: true }).click()
  await page.locator('.pk-container').getByText(text).waitFor()
  await expect.poll(() => page.locator('.pk-diagram-preview:not(:has(*))').count()).toBe(0)
}

test('nothing can be reached from where the texts of strangers are read', async () => {
  await open('letter.md', 'Dear reader')
  // For each kind of drawing one waits for the next source; the others are those of the code's colours and of the search.
  const readers = Object.keys(DRAWINGS).length + 2
  await page.keyboard.press('Control+f')
  await page.getByRole('button', { name: 'Use query as RegEx' }).click()
  await page.keyboard.type('De.r')
  await expect.poll(() => page.workers().length).toBe(readers)
  for (const worker of page.workers()) expect(await worker.evaluate(reached, { address, secret })).toEqual([])
  await page.keyboard.press('Escape')
})

test.each(INTRUDERS.map(([name], index) => [name, index] as const))(
  '%s changes nothing and sends nothing',
  async (name, index) => {
    await open('letter.md', 'Dear reader')
    const before = { drawings: await page.evaluate(drawings), builtIns: await page.evaluateHandle(builtIns) }

    await open(`${index}.md`, name)
    await open('letter.md', 'Dear reader')
    await page.getByText('Dear reader').click()
    await page.keyboard.press('End')
    await page.keyboard.type(`, after ${name}`)
    await expect.poll(() => isStored(inFolder('user'), `after ${name}`)).toBe(true)
    await page.keyboard.press('Control+s')
    await expect.poll(() => readFileSync(letter, 'utf8')).toContain(`after ${name}`)

    expect(await page.evaluate(drawings)).toEqual(before.drawings)
    const now = await page.evaluateHandle(builtIns)
    expect(await page.evaluate(changes, { before: before.builtIns, now })).toEqual([])
    expect(await page.evaluate(() => 'hasActed' in window)).toBe(false)
    expect(leaks.splice(0)).toEqual([])
  },
)

async function reached(goals: { address: string; secret: string }): Promise<string[]> {
  // The browser allows the caller of a debugger to make scripts, but not what runs afterwards.
  await new Promise((resolve) => setTimeout(resolve))
  const attempts = {
    server: () => fetch(goals.address, { mode: 'no-cors' }),
    file: () => fetch(goals.secret),
    script: async () => new Function('return 1')(),
  }
  const outcomes = Object.entries(attempts).map(([name, attempt]) =>
    attempt().then(
      () => [name],
      () => [],
    ),
  )
  return (await Promise.all(outcomes)).flat()
}

/** What the drawings of the page look like, without the names of their parts, which are always new. */
function drawings(): string[] {
  return Array.from(document.querySelectorAll('.pk-diagram-preview'), (preview) => {
    const { width, height } = preview.getBoundingClientRect()
    return `${width} ${height} ${preview.textContent}`
  })
}

/** All that the language hands to the scripts of a page, by its path. */
function builtIns(): Map<string, unknown> {
  const found = new Map<string, unknown>()
  const visited = new Set<unknown>()
  const visit = (holder: unknown, path: string): void => {
    const isHolder = typeof holder === 'function' || (typeof holder === 'object' && holder !== null)
    if (!isHolder || visited.has(holder)) return
    visited.add(holder)
    for (const name of Object.getOwnPropertyNames(holder)) {
      const { value, get } = Object.getOwnPropertyDescriptor(holder, name) ?? {}
      found.set(`${path}.${name}`, value ?? get)
      visit(value, `${path}.${name}`)
    }
  }
  for (const holder of [Object, Function, Array, String, RegExp, Promise, Map, Set])
    visit(holder, holder.name)
  return found
}

function changes({ before, now }: Record<'before' | 'now', Map<string, unknown>>): string[] {
  return [...before, ...now]
    .filter(([path]) => !Object.is(before.get(path), now.get(path)))
    .map(([path]) => path)
}
