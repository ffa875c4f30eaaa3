import type { PageGlobals } from '#common/bridge/pageGlobals'
import type { PageEnvironment } from './bootstrap'

/** What every page finds when its code begins. */
declare global {
  const commandExists: PageGlobals['commandExists']
  const desktopBridge: PageGlobals['desktopBridge']
  const fileUtils: PageGlobals['fileUtils']
  const fonts: PageGlobals['fonts']
  const i18nUtils: PageGlobals['i18nUtils']
  const path: PageGlobals['path']
  const rgPath: string
  const diagram: PageGlobals['diagram']
  const uploader: PageGlobals['uploader']
  const ripgrep: PageGlobals['ripgrep']

  interface Window {
    quirelle: PageEnvironment
  }

  /** The folder of the current document, for relative links and images; empty while it has none. */
  var DIRNAME: string | undefined
}
