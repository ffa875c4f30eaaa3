// Stands in for a browser that starts and responds, but opens no window.
import { createReadStream, writeSync } from 'node:fs'

/** @type {Record<string, unknown>} */
const RESULTS = {
  'Browser.getVersion': { product: 'Chrome/999.0' },
  'Emulation.getScreenInfos': { screenInfos: [] },
}
let unfinished = ''

createReadStream('', { fd: 3, encoding: 'utf8' }).on('data', (chunk) => {
  const requests = `${unfinished}${chunk}`.split('\0')
  unfinished = requests.pop() ?? ''
  for (const { id, method } of requests.map((text) => JSON.parse(text))) {
    writeSync(4, `${JSON.stringify({ id, result: RESULTS[method] ?? {} })}\0`)
  }
})
