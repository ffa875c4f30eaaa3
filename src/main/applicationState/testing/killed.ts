/*
 * Runs one round of a random test on a folder whose contents outlive the process. It puts back
 * storage folders that are still set aside, starts the application, has the witness compare the
 * restored windows and exits with 1 on a mismatch. Then a loop lets the scenario act through
 * wrappers around the simulated pages, while storage is taken away now and then. The observer
 * tells the witness what was stored, saved or ended, and the witness's isStorageSound flag in turn
 * decides whether renames and further removals of the disk may happen.
 */
import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { setLocalesDirectory } from '../../i18n'
import { TestApplication } from './application'
import { Random } from './random'
import { type DrivenApplication, type DrivenWindow, Scenario } from './scenario'
import type { SimulatedPage, Tab } from './simulatedPage'
import { Witness } from './witness'

/**
 * The process that is killed: starts the application on what the last one left, compares it with what was promised, and
 * goes on at random until the end comes. Prints "ready" when it has compared, or what is wrong.
 */
const [folder = '', locales = '', round = '0', seed = '0', actions = 'Infinity'] = process.argv.slice(2)
setLocalesDirectory(locales)
const random = new Random(Number(seed))
const documents = join(folder, 'documents')
const witness = new Witness(join(folder, 'witness'))

/**
 * Stays false until the comparison is over, so that checkpoints stored during start-up are not
 * noted as new promises.
 */
let isWatching = false
/** Files on their way to another name. A session that cannot note this would look for them under the old one. */
let renames = 0

const seen = (tab: Tab) => ({ ...tab, path: pathOf(tab) })
const pathOf = ({ document: { resource } }: Tab) => (resource.kind === 'file' ? resource.location.path : '')

// Must come before the application is created: a process killed during takeDiskAway's delay leaves
// plain files where the folders belong.
bringDiskBack()
const application = new TestApplication(folder, {
  checkpointDelay: 5,
  user: {
    choose: async ({ buttons = [] }) => {
      await wait(random.below(5))
      return random.below(buttons.length)
    },
    save: async () => (random.chance(0.8) ? scenario.newPath() : null),
  },
  observer: {
    stored: ({ windowId }, tabs) => {
      if (!isWatching) return
      // Whatever was held up is written by now as well.
      witness.isStorageSound = !existsSync(away('state'))
      for (const tab of tabs) witness.noteTab(windowId, tab)
    },
    ended: (_, ids) => witness.note({ event: 'gone', ids }),
    saved: (_, { document: { resource }, savedMarkdown }) => {
      if (resource.kind === 'file') witness.noteFile(resource.location.path, savedMarkdown)
    },
  },
})
/**
 * Each round numbers its notes and texts from its own base: round 3 starts at 30000, so its first
 * path is note-30001.md.
 */
const scenario = new Scenario(driven(), witness, random, documents, Number(round) * 10_000)

const windows = (await application.start()).map(({ windowId, tabs }) => ({ id: windowId, tabs }))
const problems = witness.compare(windows, documents)
if (problems.length > 0) {
  console.log(problems.join('\n'))
  process.exit(1)
}
witness.begin(windows)
isWatching = true
console.log('ready')

const running = new Set<Promise<unknown>>()
for (let action = 0; action < Number(actions) && !application.desktop.hasQuit; action += 1) {
  const act = scenario.act().catch(() => {})
  running.add(act)
  act.finally(() => running.delete(act))
  if (random.chance(0.02)) takeDiskAway()
  // About six in ten actions are awaited; after the others the next one starts within 0 to 3 ms,
  // so that operations overlap.
  await (random.chance(0.6) ? act : wait(random.below(4)))
}
const isDone = await Promise.race([Promise.all(running).then(() => true), wait(5000).then(() => false)])
if (!isDone) console.log('Something never ended')
process.exit(isDone ? 0 : 1)

function driven(): DrivenApplication {
  return {
    get windows() {
      return application.pages.filter(({ windowId }) => windowId !== '').map(drivenWindow)
    },
    openWindow: async () => {
      application.openWindow()
      await application.loaded()
    },
  }
}

function drivenWindow(page: SimulatedPage): DrivenWindow {
  const editor = application.editorOf(page)
  const { sessionHost } = application.accessor
  return {
    id: page.windowId,
    tabs: page.tabs.map(seen),
    type: (id, text) => page.type(id, text),
    scroll: (id, scrollTop) => page.scroll(id, scrollTop),
    save: (id, saveAs) => page.save(id, saveAs ? 'save-as' : 'save'),
    rename: async (id, path) => {
      if (!witness.isStorageSound) return
      // Counted before the await and given back on failure too, because takeDiskAway holds off
      // while a rename is running.
      renames += 1
      await sessionHost.renameDocument(page.windowId, id, path).finally(() => {
        renames -= 1
      })
    },
    closeTabs: (ids) => page.close(ids),
    newTab: (text) => page.create(text),
    openFile: (path) => sessionHost.openFile(editor, path, {}, true),
    close: () => sessionHost.closeWindow(editor),
  }
}

/** Files stand where the session's folders were, so that nothing can be written there for a while. */
function takeDiskAway(): void {
  if (renames > 0 || !witness.isStorageSound || !existsSync(join(folder, 'userData', 'recovery'))) return
  witness.isStorageSound = false
  for (const name of ['recovery', 'state']) {
    renameSync(join(folder, 'userData', name), away(name))
    writeFileSync(join(folder, 'userData', name), '')
  }
  setTimeout(bringDiskBack, random.below(60))
}

function bringDiskBack(): void {
  for (const name of ['recovery', 'state']) {
    // Without an away folder, the one in place is the real one and must not be deleted. 'state' is
    // handled last, so once its away folder is gone 'recovery' is back as well, which the stored
    // observer relies on.
    if (!existsSync(away(name))) continue
    rmSync(join(folder, 'userData', name), { recursive: true, force: true })
    renameSync(away(name), join(folder, 'userData', name))
  }
}

function away(name: string): string {
  return join(folder, 'userData', `${name}.away`)
}
