import { execFileSync } from 'node:child_process'

/** The release of a browser that is not running; empty where its program does not report one. */
export function installedRelease(program: string | null): string {
  // On Windows the program opens a window instead of printing its version.
  if (!program || process.platform === 'win32') return ''
  try {
    const output = execFileSync(program, ['--version'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: 5000,
    })
    return /(?<!\d)\d+(?:\.\d+)+/.exec(output)?.[0] ?? ''
  } catch {
    return ''
  }
}
