/*
 * Times the work on files that the application does in its main process, each beside a plain way
 * to do the same: watching a folder of 50,000 notes, reading and writing a file of 10 MB, and
 * searching 1000 files of 1 MB. The three run one after another, so that none slows another, and
 * each keeps to its own path in a shared temporary folder. `time` takes one run and `best` the
 * shortest of five.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { open, readdir, readFile, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DesktopWindow } from 'shell'
import type { TreeUpdate } from '#common/filesystem/watchRecords'
import { loadMarkdownFile } from '../../src/main/diskProgram/loadMarkdownFile'
import { writeFile as saveFile } from '../../src/main/diskProgram/writeFile'
import { encodeMarkdown } from '../../src/main/filesystem/markdown'
import { Watcher } from '../../src/main/filesystem/watcher'
import { textSearchArguments } from '../../src/main/ipc/search/arguments'
import { resolveRgPath } from '../../src/main/ipc/search/program'
import { Search } from '../../src/main/ipc/search/search'
import { preferenceDefaults } from '../../src/main/preferences/preferenceFile'

const FILES = 50_000
const MEGABYTE = 1_000_000
const PARAGRAPH =
  'Der Fluß fließt über die Straße, **bold** and a [link](https://example.org) — and so on.\n\n'

export default async function measureFiles() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    return [...(await measureWatching(folder)), ...(await measureFile(folder)), await measureSearch(folder)]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

async function measureWatching(folder: string) {
  const root = join(folder, 'notes')
  // The first 500 rounds make the folders, as `index % 500` is then the index itself. Later files
  // go around them again, so note 1234 lands in folder 234 and each folder gets 100 files.
  for (let index = 0; index < FILES; index += 1) {
    const parent = join(root, `${index % 500}`)
    if (index < 500) mkdirSync(parent, { recursive: true })
    writeFileSync(join(parent, `note ${index}.md`), '')
  }
  const plain = await time(async () => {
    for (const name of await readdir(root)) {
      const files = await readdir(join(root, name))
      await Promise.all(files.map((file) => stat(join(root, name, file))))
    }
  })
  // It has to run before the watching starts, and `pause()` is read only after `watched` is known,
  // so that the pauses are those of the watching.
  const pause = watchForPauses()
  const watched = await time(() => watchOnce(root))
  return [
    {
      what: `${FILES} files watched and reported`,
      value: watched,
      unit: 'ms',
      reference: 'looking at each once',
      referenceValue: plain,
    },
    { what: 'longest pause meanwhile', value: pause(), unit: 'ms', reference: 'allowed', referenceValue: 50 },
  ]
}

function watchOnce(root: string): Promise<void> {
  const defaults = preferenceDefaults()
  const preferences = { getItem: <Key extends keyof typeof defaults>(key: Key) => defaults[key] }
  const listeners = { onFileChange() {}, onNotice() {} }
  const watcher = new Watcher({ ...preferences, getPreferredEol: () => 'lf' }, listeners)
  let reported = 0
  // What a message costs is mostly its way through JSON.
  const push = (_: string, update: TreeUpdate) => {
    reported += JSON.parse(JSON.stringify(update)).records.length
  }
  const window = { id: 1, isDestroyed: false, page: { push } } as unknown as DesktopWindow
  return new Promise((resolve, reject) => {
    // The first status is taken as the end of the first report. After a `reject` the `resolve`
    // below has no effect, since a promise settles once.
    const onStatus = () => {
      watcher.close()
      if (reported < FILES) reject(new Error(`Only ${reported} files were reported`))
      resolve()
    }
    watcher.watch(window, root, 'dir', { rootKey: root, watchToken: '1', onStatus })
  })
}

/** Returns how long the process once did nothing else. */
function watchForPauses(): () => number {
  let longest = 0
  let last = performance.now()
  // A timer can fire only when the event loop is free, so a gap between two ticks shows how long
  // something held it. Work that blocks for 40 ms makes a gap of at least 40 ms.
  const timer = setInterval(() => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }, 1)
  return () => {
    clearInterval(timer)
    return longest
  }
}

async function measureFile(folder: string) {
  const path = join(folder, 'long.md')
  // `repeat` drops the fraction. The paragraph has 90 UTF-16 units, so 10,000,000 / 90 gives
  // 111,111 copies; in UTF-8 the file is a little longer, as `ß`, `ü` and the dash take more than
  // one byte.
  const text = PARAGRAPH.repeat((10 * MEGABYTE) / PARAGRAPH.length)
  const format = {
    encoding: { encoding: 'utf8', isBom: false },
    lineEnding: 'lf',
    adjustLineEndingOnSave: false,
    trimTrailingNewline: 2,
  } as const
  const bytes = Buffer.from(text)
  const decoding = await best(async () => void bytes.toString())
  const plainWriting = await best(async () => {
    const handle = await open(path, 'w')
    await handle.writeFile(text)
    // Without this the time could end with the data still in the cache of the system.
    await handle.sync()
    await handle.close()
  })
  const writing = await best(() => saveFile(path, encodeMarkdown(text, format)))
  // Both readings need the file that the writings above have left at `path`.
  const plainReading = await best(() => readFile(path))
  const reading = await best(() => loadMarkdownFile(path, { lineEnding: 'lf' }))
  const reference = 'plain, and one decoding'
  return [
    { what: 'read 10 MB', value: reading, unit: 'ms', reference, referenceValue: plainReading + decoding },
    { what: 'write 10 MB', value: writing, unit: 'ms', reference, referenceValue: plainWriting + decoding },
  ]
}

async function measureSearch(folder: string) {
  const root = join(folder, 'library')
  mkdirSync(root)
  const text = PARAGRAPH.repeat(MEGABYTE / PARAGRAPH.length)
  // Every tenth file ends in the word, so 100 of the 1000 match, and each of those has to be read
  // to its end.
  for (let index = 0; index < 1000; index += 1) {
    writeFileSync(join(root, `${index}.md`), index % 10 === 0 ? `${text}needle` : text)
  }
  const options = { inclusions: ['*.md'] }
  const request = { searchId: '1', mode: 'text', directories: [root], pattern: 'needle', options } as const
  const search = () =>
    new Promise<void>((resolve) =>
      new Search(request, { onResult: () => {}, onEnd: () => resolve() }).start(),
    )
  // The same program with the same arguments and folder, its output thrown away. What `search`
  // takes beyond this is the application's own share.
  const alone = () =>
    new Promise((resolve) => {
      spawn(resolveRgPath(), textSearchArguments(root, 'needle', options), { cwd: root, stdio: 'ignore' }).on(
        'close',
        resolve,
      )
    })
  // In turns, so that whatever else the machine does falls on both.
  const times: [number, number][] = []
  for (let round = 0; round < 15; round += 1) times.push([await time(search), await time(alone)])
  return {
    what: 'text search over 1 GB',
    value: Math.min(...times.map(([whole]) => whole)),
    unit: 'ms',
    reference: 'the search program alone',
    referenceValue: Math.min(...times.map(([, program]) => program)),
  }
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/**
 * Other work on the machine can only lengthen a run, so the shortest is nearest to the cost
 * itself.
 */
async function best(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < 5; round += 1) times.push(await time(work))
  return Math.min(...times)
}
