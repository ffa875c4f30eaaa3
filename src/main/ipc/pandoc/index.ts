import { spawn } from 'node:child_process'
import { tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { findOnPath, isBatchFile, resolveCommand } from '../resolveCommand'
import { type Extensions, getPandocReader, type ReaderExtensions } from './reader'
import type { DocumentTree } from './tree'

interface ConversionOptions {
  /** The folder that relative paths in the text count from. */
  readonly cwd?: string
  readonly reader?: string
  readonly metadata?: Readonly<Record<string, string>>
}

/** Some documents would keep pandoc busy for ever. */
const TIME_LIMIT = 5 * 60_000

/** An installed pandoc is looked for once; a missing one may be installed at any time. */
let foundCommand: string | null = null
let foundExtensions: ReaderExtensions | null = null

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

/** What pandoc said of a run, beside the result. */
interface Conversion {
  readonly output: string
  readonly complaint: string
}

/** Converts a file, given by its path or as its content. Rejects with what pandoc said when it fails. */
export function pandoc(input: string | Uint8Array, to: string, ...extra: string[]): Promise<Conversion> {
  return typeof input === 'string'
    ? run(['-s', input, '-t', to, ...extra])
    : run(['-s', '-t', to, ...extra], input)
}

/** Converts a text into a file. Resolves to what pandoc found worth a warning. */
export async function toFile(
  to: string,
  outputPath: string,
  text: string,
  options: ConversionOptions = {},
): Promise<{ warnings: string }> {
  const { cwd, reader = getPandocReader({}), metadata = {} } = options
  const described = Object.entries(metadata).filter(([, value]) => value)
  const parameters = [
    ...['-f', reader, '-t', to, '-s'],
    ...described.map(([name, value]) => `--metadata=${name}:${value}`),
    ...['-o', outputPath],
  ]
  const { complaint } = await run(parameters, text, cwd)
  return { warnings: complaint }
}

/** The text as pandoc's document tree, which the reader "json" takes. */
export async function toTree(text: string, reader: string): Promise<DocumentTree> {
  return JSON.parse((await run(['-f', reader, '-t', 'json'], text)).output)
}

export async function fromTree(document: DocumentTree, to: string): Promise<string> {
  return (await run(['-f', 'json', '-t', to, '-s', '--wrap=none'], JSON.stringify(document))).output
}

/** What the installed pandoc can read, or null when it does not report it. */
export async function getReaderExtensions(): Promise<ReaderExtensions | null> {
  if (foundExtensions) return foundExtensions
  const [gfm, markdown] = await Promise.all([listReaderExtensions('gfm'), listReaderExtensions('markdown')])
  if (gfm && markdown) foundExtensions = { gfm, markdown }
  return foundExtensions
}

async function listReaderExtensions(format: string): Promise<Extensions | null> {
  try {
    const { output } = await run([`--list-extensions=${format}`])
    const lines = output.split('\n').map((line) => line.trim())
    const extensions = lines.filter((line) => /^[+-]./.test(line))
    return extensions.length > 0
      ? new Map(extensions.map((line) => [line.slice(1), line.startsWith('+')]))
      : null
  } catch {
    return null
  }
}

async function locatePandoc(): Promise<string | null> {
  const override = process.env.QUIRELLE_PANDOC
  if (override && isBatchFile(override)) return null
  const { ProgramFiles, 'ProgramFiles(x86)': ProgramFilesX86, LOCALAPPDATA } = process.env
  const folders = process.platform === 'win32' ? [ProgramFiles, ProgramFilesX86, LOCALAPPDATA] : []
  const preferred = folders.flatMap((folder) => (folder ? [join(folder, 'Pandoc', 'pandoc.exe')] : []))
  return resolveCommand('pandoc', { override, preferred })
}

async function run(
  parameters: readonly string[],
  input: string | Uint8Array = '',
  // Pandoc fails in a folder that is gone, as the one may be that the application was started from.
  cwd = tmpdir(),
): Promise<Conversion> {
  // A missing program is started all the same, so that the system says what is wrong.
  const child = spawn((await findPandoc()) ?? 'pandoc', parameters, {
    cwd,
    windowsHide: true,
    timeout: TIME_LIMIT,
  })
  return new Promise((resolve, reject) => {
    let output = ''
    let complaint = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text
    })
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      complaint += text
    })
    child.on('error', reject)
    child.on('close', (code, signal) => {
      const said = complaint.trim()
      if (code === 0) resolve({ output, complaint: said })
      else if (child.killed) reject(new Error('pandoc did not come to an end'))
      else reject(new Error(said || `pandoc exited with code ${code ?? signal}`))
    })
    // It may end before it has read everything.
    child.stdin.on('error', () => {}).end(input)
  })
}
