import type { OpenFileOptions } from '#common/applicationState/protocol'

/** One path to open, from the command line, the operating system or a second start. */
export interface PathRequest {
  readonly path: string
  readonly isDir: boolean
  readonly readOnly?: boolean
  /** A Markdown file that does not exist yet; it is made by its first save. */
  readonly allowMissing?: boolean
}

export type OptionsByPath = Readonly<Record<string, OpenFileOptions>>
