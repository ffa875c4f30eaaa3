const EDITOR_PAGE = '/pages/app.vue'

/**
 * Lets an editor window fetch and compile its code and its styles beside the entry that all windows share. The router
 * would ask for them only once that entry has run.
 *
 * @returns {import('vite').Plugin}
 */
export function preloadEditor() {
  return {
    name: 'preload-editor',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
        const editor = chunks.find(({ moduleIds }) => moduleIds.some((id) => id.endsWith(EDITOR_PAGE)))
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
