import { randomUUID } from 'node:crypto'
import { mkdir, open, readFile, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { SerialQueue } from '@quirelle/primitives'

/** The user's own words, one a line in a file that is replaced as a whole. */
export class WordList {
  #loaded: Promise<Set<string>> | null = null
  readonly #changes = new SerialQueue()

  constructor(private readonly path: () => string) {}

  async words(): Promise<readonly string[]> {
    return [...(await this.#load())].sort((a, b) => a.localeCompare(b))
  }

  /** True when the word was not there yet. */
  add(word: string): Promise<boolean> {
    return this.#change((words) => !words.has(word) && words.add(word).has(word))
  }

  /** True when the word was there. */
  remove(word: string): Promise<boolean> {
    return this.#change((words) => words.delete(word))
  }

  #load(): Promise<Set<string>> {
    this.#loaded ??= readFile(this.path(), 'utf8').then(
      (text) => new Set(text.split('\n').filter(Boolean)),
      (error) => {
        if (error.code === 'ENOENT') return new Set<string>()
        this.#loaded = null
        throw error
      },
    )
    return this.#loaded
  }

  /** One change at a time; the list in memory changes only when the file has. */
  #change(apply: (words: Set<string>) => boolean): Promise<boolean> {
    return this.#changes.run(async () => {
      const words = new Set(await this.#load())
      if (!apply(words)) return false
      await replaceFile(this.path(), `${[...words].join('\n')}\n`)
      this.#loaded = Promise.resolve(words)
      return true
    })
  }
}

async function replaceFile(path: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  const fresh = `${path}.${randomUUID()}.tmp`
  try {
    const file = await open(fresh, 'w', 0o600)
    try {
      await file.writeFile(text)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(fresh, path)
  } catch (error) {
    await rm(fresh, { force: true })
    throw error
  }
}
