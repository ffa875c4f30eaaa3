/*
 * Runs the close coordinator against stubbed ports to check that windows are destroyed only after
 * a commit succeeded. Each test builds a fixed session, overrides the ports whose answers matter
 * to it, calls `quit` or `closeWindow`, and then reads the recorded calls. The session stub never
 * loses a window, so a close that wrongly ran twice would show up as an extra `destroy`.
 */
import { describe, expect, test, vi } from 'vitest'
import type { SessionState, WindowSnapshot } from '#common/applicationState/records'
import { createStateId } from '../records/identity'
import { fileDocument, untitledDocument, windowOf } from '../testing/records'
import { CloseCoordinator, type ClosePorts } from './closeCoordinator'

const saved = windowOf([fileDocument('a.md', 'a')])
const typed = windowOf([untitledDocument(1)])
const alsoTyped = windowOf([untitledDocument(1)])

function coordinate(windows: readonly WindowSnapshot[], changes: Partial<ClosePorts> = {}) {
  const session: SessionState = {
    id: createStateId(),
    lifecycle: 'running',
    windows,
    activeWindowId: null,
    lastWindow: null,
  }
  const ports = {
    getSession: () => session,
    checkpoint: vi.fn<ClosePorts['checkpoint']>(
      changes.checkpoint ?? (async (id) => windows.find((window) => window.id === id) ?? null),
    ),
    choose: vi.fn<ClosePorts['choose']>(changes.choose ?? (async () => 'discard')),
    save: vi.fn<ClosePorts['save']>(changes.save ?? (async () => 'saved')),
    commit: vi.fn<ClosePorts['commit']>(changes.commit ?? (async () => 'committed')),
    destroy: vi.fn<ClosePorts['destroy']>(),
    endsUnasked: vi.fn<ClosePorts['endsUnasked']>(async (work) => work.then(() => true)),
  }
  return { ports, coordinator: new CloseCoordinator(ports) }
}

/** A page that has newer changes each time it is asked. */
function changing(...states: readonly WindowSnapshot[]) {
  let next = 0
  // The window id is ignored, so the states must be listed in the order in which the coordinator
  // asks; after the last one, that one repeats.
  return async () => states[next++] ?? states.at(-1) ?? null
}

/**
 * Keeps the window and document ids, so that only the revision differs from what the user agreed
 * to discard.
 */
const later = (contentRevision: number): WindowSnapshot => ({
  ...typed,
  documents: typed.documents.map((document) => ({
    ...document,
    content: { kind: 'recovery', contentRevision },
  })),
})

describe('closing', () => {
  test('asks nothing about saved windows and destroys them after the commit', async () => {
    const { ports, coordinator } = coordinate([saved])
    // A failed expectation in here rejects the commit, which `quit` passes on, so the test fails.
    ports.commit.mockImplementation(async () => {
      expect(ports.destroy).not.toHaveBeenCalled()
      return 'committed'
    })
    await coordinator.quit()
    expect(ports.choose).not.toHaveBeenCalled()
    expect(ports.commit).toHaveBeenCalledWith([saved], undefined)
    expect(ports.destroy).toHaveBeenCalledWith(saved.id)
  })

  test('takes one window when one was meant, and never all of them by mistake', async () => {
    const { ports, coordinator } = coordinate([saved, typed])
    await coordinator.closeWindow(typed.id)
    expect(ports.commit).toHaveBeenCalledWith([typed], typed.id)
    expect(ports.destroy.mock.calls).toEqual([[typed.id]])
    await expect(coordinator.closeWindow('')).rejects.toThrow('identity')
    // An id that the session lacks ends quietly before any commit, hence still one call below.
    await coordinator.closeWindow(createStateId())
    expect(ports.commit).toHaveBeenCalledTimes(1)
  })

  // In the typing case, the first two checkpoints serve the decisions and the third is the check
  // before the commit: it brings revision 2, which nobody agreed to discard. An endless `outdated`
  // stops after a limited number of attempts.
  test.each<[string, Partial<ClosePorts>]>([
    [
      'the user cancels the last question',
      { choose: async ({ id }) => (id === typed.id ? 'discard' : 'cancel') },
    ],
    ['a save fails', { choose: async () => 'save', save: async () => 'failed' }],
    ['something is unsaved after saving', { choose: async () => 'save' }],
    ['a page is to stay', { checkpoint: async () => null }],
    ['text was typed after the decision', { checkpoint: changing(typed, alsoTyped, later(2)) }],
    ['the session keeps changing', { commit: async () => 'outdated' }],
  ])('destroys nothing when %s', async (_, changes) => {
    const { ports, coordinator } = coordinate([typed, alsoTyped], changes)
    await coordinator.quit()
    expect(ports.destroy).not.toHaveBeenCalled()
  })

  test('looks again when only the view has moved meanwhile', async () => {
    const { ports, coordinator } = coordinate([typed])
    ports.commit.mockResolvedValueOnce('outdated')
    await coordinator.quit()
    // The second attempt takes a new checkpoint, but the unchanged revision is still covered by
    // the first answer.
    expect([ports.choose, ports.destroy].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
  })

  test('fails with what failed, and can be asked for again', async () => {
    const { ports, coordinator } = coordinate([saved])
    ports.commit.mockRejectedValueOnce(new Error('disk full'))
    await expect(coordinator.quit()).rejects.toThrow('disk full')
    expect(ports.destroy).not.toHaveBeenCalled()
    // Answers for the saved window with a snapshot of a different one.
    ports.checkpoint.mockResolvedValueOnce(typed)
    await expect(coordinator.quit()).rejects.toThrow('another window')
    await coordinator.quit()
    expect(ports.destroy).toHaveBeenCalledTimes(1)
  })

  test('one by one, as long as nothing is asked', async () => {
    const { ports, coordinator } = coordinate([saved, typed])
    // The second request gets false and gives up; the third waits for the first to end and then
    // closes `typed`, so that window is destroyed once.
    ports.endsUnasked.mockResolvedValueOnce(false)
    const close = (id: string) => coordinator.closeWindow(id)
    await Promise.all([close(saved.id), close(typed.id), close(typed.id)])
    expect(ports.destroy.mock.calls).toEqual([[saved.id], [typed.id]])
  })
})
