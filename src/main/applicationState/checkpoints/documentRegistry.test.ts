/*
 * Exercises the registry through the path that a page's checkpoint takes: `prepare` computes a
 * result, `apply` takes it over, and the records that are then pending show what a commit would
 * write. Each test starts with one saved file document at revision 0 in a fresh registry. Reading
 * the records also settles them, so a later read shows just what has changed in between. The
 * groups cover checkpoints, events around the file on disk, and the limits on registering and
 * releasing.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import type { DocumentBody, DocumentUpdate } from '#common/applicationState/protocol'
import type { DocumentSnapshot, SaveFormat } from '#common/applicationState/records'
import { contentSha256 } from '../../filesystem/contentHash'
import { createStateId } from '../records/identity'
import { fileDocument, locationOf, onDisk, UTF8, untitledDocument, viewOf } from '../testing/records'
import { DocumentRegistry } from './documentRegistry'

const WINDOW = createStateId()
const CRLF: SaveFormat = { ...UTF8, lineEnding: 'crlf' }

let registry: DocumentRegistry
let note: DocumentSnapshot
beforeEach(() => {
  registry = new DocumentRegistry()
  note = fileDocument('note.md', 'saved')
  registry.register(WINDOW, note, 'saved')
})

interface Change {
  readonly markdown?: string
  readonly revision: number
  readonly claim?: DocumentSnapshot['content']
  readonly format?: SaveFormat
  /**
   * Left out, the field is not sent at all. Null is sent as such and means that undo has gone back
   * to before the version on disk.
   */
  readonly accepted?: string | null
  readonly view?: DocumentSnapshot['view']
  readonly owner?: string
}

/** What a page sends about a document, as it does it. */
function prepare({ id }: DocumentSnapshot, change: Change) {
  const { markdown, revision, claim, format = UTF8, accepted, view = null, owner = WINDOW } = change
  const metadata = {
    id,
    ...(accepted !== undefined && { acceptedDiskSha256: accepted }),
    content: claim ?? { kind: 'recovery' as const, contentRevision: revision },
    saveFormat: format,
    readOnly: false,
    view,
  }
  // Without a text there is no update, and the registry then expects the claimed revision to equal
  // the one it has.
  const body: DocumentBody | undefined =
    markdown === undefined ? undefined : { documentId: id, contentRevision: revision, markdown }
  return registry.prepare(owner, metadata, body)
}

function take(document: DocumentSnapshot, change: Change): void {
  registry.apply([prepare(document, change)])
}

/** The records that a commit would write, as written. */
function writeRecords() {
  const records = registry.pendingRecords(1)
  // Settling clears the marker, and for a closed document it also removes the entry, which frees
  // the id.
  for (const record of records) registry.settle(record)
  return records
}

describe('a checkpoint', () => {
  test('makes changed text unsaved, and text changed back clean', () => {
    take(note, { markdown: 'typed', revision: 1 })
    expect(registry.get(note.id).content).toEqual({ kind: 'recovery', contentRevision: 1 })
    expect(writeRecords()).toMatchObject([{ status: 'dirty', markdown: 'typed', baseline: onDisk('saved') }])

    // Text, format, revision and baseline are all as before, so the new view alone does not ask
    // for another record.
    take(note, { revision: 1, view: viewOf('typed') })
    expect(writeRecords()).toEqual([])

    // The text equals the version on disk again, but the last record written says dirty, so a
    // saved record has to replace it.
    take(note, { markdown: 'saved', revision: 2 })
    expect(registry.get(note.id).content).toEqual(note.content)
    expect(writeRecords()).toMatchObject([{ status: 'saved', contentRevision: 2 }])
  })

  test('takes a part of a text when it fits the one that is here', () => {
    const { id } = note
    const metadata = { id, content: { kind: 'recovery', contentRevision: 1 }, saveFormat: UTF8 } as const
    const change = {
      documentId: id,
      contentRevision: 1,
      edits: [{ from: 2, to: 4, text: 'n' }],
      sha256: contentSha256('sand'),
    }
    const send = (update: DocumentUpdate) =>
      registry.prepare(WINDOW, { ...metadata, readOnly: false, view: null }, update)

    // Replacing 1 to 4 of "saved" gives "snd", whose hash is not that of "sand". Replacing 2 to 4
    // gives "sand" and fits.
    expect(() => send({ ...change, edits: [{ from: 1, to: 4, text: 'n' }] })).toThrow(
      'Change of another text',
    )
    registry.apply([send(change)])
    // A repeat after a failed write: the edit would now turn "sand" into "san", but the expected
    // hash is that of the text already here, so that text is kept and revision 1 still holds.
    registry.apply([send(change)])
    expect(registry.text(id)).toBe('sand')
  })

  test('takes a changed format for a change, and an emptied file for unsaved', () => {
    // The text is the same as on disk; the line ending alone makes the document differ from its
    // file.
    take(note, { revision: 1, format: CRLF, markdown: 'saved' })
    expect(registry.get(note.id).content.kind).toBe('recovery')
    expect(registry.savedDocuments().get(note.id)?.saveFormat).toEqual(UTF8)
    // The format is back to that of the file, so it is the text that differs. A document with a
    // version on disk never counts as empty.
    take(note, { revision: 2, markdown: '' })
    expect(writeRecords()).toMatchObject([{ status: 'dirty', markdown: '' }])
  })

  test('finds a new document empty only as it began', () => {
    const draft = untitledDocument()
    registry.register(WINDOW, draft, '')
    take(draft, { markdown: 'x', revision: 1 })
    take(draft, { markdown: '', revision: 2 })
    expect(registry.get(draft.id).content.kind).toBe('empty')
    // Still no text, but the format is no longer the one that the draft was registered with.
    take(draft, { markdown: '', revision: 3, format: CRLF })
    expect(registry.get(draft.id).content.kind).toBe('recovery')
  })

  test.each<[string, Change, string]>([
    ['from another window', { revision: 0, owner: createStateId() }, 'Invalid document owner'],
    ['with other text at the same revision', { revision: 0, markdown: 'x' }, 'without a new revision'],
    ['with another format at the same revision', { revision: 0, format: CRLF }, 'without a new revision'],
    ['that goes back', { revision: -1, markdown: 'x' }, 'Invalid'],
    [
      'that calls typed text clean',
      { revision: 1, markdown: 'x', claim: { kind: 'empty' } },
      'Clean content',
    ],
    ['with two revisions', { revision: 1, markdown: 'x', claim: unsaved(2) }, 'Invalid content revision'],
  ])('%s is refused', (_, change, message) => {
    // Each case throws in `prepare`, before `apply` is reached, which is why text and records stay
    // untouched.
    expect(() => take(note, change)).toThrow(message)
    expect(registry.text(note.id)).toBe('saved')
    expect(writeRecords()).toEqual([])
  })

  test('prepared before a save or an end has no effect', () => {
    take(note, { markdown: 'typed', revision: 1 })
    const stale = prepare(note, { markdown: 'more', revision: 2 })
    // `stale` was prepared at generation 1, and the save raises it to 2, so `apply` refuses the
    // batch.
    registry.markSaved(note.id, 1, fileDocument('note.md', 'typed', { id: note.id }), 'typed')
    expect(() => registry.apply([stale])).toThrow('Stale')
    registry.discard(note.id)
    expect(() => take(note, { revision: 3 })).toThrow('closed')
    // A discarded document stays in the registry as closed until its end marker is settled here.
    // After that its id is unknown rather than closed.
    expect(writeRecords()).toMatchObject([{ status: 'discarded' }])
    expect(() => registry.get(note.id)).toThrow('Unknown document')
  })

  // Must stay a hoisted function declaration: the table of refused checkpoints above calls it
  // before this line is reached.
  function unsaved(contentRevision: number) {
    return { kind: 'recovery', contentRevision } as const
  }
})

describe('the file', () => {
  const other = () => fileDocument('other.md', 'typed', { id: note.id })

  test('takes the text of the save; what was typed since stays unsaved on the new version', () => {
    take(note, { markdown: 'typed', revision: 1 })
    // Notes "typed" as the text being written, so that the record of the newer text can name its
    // hash beside the old baseline.
    registry.beginSave(note.id)
    take(note, { markdown: 'typed more', revision: 2 })
    expect(writeRecords()).toMatchObject([
      { baseline: onDisk('saved'), savingSha256: onDisk('typed').rawSha256 },
    ])
    // The save covers revision 1 while the document is at 2. The file's title and baseline are
    // taken over, but "typed more" differs from "typed" and stays unsaved.
    registry.markSaved(note.id, 1, other(), 'typed')
    expect(registry.get(note.id)).toMatchObject({ title: 'other.md', content: { contentRevision: 2 } })
    const [record] = writeRecords()
    expect(record).toMatchObject({ status: 'dirty', markdown: 'typed more', baseline: onDisk('typed') })
    expect(record).not.toHaveProperty('savingSha256')
  })

  test('moves with its document, which keeps its text and what that started from', () => {
    take(note, { markdown: 'typed', revision: 1 })
    registry.relocate(note.id, locationOf('moved.md'), 'moved.md')
    expect(writeRecords()).toMatchObject([
      {
        contentRevision: 1,
        baseline: onDisk('saved'),
        document: { title: 'moved.md', resource: { location: locationOf('moved.md') } },
      },
    ])
  })

  test('that was deleted leaves its text here, unsaved', () => {
    // The text becomes unsaved at its old revision 0, since nothing was typed. It counts as
    // missing because its baseline still says that a file existed.
    registry.observeDisk(note.id, null)
    expect(registry.diskStatus(note.id)).toMatchObject({ diskMissing: true, diskConflict: false })
    expect(writeRecords()).toMatchObject([{ status: 'dirty', contentRevision: 0, markdown: 'saved' }])
    expect(() => registry.prepareClose(note.id, false, 1)).toThrow('Cannot close unsaved document')
    registry.observeDisk(note.id, note, 'saved')
    expect(registry.get(note.id).content.kind).toBe('disk')
    expect(registry.diskStatus(note.id).diskMissing).toBe(false)
  })

  test('that another program changed is in conflict with unsaved text until it is accepted', () => {
    take(note, { markdown: 'typed', revision: 1 })
    writeRecords()
    // The version on disk is now "theirs", while the baseline still names "saved". This difference
    // is the conflict.
    registry.observeDisk(note.id, fileDocument('note.md', 'theirs', { id: note.id }), 'theirs')
    expect(registry.diskStatus(note.id)).toMatchObject({ diskConflict: true })
    const accepted = onDisk('theirs').rawSha256
    // Accepting the hash of the version on disk moves the baseline there. That alone needs a new
    // record, though text and revision stay; accepting it once more changes nothing.
    take(note, { revision: 1, accepted })
    expect(registry.diskStatus(note.id)).toMatchObject({ diskConflict: false })
    expect(writeRecords()).toMatchObject([{ markdown: 'typed', baseline: onDisk('theirs') }])
    take(note, { revision: 1, accepted })
    expect(writeRecords()).toEqual([])
    take(note, { markdown: 'theirs', revision: 2 })
    expect(registry.get(note.id).content).toEqual({ kind: 'disk', baseline: onDisk('theirs') })
  })

  test('that undo has taken back is in conflict with the text, however often that was saved since', () => {
    take(note, { markdown: 'theirs and typed', revision: 1 })
    registry.observeDisk(
      note.id,
      fileDocument('note.md', 'theirs and typed', { id: note.id }),
      'theirs and typed',
    )
    // With null, the baseline gets the hash of "older" itself, so a file with any other text is in
    // conflict.
    take(note, { markdown: 'older', revision: 2, accepted: null })
    expect(registry.diskStatus(note.id)).toMatchObject({ diskConflict: true })
    // Reaching the text of the file again resets the baseline to that file, so typing on from
    // there is no conflict.
    take(note, { markdown: 'theirs and typed', revision: 3 })
    take(note, { markdown: 'theirs and typed again', revision: 4 })
    expect(registry.diskStatus(note.id)).toMatchObject({ diskConflict: false })
  })

  test('that is to be made begins from nothing', () => {
    const { resource } = fileDocument('new.md', '')
    // A file resource whose creation is pending counts as new, so it may be registered empty and
    // gets a baseline that says no file exists.
    const unmade = { ...untitledDocument(), resource: { ...resource, pendingCreation: true } }
    registry.register(WINDOW, unmade, '')
    take(unmade, { markdown: 'x', revision: 1 })
    expect(writeRecords()).toMatchObject([{ baseline: { exists: false } }])
  })
})

test.each([
  [
    'unsaved text without a baseline',
    { content: { kind: 'recovery', contentRevision: 1 } },
    'Missing original',
  ],
  ['an empty document on disk', { content: { kind: 'empty' } }, 'Invalid empty document'],
] as const)('%s is not registered', (_, changes, message) => {
  expect(() => registry.register(WINDOW, fileDocument('x.md', '', changes), '')).toThrow(message)
})

test('a window goes only without unsaved text', () => {
  take(note, { markdown: 'typed', revision: 1 })
  expect(() => registry.releaseWindow(WINDOW)).toThrow('Cannot release')
  take(note, { markdown: 'saved', revision: 2 })
  // The document is saved, but its saved record is still pending. It is therefore closed, which
  // hides it from the window's documents, and kept until that record is settled.
  registry.releaseWindow(WINDOW)
  expect(registry.ownedDocuments(WINDOW)).toEqual([])
  expect(writeRecords()).toMatchObject([{ status: 'saved' }])
})
