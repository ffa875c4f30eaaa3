import { isAbsolute } from 'node:path'
import { build } from 'rolldown'

const QUERY = '?script'

/**
 * Gives the text of a script that holds a module and all that it loads:
 *
 * ```ts
 * import code from './drawChart.ts?script'
 * ```
 *
 * A sandbox can load nothing, so the page has to hand it the whole script.
 *
 * @returns {import('vite').Plugin}
 */
export function scriptTexts() {
  return {
    name: 'script-texts',
    enforce: 'pre',
    async load(id) {
      if (!id.endsWith(QUERY)) return null
      const { output } = await build({
        input: id.slice(0, -QUERY.length),
        platform: 'browser',
        logLevel: 'warn',
        write: false,
        output: { format: 'iife', codeSplitting: false, minify: true, charset: 'ascii' },
      })
      const [{ code, moduleIds }] = output
      for (const file of moduleIds) if (isAbsolute(file)) this.addWatchFile(file)
      return { code: `export default ${JSON.stringify(code)}`, moduleType: 'js' }
    },
  }
}
