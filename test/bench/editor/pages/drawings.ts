/*
 * Puts `window.timeDrawings` into the page, with two ways to draw the same requests. One gives
 * them all at once to a `DrawingWorker`, the other sends them one by one to a plain worker.
 */
import { DrawingWorker } from '../../../../kivo/src/utils/diagram/drawingWorker'
import mermaidScript from '../../../../kivo/src/utils/diagram/mermaid.worker.ts?script'
import chartScript from '../../../../kivo/src/utils/diagram/vegaLite.worker.ts?script'

const SCRIPTS = { chart: chartScript, mermaid: mermaidScript }

declare global {
  interface Window {
    /** Both draw all sources and return the milliseconds that it took. */
    readonly timeDrawings: Readonly<
      Record<
        'sandboxed' | 'inOneWorker',
        (kind: keyof typeof SCRIPTS, requests: unknown[]) => Promise<number>
      >
    >
  }
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

Object.assign(window, {
  timeDrawings: {
    sandboxed: (kind, requests) => {
      const worker = new DrawingWorker(SCRIPTS[kind])
      return timed(() => Promise.all(requests.map((request) => worker.draw(request))))
    },
    inOneWorker: (kind, requests) =>
      timed(async () => {
        // Made inside the timed function, so starting the worker and loading its script count too.
        const worker = new Worker(URL.createObjectURL(new Blob([SCRIPTS[kind]])))
        const { port1: line, port2 } = new MessageChannel()
        // The worker gets the other end of the channel; requests and answers then go through
        // `line`.
        worker.postMessage(null, [port2])
        for (const request of requests) {
          line.postMessage(request)
          await new Promise<void>((resolve) => {
            // Setting `onmessage` also starts the port, which holds back messages until then.
            // Messages that are not objects do not count as the answer.
            line.onmessage = ({ data }) => typeof data === 'object' && resolve()
          })
        }
        worker.terminate()
      }),
  } satisfies Window['timeDrawings'],
})
