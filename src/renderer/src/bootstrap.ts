import { EnvPaths } from '#common/envPaths'
import { log, printLogToConsole } from './log'
import { send } from './messages'

/** What a page needs to know before its preferences arrive. */
interface InitialState {
  readonly codeFontFamily: string | null
  readonly codeFontSize: string | null
  readonly hideScrollbar: boolean
  readonly theme: string | null
  readonly titleBarStyle: string | null
}

export interface PageEnvironment {
  readonly initialState: InitialState
  readonly env: {
    readonly debug: boolean
    readonly paths: RendererPaths
    readonly windowId: number
    /** "editor", or "settings" with the category on which the window opens behind a slash. */
    readonly type: string | null
  }
  readonly paths: RendererPaths
}

class RendererPaths extends EnvPaths {
  readonly ripgrepBinaryPath = desktopBridge.process.env.QUIRELLE_RIPGREP_PATH || rgPath || ''

  constructor(userDataPath: string | null) {
    if (!userDataPath) throw new Error('No user data path is given.')
    super(userDataPath, path.join)
  }
}

/** Runs before anything else of the page; from its first line on, failures reach the main process. */
export function bootstrapRenderer(): void {
  window.addEventListener('error', handleRendererError)
  window.addEventListener('unhandledrejection', handleRendererError)
  const { debug, initialState, type, userDataPath, windowId } = parseUrlArgs()
  const paths = new RendererPaths(userDataPath)
  window.quirelle = { initialState, env: { debug, paths, windowId, type }, paths }
  printLogToConsole(desktopBridge.process.env.NODE_ENV === 'development')
}

function parseUrlArgs(search = location.search) {
  const args = new URLSearchParams(search)
  const windowId = Number(args.get('wid'))
  if (Number.isNaN(windowId)) throw new Error('Error while parsing URL arguments: windowId!')
  const initialState: InitialState = {
    codeFontFamily: args.get('cff'),
    codeFontSize: args.get('cfs'),
    hideScrollbar: args.get('hsb') === '1',
    theme: args.get('theme'),
    titleBarStyle: args.get('tbs'),
  }
  return {
    type: args.get('type'),
    debug: args.get('debug') === '1',
    userDataPath: args.get('udp'),
    windowId,
    initialState,
  }
}

/** Unhandled rejections only go to the console; errors are reported to the main process. */
function handleRendererError(event: ErrorEvent | PromiseRejectionEvent): void {
  const error: unknown = 'error' in event ? event.error : null
  if (!(error instanceof Error)) {
    console.error(event)
    return
  }
  const { message, name, stack } = error
  log.error(error)
  send('lv::handle-renderer-error', { message, name, stack })
}
