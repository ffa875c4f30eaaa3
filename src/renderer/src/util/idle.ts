/** What remains of an idle period, in milliseconds, when nobody else has needed it. */
const UNUSED_TIME = 20
/** In milliseconds. A page on which something moves all the time is never at rest. */
const LONGEST_WAIT = 200

/**
 * Runs `task` once the page is at rest and has done what others have put off, or has not come to rest for a while.
 * Returns the function that cancels it.
 */
export function whenIdle(task: () => void): () => void {
  const latest = performance.now() + LONGEST_WAIT
  const wait = () => {
    const timeout = Math.max(1, latest - performance.now())
    return requestIdleCallback(
      (deadline) => {
        if (deadline.timeRemaining() >= UNUSED_TIME || performance.now() >= latest) task()
        else request = wait()
      },
      { timeout },
    )
  }
  let request = wait()
  return () => cancelIdleCallback(request)
}
