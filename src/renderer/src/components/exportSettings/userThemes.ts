/*
 * Lists the CSS files of the folder for user themes. The files are read side by side, and each
 * yields a list of one theme or none, so that one which cannot be read drops out without spoiling
 * the rest.
 */
import { log } from '../../log'
import { userThemesFolder } from '../../services/export/options'

export interface UserTheme {
  /** The name of its file. */
  readonly value: string
  readonly label: string
}

/** A theme names itself in a comment at its very start. */
const NAME_COMMENT = /^\/\*+[ \t]*([A-z\d -]*)/

export async function loadThemesFromDisk(): Promise<UserTheme[]> {
  const folder = userThemesFolder()
  if (!(await fileUtils.isDirectory(folder))) return []
  const names = await fileUtils.readdir(folder).catch(() => [])
  const themes = names.filter((name) => /.\.css$/i.test(name)).map((name) => readTheme(folder, name))
  return (await Promise.all(themes)).flat()
}

async function readTheme(folder: string, name: string): Promise<UserTheme[]> {
  const file = path.join(folder, name)
  try {
    if (!(await fileUtils.isFile(file))) return []
    // `||` and not `??`, since a comment without a usable name gives an empty capture.
    return [{ value: name, label: NAME_COMMENT.exec(await fileUtils.readFile(file, 'utf8'))?.[1] || name }]
  } catch (error) {
    log.error('loadThemesFromDisk failed:', error)
    return []
  }
}
