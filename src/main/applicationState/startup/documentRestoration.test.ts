/*
 * Runs restoreDocument against real files in a temporary folder and checks what becomes of text
 * that was typed but not saved. A test first reads `note.md` to get a snapshot with a real id and
 * location, may then rewrite, enlarge or delete the file, and restores from that snapshot. The
 * folder and the preferences in it are made anew before each test and deleted after it, so no file
 * is carried over from one test to the next.
 */
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { DocumentSnapshot } from '#common/applicationState/records'
import { t } from '../../i18n'
import { Preference } from '../../preferences'
import { DocumentRegistry } from '../checkpoints/documentRegistry'
import { type FilePreferences, readDocument } from '../documents/reading'
import { createStateId } from '../records/identity'
import { parseRecoveryRecord } from '../records/recoveryRecord'
import { onDisk, untitledDocument } from '../testing/records'
import { restoreDocument } from './documentRestoration'

let folder: string
let path: string
let preferences: FilePreferences
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-restore-'))
  path = join(folder, 'note.md')
  preferences = new Preference(folder)
})
afterEach(() => rmSync(folder, { recursive: true }))

const WINDOW = createStateId()

/** The record of `text`, typed on a file that held "old"; with `saving`, a save was writing that when it was made. */
function recordOf(document: DocumentSnapshot, text: string, saving?: string) {
  return parseRecoveryRecord({
    schemaVersion: 1,
    ownerWindowId: WINDOW,
    documentId: document.id,
    contentRevision: 1,
    updatedAtMs: 1,
    status: 'dirty',
    document,
    markdown: text,
    contentSha256: onDisk(text).rawSha256,
    baseline: document.resource.kind === 'file' ? onDisk('old') : null,
    ...(saving !== undefined && { savingSha256: onDisk(saving).rawSha256 }),
  })
}

/**
 * Reads the file while it holds "old", then swaps the disk content for a recovery mark. Its
 * revision 1 is the one that `recordOf` gives its record.
 */
async function unsavedFile(): Promise<DocumentSnapshot> {
  writeFileSync(path, 'old')
  const { document } = await readDocument(preferences, path)
  return { ...document, content: { kind: 'recovery', contentRevision: 1 } }
}

const clean = { diskMissing: false, diskConflict: false }
// The columns are the text in the file at restoration, the text of an interrupted save, and the
// expected kind and disk status. With "typ" in both, the file's hash equals `savingSha256`, so the
// disk version becomes the baseline and there is no conflict. "theirs" matches neither the record
// nor the save, so the baseline stays "old" and differs from the disk.
test.each([
  ['unsaved over the old file', 'old', undefined, 'recovery', clean],
  ['saved when its own text is in the file', 'typed', undefined, 'disk', clean],
  ['unsaved without a conflict when the file has the text of a save', 'typ', 'typ', 'recovery', clean],
  [
    'in conflict with what another program wrote',
    'theirs',
    'typ',
    'recovery',
    { ...clean, diskConflict: true },
  ],
  ['unsaved and missing when the file is gone', null, undefined, 'recovery', { ...clean, diskMissing: true }],
])('typed text comes back %s', async (_, file, saving, kind, status) => {
  const document = await unsavedFile()
  // Has to come after `unsavedFile`, which needs the file to read its snapshot.
  if (file === null) rmSync(path)
  else writeFileSync(path, file)
  const { restored } = await restoreDocument(preferences, document, [recordOf(document, 'typed', saving)])
  // restoreDocument returns only a text and a baseline. Whether that counts as unsaved, in
  // conflict or missing shows once the registry holds the document.
  const registry = new DocumentRegistry()
  registry.register(
    WINDOW,
    restored?.document ?? document,
    restored?.content.markdown ?? '',
    restored?.content,
  )
  expect(registry.text(document.id)).toBe('typed')
  expect(registry.get(document.id).content.kind).toBe(kind)
  expect(registry.diskStatus(document.id)).toMatchObject(status)
})

test('without its record a file opens as it is, under a new id, and the user is told', async () => {
  const document = await unsavedFile()
  const { restored, notice } = await restoreDocument(preferences, document, [])
  expect(restored).toMatchObject({ document: { content: { kind: 'disk' } }, content: { markdown: 'old' } })
  expect(restored?.document.id).not.toBe(document.id)
  expect(notice).toMatchObject({ title: 'note.md', type: 'warning' })
  // An untitled document has no file to fall back on, so without a record only the notice is left.
  expect(await restoreDocument(preferences, untitledDocument(1), [])).toMatchObject({
    restored: null,
    notice: { title: 'Untitled-1' },
  })
})

test('a saved file that is gone is not missed, and of one that cannot be read the user is told', async () => {
  writeFileSync(path, '')
  const { document } = await readDocument(preferences, path)
  // Grows the file to 65 MiB, or 68,157,440 bytes, without writing any text. The snapshot has to
  // be read before this, while the file is still small enough.
  truncateSync(path, 65 * 1024 ** 2)
  expect(await restoreDocument(preferences, document, [])).toMatchObject({
    restored: null,
    notice: { type: 'error', message: t('fileFailure.tooLarge') },
  })
  rmSync(path)
  // `toEqual` passes over undefined keys but not over a real notice, so this proves that the user
  // is told nothing.
  expect(await restoreDocument(preferences, document, [])).toEqual({ restored: null })
})
