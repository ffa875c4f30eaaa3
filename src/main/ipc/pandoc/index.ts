import { spawn } from 'node:child_process'
import { tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { t } from '../../i18n'
import { findOnPath, isBatchFile, resolveCommand } from '../resolveCommand'

/** Some documents would keep pandoc busy for ever. */
const TIME_LIMIT = 5 * 60_000
/** For what is done to a document before and after pandoc has it. */
export const REWRITING_LIMIT = 60_000
/** Others would have it take all memory. It needs some 50 times the size of an ordinary tree. */
const LEAST_MEMORY = 1024 ** 3
const MEMORY_PER_BYTE = 64
export const LONGEST_OUTPUT = 256 * 1024 ** 2
const LONGEST_COMPLAINT = 1024 ** 2
/** How it ends when its memory is used up. */
const HEAP_EXHAUSTED = 251

interface Input {
  readonly text?: string | Uint8Array
  readonly cwd?: string
  readonly timeLimit?: number
  /** In bytes. */
  readonly longestOutput?: number
}

/** What pandoc said of a run, beside the result. */
interface Conversion {
  readonly output: string
  readonly complaint: string
}

/** An installed pandoc is looked for once; a missing one may be installed at any time. */
let foundCommand: string | null = null
let takesMemoryLimit: Promise<boolean> | undefined

async function findPandoc(): Promise<string | null> {
  foundCommand ??= await locatePandoc()
  return foundCommand
}

export async function pandocExists(): Promise<boolean> {
  return (await findPandoc()) !== null
}

/** The program's file, for people to read. */
export async function resolvePandocCommand(): Promise<{ command: string | null }> {
  const command = await findPandoc()
  if (command === null || isAbsolute(command)) return { command }
  return { command: findOnPath(command) ?? command }
}

/**
 * Reads a text, or a file by its path, as pandoc's document tree, which comes as JSON. Rejects with what pandoc said when
 * it fails.
 */
export function toTree(parameters: readonly string[], input?: Input): Promise<Conversion> {
  return run([...parameters, '-t', 'json'], input)
}

/**
 * Writes a tree in another format, to standard output or, with "-o" among the parameters, to a file. The tree comes as JSON,
 * fit for the oldest releases.
 */
export function fromTree(tree: string, parameters: readonly string[], cwd?: string): Promise<Conversion> {
  return run(['-f', 'json', '-s', ...parameters], { text: tree, ...(cwd !== undefined && { cwd }) })
}

/** What the installed pandoc can do with a format, each with whether it does so by default; empty if it does not tell. */
export async function listExtensions(format: string): Promise<ReadonlyMap<string, boolean>> {
  const { output } = await run([`--list-extensions=${format}`]).catch(() => ({ output: '' }))
  const lines = output.split('\n').map((line) => line.trim())
  const extensions = lines.filter((line) => /^[+-]./.test(line))
  return new Map(extensions.map((line) => [line.slice(1), line.startsWith('+')]))
}

async function locatePandoc(): Promise<string | null> {
  const override = process.env.QUIRELLE_PANDOC
  if (override && isBatchFile(override)) return null
  const { ProgramFiles, 'ProgramFiles(x86)': ProgramFilesX86, LOCALAPPDATA } = process.env
  const folders = process.platform === 'win32' ? [ProgramFiles, ProgramFilesX86, LOCALAPPDATA] : []
  const preferred = folders.flatMap((folder) => (folder ? [join(folder, 'Pandoc', 'pandoc.exe')] : []))
  return resolveCommand('pandoc', { override, preferred })
}

async function run(parameters: readonly string[], input: Input = {}): Promise<Conversion> {
  // A missing program is started all the same, so that the system says what is wrong.
  const command = await findPandoc()
  if (command === null) return start('pandoc', parameters, input)
  takesMemoryLimit ??= start(command, [...memoryLimit(0), '--version'], {}).then(
    () => true,
    () => false,
  )
  const treeLength = typeof input.text === 'string' ? input.text.length : 0
  const limit = (await takesMemoryLimit) ? memoryLimit(treeLength) : []
  return start(command, [...limit, ...parameters], input)
}

/** Options of the language that pandoc is written in. Some builds refuse them. */
const memoryLimit = (length: number): string[] => [
  '+RTS',
  `-M${Math.max(LEAST_MEMORY, length * MEMORY_PER_BYTE)}`,
  '--RTS',
]

function start(
  command: string,
  parameters: readonly string[],
  // Pandoc fails in a folder that is gone, as the one may be that the application was started from.
  { text = '', cwd = tmpdir(), timeLimit = TIME_LIMIT, longestOutput = LONGEST_OUTPUT }: Input,
): Promise<Conversion> {
  const child = spawn(command, parameters, { cwd, windowsHide: true, timeout: timeLimit })
  // Its limit of time ends with this process.
  const end = () => child.kill()
  process.once('exit', end)
  child.once('close', () => process.off('exit', end))
  return new Promise((resolve, reject) => {
    const output: Buffer[] = []
    let length = 0
    let complaint = ''
    child.stdout.on('data', (part: Buffer) => {
      length += part.length
      if (length > longestOutput) child.kill()
      else output.push(part)
    })
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      if (complaint.length < LONGEST_COMPLAINT) complaint += text
    })
    child.on('error', reject)
    child.on('close', (code, signal) => {
      const said = complaint.trim()
      if (code === 0) resolve({ output: Buffer.concat(output).toString(), complaint: said })
      else if (length > longestOutput || code === HEAP_EXHAUSTED)
        reject(new Error(t('dialog.tooLargeForPandoc')))
      else if (child.killed) reject(new Error('pandoc did not come to an end'))
      else reject(new Error(said || `pandoc exited with code ${code ?? signal}`))
    })
    // It may end before it has read everything.
    child.stdin.on('error', () => {}).end(text)
  })
}
