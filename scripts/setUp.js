// What has to be there before Quirelle runs: packages, a browser and an up-to-date build. Each step costs next to
// nothing when there is nothing to do.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { findBrowser } from '../shell/src/findBrowser.js'
import { changedTargets } from './changes.js'
import { withLock } from './lock.js'
import { explain, SetUpError } from './report.js'

const root = join(import.meta.dirname, '..')
const installedStamp = join(root, 'node_modules', '.quirelle-installed')

export async function setUp() {
  if (!packagesAreInstalled() || changedTargets().length > 0) {
    // The bundler takes what follows them for a part of an address.
    if (/[#?]/.test(root)) {
      throw new SetUpError(`Quirelle cannot be built below a folder with "#" or "?" in its name: ${root}`)
    }
    await withLock(async () => {
      if (!packagesAreInstalled()) installPackages()
      const changed = changedTargets()
      if (changed.length > 0) {
        const { build } = await import('./build.js')
        await build(changed)
      }
    })
  }
  if (!findBrowser()) installBrowser()
}

/** Programs that tests use for real, by the Debian package that has them. Where they cannot be had, those tests skip. */
const TEST_PROGRAMS = {
  pandoc: 'pandoc',
  Xvfb: 'xvfb',
  openbox: 'openbox',
  xdotool: 'xdotool',
  pdftotext: 'poppler-utils',
  xprop: 'x11-utils',
  setfacl: 'acl',
  setfattr: 'attr',
}

export function installTestPrograms() {
  const onPath = (/** @type {string} */ program) =>
    (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, program)))
  const missing = Object.entries(TEST_PROGRAMS).filter(([program]) => !onPath(program))
  if (missing.length > 0) installDebianPackages(missing.map(([, name]) => name))
}

function packagesAreInstalled() {
  return existsSync(installedStamp) && readFileSync(installedStamp, 'utf8') === lockHash()
}

function lockHash() {
  return createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
}

function installPackages() {
  console.error('Installing packages…')
  const command = existsSync(join(root, 'node_modules')) ? 'install' : 'ci'
  // Without a network npm would try for half a minute; what it has fetched before may be all that is needed.
  const network = isRegistryReachable() ? [] : ['--offline']
  const result = run('npm', [command, '--include=dev', '--no-progress', '--loglevel=error', ...network])
  if (result.status !== 0) {
    const firstError = result.output.split('\n').find((line) => line.trim()) ?? 'npm ended without a word'
    throw new SetUpError(
      explain(result.output) ?? `The packages could not be installed: ${firstError.trim()}`,
    )
  }
  writeFileSync(installedStamp, lockHash())
}

function isRegistryReachable() {
  const limits = ['--fetch-retries=1', '--fetch-retry-mintimeout=1000', '--fetch-timeout=10000']
  return run('npm', ['view', 'arg', 'version', ...limits]).status === 0
}

function installBrowser() {
  if (process.env.QUIRELLE_BROWSER) {
    throw new SetUpError(`QUIRELLE_BROWSER names no program: ${process.env.QUIRELLE_BROWSER}`)
  }
  if (!installDebianPackages(['chromium']) || !findBrowser()) {
    throw new SetUpError('Quirelle needs a Chromium-based browser: install Chromium, Chrome, Edge or Brave.')
  }
}

/**
 * Installs packages of Debian and its kin where that is possible without asking anybody: as root.
 *
 * @param {string[]} packages
 */
export function installDebianPackages(packages) {
  if (process.platform !== 'linux' || process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get'))
    return false
  console.error(`Installing ${packages.join(', ')}…`)
  run('apt-get', ['update', '-qq'])
  const result = run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages])
  return result.status === 0
}

/**
 * @param {string} program
 * @param {string[]} parameters
 */
function run(program, parameters) {
  const result = spawnSync(program, parameters, {
    cwd: root,
    encoding: 'utf8',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    // npm is a script on Windows, which only a shell can start; the parameters are all ours.
    shell: process.platform === 'win32',
    stdio: ['ignore', 'pipe', 'pipe'],
    maxBuffer: 64 * 1024 * 1024,
  })
  return {
    status: result.status,
    output: `${result.error ?? ''}${result.stderr ?? ''}${result.stdout ?? ''}`,
  }
}
