/** Starts the worker, which inherits the frame's policy, and hands it its line to the page. */
const START = `onmessage = ({ data: script, ports: [line, failures] }) => {
  const worker = new Worker(URL.createObjectURL(script))
  worker.onerror = ({ message }) => failures.postMessage(message)
  worker.postMessage(null, [line])
}`

const POLICY = "default-src 'none'; script-src 'unsafe-inline'; worker-src blob:"

/**
 * In milliseconds. A script that takes all memory ends its process, and with it the workers that wait there for their next
 * message. The browser tells nobody, so a worker that does not answer for so long is started once more.
 */
const LONGEST_SILENCE = 10_000

/** The browser reads a script from here for each worker. */
const scripts = new Map<string, Blob>()

/**
 * A worker for libraries that read what strangers have written. It has no rights: the browser refuses it every request,
 * file and storage, further scripts, all of the page, and the other workers. Only messages come and go. Its script begins
 * with `servePage`.
 */
export class SandboxedWorker {
  onmessage: (event: MessageEvent) => void = () => {}
  /** The script has failed outside of its replies. */
  onerror: (error: { readonly message: string }) => void = () => {}
  /** The frame is this worker's own: those of a common one could talk to each other. */
  private running: { readonly frame: HTMLIFrameElement; readonly line: MessagePort }
  private silence: number | undefined

  /** `script` is imported with "?script". */
  constructor(private readonly script: string) {
    this.running = this.start()
  }

  /** What is sent before the script runs waits for it. Each message is answered before the next one is sent. */
  postMessage(message: unknown): void {
    this.running.line.postMessage(message)
    this.silence = window.setTimeout(() => {
      this.terminate()
      this.running = this.start()
      this.running.line.postMessage(message)
    }, LONGEST_SILENCE)
  }

  /** Ends the script, whatever it is doing. */
  terminate(): void {
    clearTimeout(this.silence)
    this.running.line.close()
    this.running.frame.remove()
  }

  private start(): SandboxedWorker['running'] {
    const { script } = this
    const messages = new MessageChannel()
    messages.port1.onmessage = (event) => {
      clearTimeout(this.silence)
      this.onmessage(event)
    }
    const failures = new MessageChannel()
    failures.port1.onmessage = ({ data }) => this.onerror({ message: data })
    const blob = scripts.get(script) ?? new Blob([script])
    scripts.set(script, blob)
    const frame = document.createElement('iframe')
    frame.hidden = true
    frame.sandbox.add('allow-scripts')
    frame.srcdoc = `<meta http-equiv="Content-Security-Policy" content="${POLICY}"><script nonce="${pageNonce()}">${START}</script>`
    frame.onload = () => frame.contentWindow?.postMessage(blob, '*', [messages.port2, failures.port2])
    // Whatever a test or a host puts into the body, the frame stays.
    document.documentElement.append(frame)
    return { frame, line: messages.port1 }
  }
}

/** The page's own policy holds in the frame, too. */
const pageNonce = (): string => [...document.scripts].find(({ nonce }) => nonce)?.nonce ?? ''
