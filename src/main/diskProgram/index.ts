import { failureOf } from '../filesystem/errors'
import { initializeLogger } from '../utils/logger'
import type { DiskReply, DiskRequest } from './messages'
import { requests } from './requests'
import { noteTemporariesIn } from './temporary'
import { watchRequests } from './watches'

/**
 * The process that touches the disks of documents and folders. A disk that does not respond stops what waits for it here,
 * never the main process, which ends this one at any moment.
 */
const [userDataPath, logPath] = process.argv.slice(2)
if (userDataPath) noteTemporariesIn(userDataPath)
if (logPath) initializeLogger(logPath)

const send = (reply: DiskReply) => process.send?.(reply)
const handlers: Readonly<Record<string, unknown>> = {
  ...requests,
  ...watchRequests((watch, event) => send({ watch, event })),
}

process.on('message', async ({ id, name, values }: DiskRequest) => {
  let reply: DiskReply
  try {
    const handler = handlers[name]
    if (typeof handler !== 'function') throw new Error(`Unknown request "${name}"`)
    reply = { id, result: await handler(...values) }
  } catch (error) {
    reply = { id, failure: failureOf(error) }
  }
  send(reply)
})
// `process.exit` would wait for every disk that does not respond.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))
send({ id: 0, result: null })
