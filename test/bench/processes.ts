import { readdirSync, readFileSync } from 'node:fs'

/** Only Linux reports these things about other processes. */
export const canWatchProcesses = process.platform === 'linux'

/** In megabytes, with all descendants. A page of memory that several processes share counts for each by its share. */
export function memoryOf(id: number): number {
  const kilobytes = family(id).map((member) =>
    Number(/^Pss: +(\d+)/m.exec(read(member, 'smaps_rollup'))?.[1] ?? 0),
  )
  return kilobytes.reduce((sum, size) => sum + size) / 1024
}

/** How long the main thread has run, in milliseconds. */
export function busyTimeOf(id: number): number {
  return Number.parseInt(read(id, 'schedstat'), 10) / 1e6
}

function family(id: number): number[] {
  const all = readdirSync('/proc').map(Number).filter(Number.isInteger)
  const parents = new Map(
    all.map((other) => [other, Number(/^PPid:\s(\d+)/m.exec(read(other, 'status'))?.[1])]),
  )
  const members = [id]
  for (const member of members) members.push(...all.filter((other) => parents.get(other) === member))
  return members
}

function read(id: number, file: string): string {
  try {
    return readFileSync(`/proc/${id}/${file}`, 'utf8')
  } catch {
    // It has ended meanwhile.
    return ''
  }
}
