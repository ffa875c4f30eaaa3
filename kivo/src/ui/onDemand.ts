export type FileIcons = typeof import('./utils/fileIcons')

/** The rules that give files and languages their icons. They are large, and no first screen waits for them. */
export const loadFileIcons = (): Promise<FileIcons> => import('./utils/fileIcons')

/**
 * The floating tools, which a first screen can do without:
 *
 * ```ts
 * const { LinkTools } = await loadTools()
 * Kivo.use(LinkTools, { jumpClick: ({ href }) => open(href) })
 * kivo.startTools()
 * ```
 */
export const loadTools = (): Promise<typeof import('./tools')> => import('./tools')
