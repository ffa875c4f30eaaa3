/*
 * Measures for how long one checkpoint keeps the event loop busy, after a scroll and after a key
 * press, and for the scroll also with a state filled to its limits. Each case gets its own service
 * over stores in a fresh folder, attaches a window of 20 documents and flushes it before the
 * rounds start. `Requests` then plays the page of that window and produces numbered requests,
 * which go to the service one at a time. The least of 25 rounds is reported.
 */
import { createHash } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { createDefaultLayout, createEmptyApplicationState } from '#common/applicationState/defaults'
import type { WindowCheckpointRequest } from '#common/applicationState/protocol'
import {
  type ApplicationState,
  type DocumentViewState,
  type RecentWorkspace,
  STATE_LIMITS,
  type WindowSnapshot,
} from '#common/applicationState/records'
import { CheckpointService } from '../../src/main/applicationState/checkpoints/checkpointService'
import { createStateId } from '../../src/main/applicationState/records/identity'
import { ApplicationStateStore, RecoveryStore } from '../../src/main/applicationState/storage/stores'
import {
  fileDocument,
  locationOf,
  UTF8,
  viewOf,
  windowOf,
  workspaceOf,
} from '../../src/main/applicationState/testing/records'

const ROUNDS = 25
const OPEN_DOCUMENTS = 20
/**
 * The line has 50 characters with its line break, so 20,000 of them make 1,000,000.
 */
const TYPED = 'A line of a long document, as somebody writes it.\n'.repeat(20_000)

/** What checkpoints cost the main process, which moves windows and answers menus at the same time. */
export default async function measure() {
  const toReach = { unit: 'ms', reference: 'to reach', referenceValue: 2 }
  const scroll = (requests: Requests, round: number) => requests.scroll(round)
  // The round number at the end makes the text differ each time: round 1 ends in "1", round 2 in
  // "2". No round sends the content of the one before.
  const type = (requests: Requests, round: number) => requests.type(TYPED + round)
  const fresh = createEmptyApplicationState(createStateId(), 1)
  return [
    { what: 'checkpoint after a scroll', value: await timeCheckpoints(fresh, scroll), ...toReach },
    {
      what: 'the same with 50 recent workspaces at their limits, a state of 120 MB',
      value: await timeCheckpoints(stateAtItsLimits(), scroll),
      ...toReach,
    },
    {
      what: 'checkpoint after a key press in a text of 1 MB',
      value: await timeCheckpoints(fresh, type),
      unit: 'ms',
      reference: 'hashing the text and making it JSON',
      referenceValue: await leastActiveTime(
        (round) => TYPED + round,
        async (text) => {
          // The digest and the buffer are thrown away, as their cost alone is wanted: it is the
          // reference for a checkpoint that carries the same text.
          createHash('sha256').update(text).digest('hex')
          Buffer.from(JSON.stringify(text))
        },
      ),
    },
  ]
}

async function timeCheckpoints(
  state: ApplicationState,
  next: (requests: Requests, round: number) => WindowCheckpointRequest,
): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    const stores = { metadata: new ApplicationStateStore(folder), recovery: new RecoveryStore(folder) }
    const service = new CheckpointService(state, stores)
    const window = openWindow()
    const contents = window.documents.map(({ id }) => ({ documentId: id, markdown: '' }))
    // The token exists only once the window is attached, and the requests carry it.
    const { contextToken } = await service.attachWindow(window, contents)
    // What attaching left to be written is dealt with here, so that the first round does not pay
    // for it.
    await service.flush(window.id)
    const requests = new Requests(window, contextToken)
    return await leastActiveTime(
      (round) => next(requests, round),
      (request) => service.checkpoint(window.id, request),
    )
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** The least time, in ms, for which one run keeps the process busy. Waiting for the disk is none. */
async function leastActiveTime<T>(
  prepare: (round: number) => T,
  run: (value: T) => Promise<unknown>,
): Promise<number> {
  const times: number[] = []
  for (let round = 1; round <= ROUNDS; round += 1) {
    // Building the request, with its copying, stays outside the measured time.
    const value = prepare(round)
    // Lets callbacks that are already waiting have their turn before the first reading is taken.
    await new Promise(setImmediate)
    const before = performance.eventLoopUtilization()
    await run(value)
    // Given the earlier reading, the call returns the difference between then and now. Its
    // `active` part leaves out the time in which the loop sat idle.
    times.push(performance.eventLoopUtilization(before).active)
  }
  // Disturbances can only add time, so the smallest value is the closest to the real cost.
  return Math.min(...times)
}

/** What the page of a window sends. */
class Requests {
  /**
   * Both counters live as long as the object. The sequence rises with each request of either kind,
   * the revision only with typed text.
   */
  #sequence = 0
  #revision = 0

  constructor(
    private readonly window: WindowSnapshot,
    private readonly contextToken: string,
  ) {}

  /**
   * Changes the view of the first document and nothing else: the revision stays and no content is
   * sent. `scroll(3)` gives that document a `renderedScrollTopPx` of 3.
   */
  scroll(renderedScrollTopPx: number): WindowCheckpointRequest {
    return this.#request({ renderedScrollTopPx })
  }

  type(markdown: string): WindowCheckpointRequest {
    // Has to come before `#request`, which writes the revision into the entry of the first
    // document. Raised later, the entry would lag one behind the content sent with it.
    this.#revision += 1
    const [document] = this.window.documents
    const body = { documentId: document?.id ?? '', contentRevision: this.#revision, markdown }
    return { ...this.#request({}), dirtyContents: [body] }
  }

  /** As it arrives from another process: nothing in it is known yet. */
  #request(view: Partial<DocumentViewState>): WindowCheckpointRequest {
    this.#sequence += 1
    return structuredClone({
      contextToken: this.contextToken,
      sequence: this.#sequence,
      closeTransactionId: null,
      layout: this.window.layout,
      projectView: this.window.projectView,
      documents: this.window.documents.map((document, index) => ({
        id: document.id,
        content: { kind: 'recovery', contentRevision: index === 0 ? this.#revision : 0 },
        saveFormat: document.saveFormat,
        readOnly: false,
        view: { ...VIEW, ...(index === 0 && view) },
      })),
      activeDocumentId: this.window.activeDocumentId,
      dirtyContents: [],
      previewDocumentId: null,
    })
  }
}

/**
 * The window is attached with this view and the requests repeat it, so apart from the first
 * document's scroll position no view differs from what the service was given.
 */
const VIEW = viewOf('', { collapsedOutlineKeys: ['introduction', 'summary'] })

function openWindow(): WindowSnapshot {
  const documents = Array.from({ length: OPEN_DOCUMENTS }, (_, index) =>
    fileDocument(`open-${index}.md`, '', { view: VIEW }),
  )
  return windowOf(documents, { workspace: workspaceOf('open') })
}

function stateAtItsLimits(): ApplicationState {
  // `names(2, 'heading')` gives heading-0 and heading-1. Used on its own results it keeps files
  // apart by workspace: workspace-0-0, workspace-0-1 and so on.
  const names = (length: number, name: string) => Array.from({ length }, (_, index) => `${name}-${index}`)
  // This one object, like `collapsedPaths` below, is shared by all entries. The state therefore
  // takes far less room in memory than when it is written out.
  const view = viewOf('', {
    collapsedOutlineKeys: names(STATE_LIMITS.collapsedOutlineKeysPerDocument, 'heading'),
  })
  const collapsedPaths = names(STATE_LIMITS.collapsedPathsPerRoot, 'folder/below/folder')
  const recentWorkspaces = names(STATE_LIMITS.recentWorkspaces, 'workspace').map((name) => {
    const workspace = workspaceOf(name)
    return {
      workspace,
      updatedAtMs: 1,
      sourceWindowId: createStateId(),
      layout: createDefaultLayout(),
      projectView: { roots: workspace.roots.map(({ id }) => ({ rootId: id, collapsedPaths })) },
      files: names(STATE_LIMITS.filesPerRecentWorkspace, name).map((file) => ({
        location: locationOf(file),
        readOnly: false,
        saveFormat: UTF8,
        view,
      })),
      activeFileKey: null,
    } satisfies RecentWorkspace
  })
  return { ...createEmptyApplicationState(createStateId(), 1), recentWorkspaces }
}
