import { join } from 'node:path'

/** The application's own folders, counted from this file, which is built into the folder beside the others. */
export const applicationFolder = join(import.meta.dirname, '..', '..')
export const buildFolder = join(applicationFolder, 'build')
export const staticFolder = join(applicationFolder, 'static')
export const guideFolder = join(applicationFolder, 'docs', 'guide')
export const bridgeFile = join(import.meta.dirname, '..', 'bridge', 'index.js')
export const pageFile = join(import.meta.dirname, '..', 'pages', 'index.html')
/** The thread of `WorkApart`. */
export const workProgram = join(buildFolder, 'main', 'work.js')
export const shellResources = join(import.meta.dirname, '..', 'shell')
/** What `diskProgram/index.ts` is built into. */
export const diskProgram = join(buildFolder, 'main', 'disk.js')
