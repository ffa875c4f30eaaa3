const EDITOR_PAGE = '/pages/app.vue'

/**
 * Lets an editor window fetch and compile its code beside the entry that all windows share. The router would ask for it
 * only once that entry has run.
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
        // Before the style sheet, which a script waits for.
        return html.replace(
          '<script',
          () => `${preloading([editor.fileName, ...editor.imports])}\n    <script`,
        )
      },
    },
  }
}

/** @param {string[]} files */
const preloading = (files) => `<script>
      if (new URLSearchParams(location.search).get('type') === 'editor') {
        for (const href of ${JSON.stringify(files)}) {
          const { nonce } = document.currentScript
          document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href, nonce }))
        }
      }
    </script>`
