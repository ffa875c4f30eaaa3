import { type ChildProcess, spawn } from 'node:child_process'
import { errorMessage } from '@quirelle/primitives'
import type { FileMatches, SearchRequest } from '#common/filesystem/search'
import type { FolderTraps } from '../../diskProgram/folderWatch'
import { disk } from '../../filesystem'
import { failureInWords } from '../../filesystem/failureWords'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { fileSearchArguments, textSearchArguments } from './arguments'
import { inclusionTest } from './inclusions'
import { createMatchReader, Splitter } from './output'
import { resolveRgPath } from './program'

/** How much the program may say about what went wrong before the rest is dropped. */
const COMPLAINT_LIMIT = 10_000

export type SearchEnd =
  { readonly outcome: 'done' | 'cancelled' } | { readonly outcome: 'error'; readonly error: string }

interface SearchListener {
  onResult(result: string | FileMatches): void
  /** Called once. Nothing follows. */
  onEnd(end: SearchEnd): void
}

/** One search in any number of folders, each with a process of its own. */
export class Search {
  readonly #request: SearchRequest
  readonly #trapsIn: (folder: string) => FolderTraps | null
  readonly #listener: SearchListener
  readonly #processes: ChildProcess[] = []
  readonly #errors = new Set<string>()
  #openRoots = 0
  #hasEnded = false

  constructor(
    request: SearchRequest,
    listener: SearchListener,
    trapsIn: (folder: string) => FolderTraps | null = () => null,
  ) {
    this.#request = request
    this.#trapsIn = trapsIn
    this.#listener = listener
  }

  start(): void {
    if (this.#hasEnded) return
    const { directories } = this.#request
    this.#openRoots = directories.length
    if (directories.length === 0) this.#end({ outcome: 'done' })
    for (const root of directories) void this.#startIn(root)
  }

  cancel(): void {
    for (const child of this.#processes) child.kill()
    this.#end({ outcome: 'cancelled' })
  }

  /** The program begins in the folder, and a disk that does not respond would hold up whoever starts it there. */
  async #startIn(root: string): Promise<void> {
    try {
      if (!(await disk.isDirectory2(root))) throw new Error(`There is no folder "${root}"`)
      if (!this.#hasEnded) this.#searchIn(root)
    } catch (error) {
      this.#finishRoot(failureInWords(error))
    }
  }

  #searchIn(root: string): void {
    const { mode, pattern, options } = this.#request
    const isIncluded = inclusionTest(root, options.inclusions)
    const report = (result: string | FileMatches) => {
      if (this.#hasEnded || !isIncluded(typeof result === 'string' ? result : result.filePath)) return
      this.#listener.onResult(result)
    }
    const isListing = mode === 'files'
    const output = isListing
      ? new Splitter('\0', (path) => report(path.toString()))
      : new Splitter('\n', createMatchReader(report, options.mostMatches))
    // Who opens a file by its name need not know what else could not be read.
    const whatIsMissing = isListing ? () => null : missingPart
    const traps = this.#trapsIn(root)
    const parameters = isListing
      ? fileSearchArguments(root, options, traps)
      : textSearchArguments(root, pattern, options, traps)

    const child = spawn(resolveRgPath(), parameters, {
      // Globs count from there.
      cwd: root,
      // What people have set up for their own use of the program is not meant for us.
      env: { ...process.env, RIPGREP_CONFIG_PATH: '' },
      windowsHide: true,
    })
    this.#processes.push(child)
    let complaint = ''
    child.stdin.on('error', () => {}).end()
    let hasSearched = false
    child.stdout.on('data', (chunk: Buffer) => {
      hasSearched = true
      output.push(chunk)
    })
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      if (complaint.length < COMPLAINT_LIMIT) complaint += text
    })
    child.once('error', (error) => this.#finishRoot(errorMessage(error)))
    child.once('close', (code, signal) => {
      if (child.pid === undefined) return
      output.end()
      const failure = failureOf(code, signal, complaint.trim())
      this.#finishRoot(code === 2 && hasSearched ? whatIsMissing(complaint) : failure)
    })
  }

  #finishRoot(failure: string | null): void {
    if (failure !== null) this.#errors.add(failure)
    this.#openRoots -= 1
    if (this.#openRoots > 0) return
    this.#end(
      this.#errors.size > 0 ? { outcome: 'error', error: [...this.#errors].join('\n') } : { outcome: 'done' },
    )
  }

  #end(end: SearchEnd): void {
    if (this.#hasEnded) return
    this.#hasEnded = true
    this.#listener.onEnd(end)
  }
}

/** What the program says of a circle of links, and of a link or file behind which there is nothing. */
const HIDES_NOTHING = /File system loop found|\(os error 2\)/

/** What to say of a folder in which something could not be read. */
function missingPart(complaint: string): string | null {
  const hidesNothing = (line: string) => HIDES_NOTHING.test(line)
  return complaint.trim().split('\n').every(hidesNothing) ? null : t('sideBar.search.partialSearch')
}

/** Why a process did not search its folder, or null. */
function failureOf(code: number | null, signal: NodeJS.Signals | null, complaint: string): string | null {
  if (signal) return complaint || `Ripgrep was ended by ${signal}`
  if (code === null || code <= 1) return null
  if (complaint) log.warn(`Ripgrep finished with errors (exit code ${code}):`, complaint)
  return complaint || `Ripgrep exited with code ${code}`
}
