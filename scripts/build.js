import { existsSync, linkSync, mkdirSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { build as bundle } from 'rolldown'
import { build as buildPages } from 'vite'
import { buildFolder, root, stampFile } from './changes.js'
import { contentSecurityPolicy } from './contentSecurityPolicy.js'
import { preloadEditor } from './preloadEditor.js'
import { DISK_FULL, SetUpError } from './report.js'
import { isBuildInUse } from './running.js'
import { scriptTexts } from './scriptTexts.js'

/** Packages that look for files beside their own, and so must stay where they are installed. */
const NOT_BUNDLED = ['@vscode/ripgrep', 'font-list', 'trash', 'open', 'hunspell-wasm', /^dictionary-/]

/**
 * One character beyond ASCII has the browser store a whole script with two bytes for each, and read it more slowly.
 *
 * @type {import('rolldown').OutputOptions}
 */
const IN_PAGES = { charset: 'ascii' }

/** @type {Record<string, (folder: string) => Promise<unknown>>} */
const TARGETS = {
  main: async (folder) => {
    await bundle({
      input: { index: join(root, 'src/main/index.ts') },
      platform: 'node',
      external: NOT_BUNDLED,
      logLevel: 'warn',
      output: { dir: folder, format: 'esm', chunkFileNames: '[name]-[hash].js', sourcemap: true },
    })
    await bundleForNode('src/main/diskProgram/index.ts', join(folder, 'disk.js'))
    await bundleForNode('src/main/apart/work.ts', join(folder, 'work.js'))
  },
  bridge: (folder) => bundleForPages(join(root, 'src/bridge/index.ts'), join(folder, 'index.js')),
  shell: async (folder) => {
    await bundleForPages(join(root, 'shell/src/page/index.ts'), join(folder, 'page.js'))
    await bundleForPages(join(root, 'shell/src/page/overlay.ts'), join(folder, 'overlay.js'))
    await bundleForNode('shell/src/spelling/spellingWorker.ts', join(folder, 'spelling.js'))
  },
  pages: (folder) =>
    buildPages({
      configFile: false,
      root: join(root, 'src/renderer'),
      base: './',
      logLevel: 'warn',
      plugins: [contentSecurityPolicy(), vue(), scriptTexts(), preloadEditor()],
      worker: { format: 'es', rolldownOptions: { output: IN_PAGES } },
      build: {
        outDir: folder,
        emptyOutDir: true,
        target: 'esnext',
        chunkSizeWarningLimit: 10_000,
        sourcemap: true,
        rolldownOptions: { output: IN_PAGES },
      },
    }),
}

/** @param {import('./changes.js').ChangedTarget[]} targets */
export async function build(targets) {
  console.error(`Building ${targets.map((target) => target.name).join(', ')}…`)
  for (const { name, fingerprint } of targets) {
    const fresh = join(buildFolder, `${name}.new`)
    rmSync(fresh, { recursive: true, force: true })
    mkdirSync(fresh, { recursive: true })
    try {
      await TARGETS[name](fresh)
    } catch (error) {
      rmSync(fresh, { recursive: true, force: true })
      const message = error instanceof Error ? error.message : String(error)
      const isDiskFull = /no space left on device/i.test(message)
      throw new SetUpError(isDiskFull ? DISK_FULL : `Building ${name} failed: ${message}`)
    }
    const folder = join(buildFolder, name)
    if (existsSync(folder) && isBuildInUse()) keepFiles(folder, fresh)
    replaceFolder(folder, fresh)
    writeFileSync(stampFile(name), fingerprint)
  }
}

/**
 * What the main process starts beside itself, a process or a thread, is one file.
 *
 * @param {string} source
 * @param {string} file
 */
function bundleForNode(source, file) {
  return bundle({
    input: join(root, source),
    platform: 'node',
    external: NOT_BUNDLED,
    logLevel: 'warn',
    output: { file, format: 'esm', codeSplitting: false, sourcemap: true },
  })
}

/**
 * @param {string} input
 * @param {string} file
 */
function bundleForPages(input, file) {
  return bundle({
    input,
    platform: 'browser',
    logLevel: 'warn',
    // A window's page waits until it has been given the whole text. The names of functions are for stack traces.
    output: { file, format: 'iife', codeSplitting: false, minify: { mangle: { keepNames: true } } },
  })
}

/**
 * An open window loads some of its files only when they are needed. Their names change with their content, so those of
 * the old build can stand beside the new ones.
 *
 * @param {string} folder
 * @param {string} fresh
 */
function keepFiles(folder, fresh) {
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    const old = join(entry.parentPath, entry.name)
    const kept = join(fresh, old.slice(folder.length))
    if (!entry.isFile() || old === join(folder, '.sources') || existsSync(kept)) continue
    mkdirSync(dirname(kept), { recursive: true })
    linkSync(old, kept)
  }
}

/**
 * @param {string} folder
 * @param {string} fresh
 */
function replaceFolder(folder, fresh) {
  const old = `${folder}.old`
  rmSync(old, { recursive: true, force: true })
  if (existsSync(folder)) renameSync(folder, old)
  renameSync(fresh, folder)
  rmSync(old, { recursive: true, force: true })
}
