// Pages and the main process both have timers, but this folder is checked without the types of either.
declare function setTimeout(task: () => void, wait: number): unknown
declare function clearTimeout(timer: unknown): void

/** A function whose calls are held back. */
interface Paced<Values extends unknown[]> {
  (...values: Values): void
  /** Drops the call that is waiting. */
  cancel(): void
  /** Makes the call that is waiting, now. */
  flush(): void
}

/** Runs `task` with the latest values once no call has come for `wait` milliseconds. */
export function debounce<Values extends unknown[]>(
  task: (...values: Values) => void,
  wait: number,
): Paced<Values> {
  const held = hold(task)
  const paced = (...values: Values) => {
    held.keep(values)
    held.startTimer(held.flush, wait)
  }
  return Object.assign(paced, { cancel: held.cancel, flush: held.flush })
}

/** Runs `task` at once, and then at most once in `wait` milliseconds; the latest values are never dropped. */
export function throttle<Values extends unknown[]>(
  task: (...values: Values) => void,
  wait: number,
): Paced<Values> {
  const held = hold(task)
  const runOrRest = () => {
    const values = held.take()
    if (!values) return
    held.startTimer(runOrRest, wait)
    task(...values)
  }
  const paced = (...values: Values) => {
    held.keep(values)
    if (!held.hasTimer()) runOrRest()
  }
  return Object.assign(paced, { cancel: held.cancel, flush: held.flush })
}

/** The call that is waiting, and its timer. */
function hold<Values extends unknown[]>(task: (...values: Values) => void) {
  let waiting: Values | null = null
  let timer: unknown

  function take(): Values | null {
    const values = waiting
    clearTimeout(timer)
    waiting = null
    timer = undefined
    return values
  }

  return {
    take,
    hasTimer: () => timer !== undefined,
    keep(values: Values) {
      waiting = values
    },
    startTimer(then: () => void, wait: number) {
      clearTimeout(timer)
      timer = setTimeout(then, wait)
    },
    cancel: () => void take(),
    flush() {
      const values = take()
      if (values) task(...values)
    },
  }
}
