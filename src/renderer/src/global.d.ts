import type { PageGlobals } from '../../common/bridge/pageGlobals'
import type { PageEnvironment } from './bootstrap'

/** What every page finds when its code begins. */
declare global {
  const desktopBridge: PageGlobals['desktopBridge']
  const fileUtils: PageGlobals['fileUtils']
  const i18nUtils: PageGlobals['i18nUtils']
  const path: PageGlobals['path']
  const rgPath: string

  interface Window {
    quirelle: PageEnvironment
  }

  /** The folder of the current document, for relative links and images; empty while it has none. */
  var DIRNAME: string | undefined
}
