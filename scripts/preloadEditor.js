import { join } from 'node:path'
import { root } from './changes.js'

const sources = join(root, 'src/renderer/src')
const EDITOR_PAGE = join(sources, 'pages/app.vue')
const PREFERENCES_PAGES = ['pages/preference.vue', 'prefComponents/categoryPage.vue'].map((page) =>
  join(sources, page),
)

/**
 * Lets an editor window fetch and compile its code and its styles beside the entry that all windows share. The router
 * would ask for them only once that entry has run.
 *
 * @returns {import('vite').Plugin}
 */
export function preloadEditor() {
  return {
    name: 'preload-editor',
    config: () => ({
      build: { rolldownOptions: { output: { codeSplitting: { groups: groupModules() } } } },
    }),
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
        const editor = chunks.find(({ moduleIds }) => moduleIds.includes(EDITOR_PAGE))
        if (!editor) throw new Error(`No chunk holds ${EDITOR_PAGE}`)
        const scripts = [editor.fileName, ...editor.imports]
        const styles = chunks
          .filter(({ fileName }) => scripts.includes(fileName))
          .flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])])
          .filter((file) => !html.includes(file))
        // Before the style sheet, which a script waits for.
        return html.replace('<script', () => `${preloading(scripts, styles)}\n    <script`)
      },
    },
  }
}

/**
 * @param {string[]} scripts
 * @param {string[]} styles
 */
const preloading = (scripts, styles) => `<script>
      if (new URLSearchParams(location.search).get('type') === 'editor') {
        const { nonce } = document.currentScript
        const preload = (link) => document.head.append(Object.assign(document.createElement('link'), link, { nonce }))
        for (const href of ${JSON.stringify(scripts)}) preload({ rel: 'modulepreload', href })
        for (const href of ${JSON.stringify(styles)}) preload({ rel: 'preload', as: 'style', crossOrigin: '', href })
      }
    </script>`

/**
 * What all windows load stands in one file, and what only editor windows begin with in another. The bundler would make a
 * dozen small ones of it, each of which costs a request. Modules go into the first file that takes them.
 *
 * @returns {import('rolldown').CodeSplittingGroup[]}
 */
function groupModules() {
  /** @type {Map<string, Set<string>>} */
  const loaded = new Map()
  /** @param {string[]} pages @param {import('rolldown').ChunkingContext} modules */
  const loadedBy = (pages, modules) => {
    const known = loaded.get(pages[0])
    if (known) return known
    const found = new Set(pages)
    for (const id of found)
      for (const imported of modules.getModuleInfo(id)?.importedIds ?? []) found.add(imported)
    loaded.set(pages[0], found)
    return found
  }
  return [
    {
      name: (id, modules) =>
        [[EDITOR_PAGE], PREFERENCES_PAGES].every((pages) => loadedBy(pages, modules).has(id))
          ? 'shared'
          : null,
      debugName: 'shared',
      priority: 2,
    },
    {
      name: (id, modules) => (loadedBy([EDITOR_PAGE], modules).has(id) ? 'editor' : null),
      debugName: 'editor',
      priority: 1,
    },
  ]
}
