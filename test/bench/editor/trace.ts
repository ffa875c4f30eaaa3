import type { Page } from 'playwright-core'

/** Times are microseconds; `tts` and `tdur` count only while the thread runs, whatever else the machine does. */
interface TraceEvent {
  readonly name: string
  readonly pid: number
  readonly tid: number
  readonly ts: number
  readonly tts?: number
  readonly tdur?: number
}

/** What the main thread of a page did, in milliseconds of its own time. */
export interface Trace {
  readonly tasks: readonly number[]
  /** From each `performance.mark('begin')` to the next `performance.mark('end')`. */
  readonly spans: readonly number[]
}

export async function trace(page: Page, action: () => Promise<unknown>): Promise<Trace> {
  const browser = page.context().browser()
  if (!browser) throw new Error('The page has no browser')
  await browser.startTracing(page, { categories: ['toplevel', 'blink.user_timing'] })
  await page.evaluate(() => performance.mark('thread'))
  await action()
  const all: TraceEvent[] = JSON.parse(String(await browser.stopTracing())).traceEvents
  const thread = all.find(({ name }) => name === 'thread')
  const events = all.filter(({ pid, tid }) => pid === thread?.pid && tid === thread.tid)
  const times = (name: string) =>
    events.filter((event) => event.name === name).map(({ tts = 0 }) => tts / 1000)
  const tasks = tasksOf(events)
  if (tasks.length === 0) throw new Error('The trace has no tasks of the page')
  const begins = times('begin')
  return { tasks, spans: times('end').map((end, index) => end - (begins[index] ?? Number.NaN)) }
}

/** The promises that a task has settled are traced behind it, but a key has to wait for them too. */
function tasksOf(events: readonly TraceEvent[]): number[] {
  const tasks: number[] = []
  let taskEnd = 0
  for (const { name, tts = 0, tdur = 0 } of events.toSorted((a, b) => a.ts - b.ts)) {
    if (name === 'ThreadControllerImpl::RunTask') {
      tasks.push(tdur / 1000)
      taskEnd = tts + tdur
    } else if (name === 'BlinkScheduler_PerformMicrotaskCheckpoint' && tts >= taskEnd) {
      tasks.push((tasks.pop() ?? 0) + tdur / 1000)
    }
  }
  return tasks
}
