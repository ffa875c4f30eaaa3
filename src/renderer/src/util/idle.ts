/** What remains of an idle period, in milliseconds, when nobody else has needed it. */
const UNUSED_TIME = 20

/**
 * Runs `task` once the page is at rest and has done what others have put off, such as reading the rest of a long
 * document. Returns the function that cancels it.
 */
export function whenIdle(task: () => void): () => void {
  const wait = () =>
    requestIdleCallback((deadline) => {
      if (deadline.timeRemaining() >= UNUSED_TIME) task()
      else request = wait()
    })
  let request = wait()
  return () => cancelIdleCallback(request)
}
