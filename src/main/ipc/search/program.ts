/** The folder search program. Its package names it when it is loaded, and fails to load on a system it has none for. */
const bundledProgram = await import('@vscode/ripgrep').then(
  ({ rgPath }) => rgPath,
  () => '',
)

export function resolveRgPath(): string {
  return process.env.QUIRELLE_RIPGREP_PATH || bundledProgram
}
