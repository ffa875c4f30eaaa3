// Finds settings without a control: a template that leaves one out compiles.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './changes.js'

const PAGES = 'src/renderer/src/prefComponents'
const REGISTRY = `${PAGES}/registry.ts`

export function findMissingControls() {
  // A setting is a key indented by exactly two spaces that opens an object on its line: `  zoom:
  // {` counts, deeper or quoted keys do not.
  const rows = readFileSync(join(root, REGISTRY), 'utf8').matchAll(/^ {2}(\w+): \{/gm)
  const pages = readdirSync(join(root, PAGES), { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.vue'))
    .map((file) => readFileSync(join(root, PAGES, file), 'utf8'))
  // The quotes keep `zoom` from matching within `'zoomLevel'`; a key written only in double quotes
  // is reported.
  return [...rows]
    .filter(([, key]) => !pages.some((page) => page.includes(`'${key}'`)))
    .map(([, key]) => `${REGISTRY}: no page in ${PAGES} has a control for "${key}"`)
}
