import { fileExtensions, fileNames, languageIds } from 'material-icon-theme/dist/material-icons.json'

/** The build copies the pictures; the browser asks for one when an element first shows it. */
const PICTURE_FILES = import.meta.glob<string>(
  ['../../../../node_modules/material-icon-theme/icons/*.svg', '!**/folder*.svg'],
  { eager: true, exhaustive: true, query: '?no-inline', import: 'default' },
)

const PICTURES = new Map(
  Object.entries(PICTURE_FILES).map(([path, url]) => [/([^/.]+)[^/]*$/.exec(path)?.[1], url]),
)

const rulesOf = (rules: Readonly<Record<string, string>>): ReadonlyMap<string, string> =>
  new Map(Object.entries(rules).map(([name, icon]) => [name.toLowerCase(), icon]))

const BY_NAME = rulesOf(fileNames)
const BY_EXTENSION = rulesOf({ ...fileExtensions, mdown: 'markdown', mkd: 'markdown' })
const BY_LANGUAGE = rulesOf({ ...languageIds, docker: 'docker', markup: 'html', shell: 'console' })

/** Icons whose class is not their name. */
const CLASS_NAMES: Readonly<Record<string, string>> = { javascript: 'js' }

const sheet = new CSSStyleSheet()
sheet.insertRule(
  `.pk-file-icon::before { content: ''; display: block; width: 16px; height: 16px;
    background: var(--pk-file-picture) center / contain no-repeat }`,
)
document.adoptedStyleSheets.push(sheet)

const styled = new Set<string>()

/** The classes that draw the icon of a file, such as "markdown-icon pk-file-icon"; null when no rule knows the name. */
export function getClassByName(name: string): string | null {
  const lowerName = name.toLowerCase()
  return classesOf(BY_NAME.get(lowerName) ?? iconOfExtension(lowerName))
}

/** The same for a language of code, by its name or its usual extension. */
export function getClassByLanguage(lang: string): string | null {
  const lowerName = lang.toLowerCase()
  return classesOf(BY_LANGUAGE.get(lowerName) ?? BY_EXTENSION.get(lowerName))
}

/** The longest extension wins: "a.test.ts" is a test before it is TypeScript. */
function iconOfExtension(name: string): string | undefined {
  for (const { index } of name.matchAll(/\./g)) {
    const icon = BY_EXTENSION.get(name.slice(index + 1))
    if (icon) return icon
  }
  return undefined
}

function classesOf(icon: string | undefined): string | null {
  const picture = icon && PICTURES.get(icon)
  if (!picture) return null
  const className = `${CLASS_NAMES[icon] ?? icon}-icon`
  if (!styled.has(icon)) {
    styled.add(icon)
    const selector = `.pk-file-icon.${CSS.escape(className)}`
    const onLightPage = PICTURES.get(`${icon}_light`) ?? picture
    sheet.insertRule(`${selector} { --pk-file-picture: url("${onLightPage}") }`)
    sheet.insertRule(`.dark ${selector} { --pk-file-picture: url("${picture}") }`)
  }
  return `${className} pk-file-icon`
}
