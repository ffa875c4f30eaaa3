/** The worker's end of a `SandboxedWorker`: `reply` answers a message of the page, as often as it likes. */
export function servePage<Message, Reply>(
  answer: (message: Message, reply: (reply: Reply) => void) => unknown,
): void {
  self.onmessage = ({ ports: [line] }: MessageEvent) => {
    if (line) line.onmessage = ({ data }) => answer(data, (reply) => line.postMessage(reply))
  }
}
