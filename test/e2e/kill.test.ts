import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Random } from '../../src/main/applicationState/testing/random'
import { KilledApplication, killAll, processesOf, type SeenTab, type Sight } from './killedApplication'

/** Few beside the kills of the session alone, of which many more fit into the same time. */
const ROUNDS = Math.ceil(Number(process.env.QUIRELLE_KILLS ?? 100) / 25)
const SEED = Number(process.env.QUIRELLE_SEED ?? Date.now() % 1_000_000)
/** A change goes to disk after 500 ms at the latest; the rest is for a busy machine. */
const SAFE_AFTER_MS = 1500

let folder: string
let documents: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-kill-'))
  documents = join(folder, 'documents')
  mkdirSync(documents)
})
afterEach(() => killAll(processesOf(folder)))

const isPosix = process.platform !== 'win32'
const timeout = (ROUNDS + 1) * 60_000
test.runIf(isPosix)(`the whole application, killed ${ROUNDS} times`, { timeout }, async () => {
  const random = new Random(SEED)
  let before: KilledApplication | null = null
  let files = readFiles()
  for (let round = 1; round <= ROUNDS + 1; round += 1) {
    const life: KilledApplication = await KilledApplication.start(folder, random)
    const findProblems = async () => {
      const sight = await life.look()
      if (sight.length === 0) return ['There is no window']
      return before ? [...compareTabs(before, sight), ...compareFiles(before, files)] : []
    }
    const where = `Round ${round} of seed ${SEED}, in ${folder}`
    await expect.poll(findProblems, { message: where }).toEqual([])
    // Only what came back in the end was there from the start.
    life.sights.splice(0, life.sights.length - 1)
    files = readFiles()
    life.number = round * 1000
    const onlyWrites = round % 2 === 1
    const time = onlyWrites ? SAFE_AFTER_MS + 100 + random.below(1000) : 300 + random.below(4000)
    await life.useUntilKilled(time, onlyWrites)
    await vi.waitFor(() => expect(processesOf(folder), where).toEqual([]), 60_000)
    before = life
  }
  rmSync(folder, { recursive: true })
})

/** What has to come back: the last state that was surely on disk, and what was seen later. */
function safeSights({ sights, killedAt }: KilledApplication): readonly Sight[] {
  const safe = sights.findLastIndex(({ at }) => at < killedAt - SAFE_AFTER_MS)
  return sights.slice(Math.max(safe, 0)).map(({ sight }) => sight)
}

function compareTabs(before: KilledApplication, after: Sight): readonly string[] {
  const sights = safeSights(before)
  const [safe = []] = sights
  const restored = new Map(after.flatMap((tabs, window) => tabs.map((tab) => [tab.id, { tab, window }])))
  const problems: string[] = []
  for (const tabs of safe) {
    const windows = new Set(tabs.flatMap(({ id }) => restored.get(id)?.window ?? []))
    if (windows.size > 1) problems.push('A window came back in parts')
    for (const { id, text } of tabs) {
      const known = restored.get(id)?.tab
      const seen = sights.flatMap((sight) => sight.flat().filter((tab) => tab.id === id))
      if (known) problems.push(...compareTab(before, known, seen))
      else if (!before.closing.has(id)) problems.push(`Tab ${id} with "${text}" is missing`)
    }
  }
  const last = sights.at(-1) ?? []
  const open = new Set(last.flat().map(({ id }) => id))
  const seen = new Set(before.sights.flatMap(({ sight }) => sight.flat().map(({ id }) => id)))
  for (const id of seen) {
    if (!open.has(id) && restored.has(id)) problems.push(`Closed tab ${id} came back`)
  }
  return problems
}

/** A tab must be as it was at one of the moments when it was `seen`, or as the keys made it that were pressed since. */
function compareTab(
  { number, pressed, typed }: KilledApplication,
  { id, text, folds, caret }: SeenTab,
  seen: readonly SeenTab[],
): readonly string[] {
  const same = seen.filter((tab) => tab.text === text)
  if (same.length === 0) {
    const isLater = seen.some((tab) => isTypedOn(tab.text, text, typed))
    return isLater ? [] : [`Tab ${id} has "${text}" in place of "${seen.at(-1)?.text}"`]
  }
  const problems: string[] = []
  if (folds !== String(number) && !same.some((tab) => tab.folds === folds)) {
    problems.push(`Tab ${id} has folds ${folds} in place of ${same.at(-1)?.folds}`)
  }
  const carets = same.flatMap((tab) => tab.caret ?? [])
  const isKnown = caret !== null && carets.length > 0 && pressed === '' && !seen.some((tab) => tab.isSource)
  if (isKnown && !carets.includes(caret)) {
    problems.push(`Tab ${id} has its caret at ${caret} in place of ${carets.at(-1)}`)
  }
  return problems
}

/**
 * Whether `later` is all of `text`, with nothing added but `inputs`. These may stand inside one another, and
 * behind the line ends that `text` is seen without.
 */
function isTypedOn(text: string, later: string, inputs: readonly string[]): boolean {
  const typed = [...inputs.join('')]
  let kept = 0
  for (const character of later) {
    if (character === text[kept]) kept += 1
    else if (character === '\n' && kept === text.length) continue
    else if (typed.includes(character)) typed.splice(typed.indexOf(character), 1)
    else return false
  }
  return kept === text.length
}

/** `files` is what was there when the application started. */
function compareFiles(before: KilledApplication, files: ReadonlyMap<string, string>): readonly string[] {
  const seen = before.sights.map(({ sight }) => sight.flat())
  const now = readFiles()
  if (now.size < files.size) return [`${files.size - now.size} files are gone`]
  return [...now].flatMap(([path, content]) => {
    const saved = seen.findLastIndex((tabs) => tabs.some((tab) => tab.path === path && tab.isSaved))
    const texts = seen.slice(Math.max(saved, 0)).flatMap((tabs) => tabs.map(({ text }) => text))
    // A file that was not there at the start may be another one under a new name.
    if (saved < 0) texts.push(...(files.has(path) ? [files.get(path) ?? ''] : ['', ...files.values()]))
    const isWhole = texts.some((text) => isTypedOn(text, content, before.typed))
    return isWhole ? [] : [`${path} holds "${content}"`]
  })
}

function readFiles(): ReadonlyMap<string, string> {
  // A kill may leave what was being written, under a hidden name.
  const names = readdirSync(documents).filter((name) => !name.startsWith('.'))
  const paths = names.map((name) => join(documents, name))
  return new Map(paths.map((path) => [path, readFileSync(path, 'utf8').trimEnd()]))
}
