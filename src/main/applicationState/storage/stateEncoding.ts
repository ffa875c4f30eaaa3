import type {
  ApplicationState,
  DocumentSnapshot,
  RecentFile,
  RecentWorkspace,
  WindowSnapshot,
} from '#common/applicationState/records'

/**
 * The compact JSON text of an application state, in pieces. Recent workspaces and documents hardly ever change, so the
 * text of each is made once: after a scroll, one document is encoded and everything else is taken as it is.
 */
export function encodeState(state: ApplicationState): readonly Uint8Array[] {
  const { schemaVersion, revision, updatedAtMs, session, recentWorkspaces, ...rest } = state
  const start = JSON.stringify({ schemaVersion, revision, updatedAtMs })
  return [
    Buffer.from(`${start.slice(0, -1)},"session":`),
    ...aroundList(session, 'windows', session.windows.map(encodeWindow)),
    Buffer.from(',"recentWorkspaces":['),
    ...separated(recentWorkspaces.map(encodeWorkspace)),
    Buffer.from(`],${JSON.stringify(rest).slice(1)}`),
  ]
}

const encodeDocument = once((document: DocumentSnapshot) => Buffer.from(JSON.stringify(document)))

const encodeWindow = once((window: WindowSnapshot) =>
  Buffer.concat(aroundList(window, 'documents', window.documents.map(encodeDocument))),
)

const encodeFile = once((file: RecentFile) => Buffer.from(JSON.stringify(file)))

const encodeWorkspace = once((workspace: RecentWorkspace) =>
  Buffer.concat(aroundList(workspace, 'files', workspace.files.map(encodeFile))),
)

function once<Record extends object>(encode: (record: Record) => Uint8Array): (record: Record) => Uint8Array {
  const encoded = new WeakMap<Record, Uint8Array>()
  return (record) => {
    const known = encoded.get(record)
    if (known) return known
    const text = encode(record)
    encoded.set(record, text)
    return text
  }
}

/** The text of a record, one of whose members is a list of items that are encoded already. */
function aroundList(record: object, name: string, items: readonly Uint8Array[]): readonly Uint8Array[] {
  const members = Object.entries(record)
  const index = members.findIndex(([member]) => member === name)
  const before = JSON.stringify(Object.fromEntries(members.slice(0, index))).slice(0, -1)
  const after = JSON.stringify(Object.fromEntries(members.slice(index + 1))).slice(1)
  return [Buffer.from(`${before},"${name}":[`), ...separated(items), Buffer.from(`],${after}`)]
}

function separated(items: readonly Uint8Array[]): readonly Uint8Array[] {
  return items.flatMap((item, index) => (index === 0 ? [item] : [COMMA, item]))
}

const COMMA = Buffer.from(',')
