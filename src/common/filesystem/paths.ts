export const MARKDOWN_EXTENSIONS: readonly string[] = Object.freeze([
  'markdown',
  'mdown',
  'mkdn',
  'md',
  'mkd',
  'mdwn',
  'mdtxt',
  'mdtext',
  'mdx',
  'text',
  'txt',
])

/** One glob for each Markdown extension. */
export const MARKDOWN_INCLUSIONS: readonly string[] = Object.freeze(
  MARKDOWN_EXTENSIONS.map((extension) => `*.${extension}`),
)

export const IMAGE_EXTENSIONS: readonly string[] = Object.freeze(['jpeg', 'jpg', 'png', 'gif', 'svg', 'webp'])

/** Files that run something when they are opened. */
const DANGEROUS_EXECUTABLE_EXTENSIONS: readonly string[] = Object.freeze(
  (
    'exe com scr pif cpl msi msp msc gadget application bat cmd js jse vbs vbe wsf wsh ws wsc hta ' +
    'ps1 ps1xml ps2 ps2xml psc1 psc2 psd1 psm1 lnk inf reg scf jar jnlp command app desktop appimage run'
  ).split(' '),
)

/** Files that install something or are mounted when they are opened: those of Linux, macOS and Windows. */
const INSTALLING_EXTENSIONS: readonly string[] = Object.freeze(
  (
    'deb udeb rpm spm snap flatpak xdgapp flatpakref flatpakrepo apk eopkg ymp plasmoid oxt xpi crx ' +
    'pkg mpkg mobileconfig prefpane saver workflow safariextz ' +
    'msix msixbundle appx appxbundle appinstaller msu ppkg vsix vsto theme themepack deskthemepack ' +
    'iso iso9660 udf img raw-disk-image dmg cdr toast smi sparseimage sparsebundle vhd vhdx'
  ).split(' '),
)
const COMPRESSED_INSTALLING = /\.(?:pkg\.tar|img|iso|raw-disk-image)\.\w+$/i

/** The path functions of a platform: Node's, or those of a page. */
interface PathRules {
  readonly sep: string
  relative(from: string, to: string): string
  isAbsolute(path: string): boolean
}

/** True for the folder itself and everything in it. Paths are compared as they are written; links are not followed. */
export function containsPath(rules: PathRules, folder: string, path: string): boolean {
  return staysInside(rules, rules.relative(folder, path))
}

/** True for everything in the folder, but not for the folder itself. */
export function isChildOfDirectory(rules: PathRules, folder: string, path: string): boolean {
  if (!folder || !path) return false
  const relative = rules.relative(folder, path)
  return relative !== '' && staysInside(rules, relative)
}

function staysInside(rules: PathRules, relative: string): boolean {
  // On Windows, a path on another drive has no relative form.
  return relative !== '..' && !relative.startsWith(`..${rules.sep}`) && !rules.isAbsolute(relative)
}

export function hasMarkdownExtension(name: unknown): boolean {
  return typeof name === 'string' && MARKDOWN_EXTENSIONS.includes(extensionOf(name))
}

export function hasImageExtension(name: unknown): boolean {
  return typeof name === 'string' && IMAGE_EXTENSIONS.includes(extensionOf(name))
}

export function isDangerousExecutableFile(path: unknown): boolean {
  return typeof path === 'string' && DANGEROUS_EXECUTABLE_EXTENSIONS.includes(extensionOf(openedName(path)))
}

export function isInstallingFile(path: string): boolean {
  const name = openedName(path)
  return INSTALLING_EXTENSIONS.includes(extensionOf(name)) || COMPRESSED_INSTALLING.test(name)
}

/** Windows ignores blanks and dots at the end of a name, so they hide no extension here either. */
function openedName(path: string): string {
  let end = path.length
  while (end > 0 && /[\s.]/.test(path.charAt(end - 1))) end -= 1
  return path.slice(0, end)
}

/** Names are read as UTF-8. One from an old disk or archive can be in another encoding, and then leads nowhere. */
export function isNameLost(path: string): boolean {
  return path.includes('\uFFFD')
}

/** In lower case and without its dot; empty when there is none. */
function extensionOf(path: string): string {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase()
}
