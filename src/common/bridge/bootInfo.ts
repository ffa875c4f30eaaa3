/** What a page learns about the process and the system before its own code runs. */
export interface BootInfo {
  /** "linux", "darwin" or "win32". */
  readonly platform: string
  readonly arch: string
  readonly versions: Readonly<Record<string, string>>
  /** The variables that pages may know, where they are set. */
  readonly env: Readonly<Record<string, string>>
  readonly paths: Partial<BootPaths>
  /** The installed application can update itself. */
  readonly isUpdatable: boolean
  /** One glob for each Markdown extension. */
  readonly MARKDOWN_INCLUSIONS: readonly string[]
}

export interface BootPaths {
  readonly ripgrepBinary: string
  readonly resources: string
  readonly userData: string
  readonly cwd: string
}
