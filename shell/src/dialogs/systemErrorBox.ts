import { spawn } from 'node:child_process'
import { shownText } from '@quirelle/primitives'

interface Program {
  readonly name: string
  readonly parameters: readonly string[]
  readonly environment?: Readonly<Record<string, string>>
}

/**
 * Shows an error with a dialog of the system, where there is one, and resolves when it has been read. Title and text are
 * handed over as they are, as arguments or in the environment.
 */
export async function showSystemError(title: string, text: string, signal?: AbortSignal): Promise<void> {
  for (const program of programsFor(title, text)) {
    if (signal?.aborted || (await run(program, signal))) return
  }
}

export function writeError(title: string, text: string): void {
  process.stderr.write(`${shownText(text ? `${title}\n${text}` : title)}\n`)
}

function programsFor(title: string, text: string): Program[] {
  if (process.platform === 'darwin') {
    const script = [
      'on run texts',
      'display alert (item 1 of texts) message (item 2 of texts) as critical',
      'end run',
    ].flatMap((line) => ['-e', line])
    return [{ name: 'osascript', parameters: [...script, title, text] }]
  }
  if (process.platform === 'win32') {
    const script =
      'Add-Type -AssemblyName System.Windows.Forms; ' +
      "[void][System.Windows.Forms.MessageBox]::Show($env:SHELL_ERROR_TEXT, $env:SHELL_ERROR_TITLE, 'OK', 'Error')"
    const environment = { SHELL_ERROR_TITLE: title, SHELL_ERROR_TEXT: text }
    return [{ name: 'powershell.exe', parameters: ['-NoProfile', '-Command', script], environment }]
  }
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return []
  return [
    { name: 'zenity', parameters: ['--error', '--no-markup', `--title=${title}`, `--text=${text || title}`] },
    { name: 'kdialog', parameters: ['--title', title, '--error', escapeMarkup(text || title)] },
    { name: 'xmessage', parameters: ['-center', '-title', title, inShortLines(text || title)] },
  ]
}

/** The one program of these that takes markup, and only by guessing. */
function escapeMarkup(text: string): string {
  const escaped = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\n', '<br>')
  return `<qt>${escaped}</qt>`
}

/** This program breaks no lines itself. */
function inShortLines(text: string): string {
  return text.replace(/(.{40,80}) /g, '$1\n')
}

/** False when the program is not there or could not show anything. */
function run({ name, parameters, environment }: Program, signal?: AbortSignal): Promise<boolean> {
  return new Promise((resolve) => {
    const env = { ...process.env, ...environment }
    const child = spawn(name, parameters, { stdio: 'ignore', env, signal })
    child.on('error', () => resolve(false))
    // Closing the window of a message instead of pressing its button ends these programs with 1.
    child.on('exit', (code) => resolve(code === 0 || code === 1))
  })
}
