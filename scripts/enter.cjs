// The entry of all npm commands: `node scripts/enter.cjs start.js …` runs start.js as if it had been named itself. Every
// Node, however old, can read this file, so it can say that it is too old.
const OLDEST = [20, 19]
const version = process.versions.node.split('.').map(Number)

if (version[0] < OLDEST[0] || (version[0] === OLDEST[0] && version[1] < OLDEST[1])) {
  console.error(`Quirelle needs Node ${OLDEST.join('.')} or later; this is ${process.versions.node}.`)
  process.exit(1)
}

const { runMain } = require('node:module')
const { join } = require('node:path')

process.argv.splice(1, 2, join(__dirname, process.argv[2]))
runMain()
