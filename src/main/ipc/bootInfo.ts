import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Desktop } from 'shell'
import type { BootInfo } from '#common/bridge/bootInfo'
import { MARKDOWN_INCLUSIONS } from '#common/filesystem/paths'
import { applicationFolder } from '../places'
import { resolveRgPath } from './search/program'

/** Pages may run outside code, in diagrams for example: they see no other variable. */
const ENV_ALLOWLIST = [
  'NODE_ENV',
  'APPIMAGE',
  'QUIRELLE_VERSION',
  'QUIRELLE_VERSION_STRING',
  'QUIRELLE_RIPGREP_PATH',
  'PATH',
  'HOME',
]

/** What every page asks for before its own code runs. */
export function registerBootInfo(desktop: Desktop): void {
  let bootInfo: BootInfo | null = null
  desktop.messages.handleBlocking('lv::boot-info', () => {
    bootInfo ??= buildBootInfo(desktop)
    return { ...bootInfo }
  })
}

function buildBootInfo(desktop: Pick<Desktop, 'versions' | 'folder'>): BootInfo {
  return {
    platform: process.platform,
    arch: process.arch,
    versions: { ...desktop.versions },
    env: Object.fromEntries(
      ENV_ALLOWLIST.flatMap((name) => (process.env[name] ? [[name, process.env[name]]] : [])),
    ),
    paths: {
      ripgrepBinary: resolveRgPath(),
      resources: applicationFolder,
      userData: desktop.folder('userData'),
      cwd: process.cwd(),
    },
    isUpdatable: isUpdatable(applicationFolder),
    MARKDOWN_INCLUSIONS: [...MARKDOWN_INCLUSIONS],
  }
}

/** An installed application knows where its updates come from. */
export function isUpdatable(resources: string, platform = process.platform, env = process.env): boolean {
  if (!existsSync(join(resources, 'app-update.yml'))) return false
  return Boolean(env.APPIMAGE) || (platform === 'win32' && existsSync(join(resources, 'md.ico')))
}
