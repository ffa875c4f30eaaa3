/*
 * Stands in for the desktop side of the page, so that renderer code can run in a test without a
 * main process. Loading the module puts the globals that the page reads on globalThis, with the
 * bridge wired to the shared `main` object and the listener table. What the page sends is
 * recorded, what it asks is answered by handlers that a test assigns, and `main.push` runs the
 * listeners that the page has registered. `beginPage` empties this shared state between tests, and
 * the builders at the end supply documents and files.
 */
import { createPinia, setActivePinia } from 'pinia'
import type { DocumentOpenedPayload } from '#common/applicationState/protocol'
import type { DocumentSnapshot } from '#common/applicationState/records'
import type { Pushes, Requests } from '#common/channels'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { createPlatformPath } from '#common/platformPath'

/**
 * Each handler is optional; `never[]` as parameters lets a test assign functions with any argument
 * types.
 */
type Handlers = { [Name in keyof Requests]?: (...values: never[]) => unknown }

/**
 * Keyed by the name of the push; a set, so a listener registered twice under one name runs once.
 */
const listeners = new Map<string, Set<(event: unknown, ...values: unknown[]) => void>>()

/** Stands where the main process would be. Import it before anything that reads the page's globals. */
export const main = {
  /** The messages that the page has sent, in order. */
  sent: [] as unknown[][],
  /** The handlers of the page's requests. */
  handlers: {} as Handlers,

  push<Name extends keyof Pushes>(name: Name, ...values: Parameters<Pushes[Name]>): void {
    // Listeners run synchronously, with an empty object in place of the event; a name without
    // listeners does nothing.
    for (const listener of listeners.get(name) ?? []) listener({}, ...values)
  },
}

// This runs once, on import. `beginPage` does not restore these globals, so whatever a test puts
// on `clipboard` stays for later tests in the same page.
Object.assign(globalThis, {
  path: createPlatformPath(false),
  rgPath: '',
  fileUtils: { isSamePathSync: (a: string, b: string) => a !== '' && a === b },
  i18nUtils: { loadTranslations: async () => null },
  desktopBridge: {
    holdKeys() {},
    process: { platform: 'linux', env: {} },
    clipboard: {},
    pageZoom: { setZoomFactor() {} },
    messages: {
      send: (...message: unknown[]) => main.sent.push(message),
      async invoke(name: keyof Requests, ...values: never[]) {
        // Looked up at each call, so a test can swap a handler between two requests. As the
        // function is async, a missing handler rejects the promise rather than throwing at the
        // caller.
        const handler = main.handlers[name]
        if (!handler) throw new Error(`No handler for ${name}`)
        return handler(...values)
      },
      on(name: string, listener: () => void) {
        const ofName = listeners.get(name) ?? new Set()
        listeners.set(name, ofName.add(listener))
        // Removes from the set captured here, so a late call after `beginPage` cannot touch the
        // listeners of the next page.
        return () => ofName.delete(listener)
      },
    },
  },
  quirelle: { env: { windowId: 7 }, initialState: {} },
})

/** A page as it begins: no listeners, no stores, nothing sent. */
export function beginPage(): void {
  listeners.clear()
  // Emptied in place, so a reference to the array taken earlier stays valid.
  main.sent.length = 0
  main.handlers = {}
  setActivePinia(createPinia())
}

/** A file as the main process reads it. */
export const fileOnDisk = (pathname: string, markdown: string): LoadedMarkdownFile => ({
  markdown,
  filename: pathname.slice(1),
  pathname,
  encoding: { encoding: 'utf8', isBom: false },
  lineEnding: 'lf',
  adjustLineEndingOnSave: false,
  trimTrailingNewline: 1,
  isMixedLineEndings: false,
  isLossy: false,
  rawBaseline: { exists: true, sizeBytes: 1, mtimeMs: 1, rawSha256: 'other' },
})

/**
 * The id is also the location's key: "a" gives the path "/notes/a.md" and the title "a.md". The
 * baseline's hash differs from the one in `fileOnDisk`, while size and time agree.
 */
export function savedFile(id: string, pathname = `/notes/${id}.md`): DocumentSnapshot {
  return {
    id,
    title: pathname.split('/').at(-1) ?? '',
    resource: {
      kind: 'file',
      location: { path: pathname, canonicalPath: pathname, key: id },
      pendingCreation: false,
    },
    content: { kind: 'disk', baseline: { exists: true, sizeBytes: 1, mtimeMs: 1, rawSha256: 'a' } },
    readOnly: false,
    saveFormat: {
      encoding: { encoding: 'utf8', isBom: false },
      lineEnding: 'lf',
      adjustLineEndingOnSave: false,
      trimTrailingNewline: 1,
    },
    view: null,
  }
}

export function opened(document: DocumentSnapshot, markdown: string): DocumentOpenedPayload {
  return { document, markdown, contentRevision: 0, selected: true }
}
