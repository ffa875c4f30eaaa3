import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { createDesktop, DesktopError } from '../../src/index'

/**
 * The example as a program of its own: `main.js <its folder> <user-data folder> [windows] [options]`. It prints what
 * happens on its standard output, one word and its details a line.
 */
const [folder = '', userData = '', count = '1'] = process.argv.slice(2)
const tell = (event: string, details: unknown = null) => console.log(JSON.stringify([event, details]))
const began = performance.now()

const desktop = createDesktop({
  name: 'Example',
  resources: join(folder, '..', '..', '..', 'build', 'shell'),
  bridgeFile: join(folder, 'bridge.js'),
  argv: process.argv,
})
desktop.setUserDataFolder(userData)
desktop.on('launchedAgain', (request) => tell('launchedAgain', request.arguments.slice(2)))
desktop.on('allWindowsClosed', () => desktop.quit())
desktop.on('startFailed', ({ message }) => {
  console.error(message)
  desktop.exit(1)
})

if (!(await desktop.claim())) {
  tell('second', performance.now() - began)
  process.exit(0)
}
tell('first')
try {
  await desktop.start()
} catch (error) {
  if (!(error instanceof DesktopError)) throw error
  console.error(error.message)
  process.exit(1)
}
for (let index = 0; index < Number(count); index++) {
  const window = desktop.createWindow({ width: 600, height: 400 })
  window.page.on('loaded', () => tell('loaded', window.id))
  window.page.on('gone', ({ reason }) => tell('gone', reason))
  window.page.load(pathToFileURL(join(folder, 'index.html')).href)
}
