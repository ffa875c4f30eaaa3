export const APP_NAME = 'Quirelle'

const SHOWN_FOLDERS = 3

/** The last folders of a file's path. */
export function pathBreadcrumb(pathname: string | undefined, separator: string): string[] {
  return (pathname ?? '')
    .split(separator)
    .filter(Boolean)
    .slice(-SHOWN_FOLDERS - 1, -1)
}

/** What the system shows of the window. macOS names the application elsewhere. */
export function buildWindowTitle(filename: string | undefined, projectName: string, isMac: boolean): string {
  return [filename, projectName, !isMac && APP_NAME].filter(Boolean).join(' - ')
}
