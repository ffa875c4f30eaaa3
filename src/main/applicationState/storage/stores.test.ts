/*
 * Exercises both stores against real files in a temporary folder that is made anew for each test.
 * The state file is checked for its defaults, for refusing to replace content it cannot read, and
 * for the order of its writes. Recovery records go through write, read, end marker and removal,
 * and damaged or foreign files have to survive all of it. A new store on the same folder stands
 * for a later start, as it knows nothing but what is on disk.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { createEmptyApplicationState } from '#common/applicationState/defaults'
import { createStateId } from '../records/identity'
import type { RecoveryRecord } from '../records/recoveryRecord'
import { onDisk, untitledDocument, windowOf } from '../testing/records'
import { ApplicationStateStore, RecoveryStore } from './stores'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-storage-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

describe('the state file', () => {
  const state = createEmptyApplicationState(createStateId(), 1)
  const path = () => join(folder, 'state', 'application-state.json')
  const write = (text: string) => {
    mkdirSync(dirname(path()), { recursive: true })
    writeFileSync(path(), text)
  }

  test('begins missing, then holds what was written, for its owner alone', async () => {
    const store = new ApplicationStateStore(folder)
    const first = await store.load()
    expect(first).toMatchObject({ status: 'defaulted', reason: 'missing' })
    // The store makes its fallback once, so a second load gives the same default, and neither load
    // creates a folder.
    expect(await store.load()).toEqual(first)
    expect(readdirSync(folder)).toEqual([])

    await store.write(state)
    expect(await store.load()).toEqual({ status: 'loaded', value: state })
    // The exact listing also shows that no temporary file is left beside the state file.
    expect(readdirSync(dirname(path()))).toEqual(['application-state.json'])
    // The mask drops the file type bits from the mode; 0o600 lets the owner read and write and
    // gives others nothing.
    if (process.platform !== 'win32') expect(statSync(path()).mode & 0o777).toBe(0o600)
  })

  test.each([
    ['half a text', '{"schemaVersion":1,"revi', 'invalid-data'],
    ['a newer version', '{"schemaVersion":999}', 'unsupported-version'],
  ])('is never replaced when it holds %s', async (_, text, reason) => {
    write(text)
    // The second round writes without loading first: the refusal must not depend on somebody
    // having read the file before.
    for (const isRead of [true, false]) {
      const store = new ApplicationStateStore(folder)
      if (isRead) expect(await store.load()).toMatchObject({ status: 'read-only-defaulted', reason })
      await expect(store.write(state)).rejects.toThrow(`State file is read-only: ${reason}`)
    }
    expect(readFileSync(path(), 'utf8')).toBe(text)
  })

  test('keeps its order and its last good content when a write fails', async () => {
    const seen: number[] = []
    const store = new ApplicationStateStore(folder, {
      // The revision is noted before the throw, so the failed third write appears in the list as
      // well.
      beforeReplace: (_, text) => {
        seen.push(JSON.parse(text).revision)
        if (seen.length === 3) throw new Error('disk full')
      },
    })
    // All four are asked for without waiting, which leaves their order to the store.
    const writes = [1, 2, 3, 4].map((revision) => store.write({ ...state, revision }))
    // The failing write is awaited first: it rejects before the fourth ends, and would count as an
    // unhandled rejection if nobody listened by then.
    await expect(writes[2]).rejects.toThrow('disk full')
    await Promise.all([writes[0], writes[1], writes[3]])
    expect(seen).toEqual([1, 2, 3, 4])
    expect(await store.load()).toMatchObject({ value: { revision: 4 } })
  })
})

describe('recovery records', () => {
  const window = windowOf()
  // The hash is derived from the text, so a copy with only its text changed no longer agrees with
  // itself.
  const recordOf = (document = untitledDocument(1), markdown = 'typed'): RecoveryRecord => ({
    schemaVersion: 1,
    ownerWindowId: window.id,
    documentId: document.id,
    contentRevision: 1,
    updatedAtMs: 1,
    status: 'dirty',
    document,
    markdown,
    contentSha256: onDisk(markdown).rawSha256,
    baseline: null,
  })
  // An end marker keeps the identity and the revision but neither document nor text, so its
  // removal loses nothing.
  const discarded = (record: RecoveryRecord): RecoveryRecord => {
    const { schemaVersion, ownerWindowId, documentId, contentRevision, updatedAtMs } = record
    return { schemaVersion, ownerWindowId, documentId, contentRevision, updatedAtMs, status: 'discarded' }
  }
  const windowFolder = () => join(folder, 'recovery', window.id)

  test('hold unsaved text until an end marker has taken its place', async () => {
    const store = new RecoveryStore(folder)
    const record = recordOf()
    await store.write(record)
    expect(await store.readWindow(window.id)).toEqual([record])
    expect(await store.listWindows()).toEqual([window.id])
    await expect(store.remove(window.id, record.documentId)).rejects.toThrow(
      'Cannot delete a dirty recovery record',
    )

    await store.write(discarded(record))
    await store.remove(window.id, record.documentId)
    // The second removal finds neither file nor folder and has to pass all the same.
    await store.remove(window.id, record.documentId)
    expect(readdirSync(join(folder, 'recovery'))).toEqual([])
  })

  test('that are damaged stay as they are, beside those that serve', async () => {
    const [good, bad] = [recordOf(), recordOf()]
    await new RecoveryStore(folder).write(good)
    const path = join(windowFolder(), `${bad.documentId}.json`)
    // The text no longer fits the hash, which makes this record damaged although it is valid JSON.
    writeFileSync(path, JSON.stringify({ ...bad, markdown: 'other text' }))
    writeFileSync(join(windowFolder(), 'notes.json'), 'mine')

    // A new store has to judge the files by their content, with nothing remembered from the write
    // above.
    const store = new RecoveryStore(folder)
    expect(await store.readWindow(window.id)).toEqual([good])
    await expect(store.write(bad)).rejects.toThrow('read-only')
    expect(readFileSync(path, 'utf8')).toContain('other text')
    expect(readdirSync(windowFolder())).toHaveLength(3)
  })

  test('go and come in the order in which that was asked', async () => {
    const store = new RecoveryStore(folder)
    const record = recordOf()
    const neighbour = recordOf()
    // The marker comes first because a dirty record would be refused by the removal that follows.
    await store.write(discarded(record))
    // If the removal ran after the write of the same record, it would meet a dirty one and reject.
    // It may also take the empty folder along, which the writes then have to make again.
    await Promise.all([
      store.remove(window.id, record.documentId),
      store.write(record),
      store.write(neighbour),
    ])
    // Records are read by file name, which says nothing about the order of writing, so sets are
    // compared.
    expect(new Set(await store.readWindow(window.id))).toEqual(new Set([record, neighbour]))
  })

  test('lie nowhere but in the recovery folder', async () => {
    const store = new RecoveryStore(folder)
    // Identities become parts of a path: this one would lead from the recovery folder to the state
    // folder beside it.
    await expect(store.readWindow('../state')).rejects.toThrow('Invalid recovery identity')
    await expect(store.remove(window.id, '../../x')).rejects.toThrow('Invalid recovery identity')
  })
})
