import { type ExecFileOptions, execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { ensureShellEnvPath } from '../../utils/loginShell'
import { resolveCommand } from '../resolveCommand'
import { parsePicgoOutput, withoutColors } from './picgoOutput'

const execute = promisify(execFile)

/** How much of an output without an address the user is shown. */
const SHOWN_OUTPUT = 400

/** Which program uploads, as the user has set it. */
export interface UploaderSettings {
  readonly currentUploader: string
  /** The path of the user's own script. */
  readonly cliScript?: string
}

/** Uploads an image and returns its address. */
export function uploadFromPath(
  path: string,
  { currentUploader, cliScript }: UploaderSettings,
): Promise<string> {
  if (currentUploader === 'picgo') return uploadByPicgo(path)
  if (currentUploader === 'cliScript') return uploadByCli(cliScript ?? '', path)
  return Promise.reject(new Error(`Unsupported uploader: ${currentUploader}`))
}

async function uploadByPicgo(path: string): Promise<string> {
  const command = await resolveCommand('picgo')
  if (!command) throw new Error('PicGo command not found in PATH')
  const { stdout, stderr } = await (process.platform === 'win32' ? runInShell : run)(command, ['u', path])
  const output = stderr ? `${stdout}\n${stderr}` : stdout
  const address = parsePicgoOutput(output)
  if (!address) throw new Error(`PicGo upload error: cannot parse output\n${output.slice(0, SHOWN_OUTPUT)}`)
  return address
}

async function uploadByCli(script: string, path: string): Promise<string> {
  if (!script) throw new Error('No upload script is chosen')
  await ensureShellEnvPath()
  const { stdout } = await run(script, [path])
  const address = withoutColors(stdout).trim()
  if (!address) throw new Error('The upload script printed no address')
  return address
}

/**
 * Windows installs such commands as batch files, which only its command interpreter can start. The values come from the
 * environment: what is put in from there is not read as a command again, whatever characters it has.
 */
function runInShell(command: string, [action = '', path = '']: readonly string[]) {
  const line = `""%QUIRELLE_COMMAND%" ${action} "%QUIRELLE_IMAGE%""`
  return run(process.env.ComSpec ?? 'cmd.exe', ['/d', '/s', '/c', line], {
    env: { ...process.env, QUIRELLE_COMMAND: command, QUIRELLE_IMAGE: path },
    windowsVerbatimArguments: true,
  })
}

function run(command: string, parameters: readonly string[], options: ExecFileOptions = {}) {
  const running = execute(command, parameters, { ...options, encoding: 'utf8' })
  // A program that reads its input must not wait for more.
  running.child.stdin?.end()
  return running
}
