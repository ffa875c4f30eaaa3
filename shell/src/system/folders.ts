import { readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Folder } from '../desktop'

const NAMES = { documents: 'Documents', pictures: 'Pictures', downloads: 'Downloads' } as const

/** Where a system keeps the data of its applications, and the folders of the user. */
export function findFolder(name: Folder, application: string): string {
  switch (name) {
    case 'home':
      return homedir()
    case 'temporary':
      return tmpdir()
    case 'userData':
      return join(applicationData(), application)
    default:
      return personalFolder(name)
  }
}

function applicationData(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
  return configurationFolder()
}

function configurationFolder(): string {
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}

/** On Linux these folders have names in the user's language, written down in a file of assignments. */
function personalFolder(name: keyof typeof NAMES): string {
  const usual = join(homedir(), NAMES[name])
  if (process.platform !== 'linux') return usual
  const key = `XDG_${name === 'downloads' ? 'DOWNLOAD' : name.toUpperCase()}_DIR`
  try {
    const assignments = readFileSync(join(configurationFolder(), 'user-dirs.dirs'), 'utf8')
    const value = new RegExp(`^${key}="(.+)"`, 'm').exec(assignments)?.[1]
    return value?.replace(/^\$HOME/, homedir()) ?? usual
  } catch {
    return usual
  }
}
