/*
 * Builds the object through which a page reaches the desktop shell. Most members turn a call into
 * one named message: `request` where the page gets a promise of a reply, `send` where nothing
 * comes back. Pasted and dropped files, zoom and held keys go straight to the connection, without
 * a channel name here. Platform, paths and the other boot values are taken once, so this code does
 * not update them later.
 */
import type { BootInfo } from '#common/bridge/bootInfo'
import type { DesktopBridge } from '#common/bridge/pageGlobals'
import type { ShellConnection } from './connection'
import { createMessages } from './messages'

/** One zoom level makes the page a fifth larger. */
const ZOOM_PER_LEVEL = 1.2

export function createDesktopBridge(shell: ShellConnection, boot: BootInfo): DesktopBridge {
  const { platform, arch, versions, env, paths, isUpdatable } = boot
  return {
    messages: createMessages(shell),
    shell: {
      // The page can wait for the outcome of opening something, but gets no reply about showing an
      // item in its folder.
      openExternal: (url) => shell.request('lv::shell::open-external', url),
      showItemInFolder: (fullPath) => shell.send('lv::shell::show-item', fullPath),
      openPath: (fullPath) => shell.request('lv::shell::open-path', fullPath),
    },
    clipboard: {
      writeText: (text) => shell.request('lv::clipboard::write-text', text),
      readText: () => shell.request('lv::clipboard::read-text'),
      pathsOfPasted: (files) => shell.pathsOfPasted(files),
      guessFilePaths: () => shell.request('lv::clipboard::guess-file-paths'),
      writeImage: (png, options) => shell.request('lv::clipboard::write-image', png, options),
      beginImageCopy: (marker, src) => shell.request('lv::clipboard::begin-image-copy', marker, src),
      isCopiedImage: (marker, src) => shell.request('lv::clipboard::is-copied-image', marker, src),
      cancelImageCopy: (ticket) => shell.request('lv::clipboard::cancel-image-copy', ticket),
      readImageSource: (src) => shell.request('lv::clipboard::read-image-source', src),
      readPastedPicture: (src) => shell.request('lv::clipboard::read-pasted-picture', src),
    },
    fetchLinkHtml: (url) => shell.request('lv::link::fetch-html', url),
    pageZoom: {
      setZoomFactor(factor) {
        // The type is tested at run time because a page's script can pass anything. Zero, negative
        // numbers, `NaN` and strings such as `'2'` are dropped without an error, and the zoom
        // stays as it was.
        if (typeof factor === 'number' && factor > 0) shell.setZoomFactor(factor)
      },
      setZoomLevel(level) {
        // The sign is not tested, since a negative level is a valid way to shrink the page: level
        // 0 gives the factor 1, level 2 gives 1.44 and level -1 about 0.83.
        if (typeof level === 'number') shell.setZoomFactor(ZOOM_PER_LEVEL ** level)
      },
    },
    holdKeys: (work) => shell.holdKeys(work),
    fileDrop: { getPathForFile: (file) => shell.pathOf(file) },
    process: { platform, arch, versions, env, resourcesPath: paths.resources, cwd: paths.cwd },
    paths,
    isUpdatable,
    windowControl: {
      // The commands for the window return nothing. To learn the state, a page has to ask with
      // `isMaximized` or `isFullScreen`, which do reply.
      minimize: () => shell.send('lv::win::minimize'),
      maximize: () => shell.send('lv::win::maximize'),
      unmaximize: () => shell.send('lv::win::unmaximize'),
      toggleMaximize: () => shell.send('lv::win::toggle-maximize'),
      close: () => shell.send('lv::win::close'),
      setFullScreen: (flag) => shell.send('lv::win::set-fullscreen', flag),
      toggleFullScreen: () => shell.send('lv::win::toggle-fullscreen'),
      isMaximized: () => shell.request('lv::win::is-maximized'),
      isFullScreen: () => shell.request('lv::win::is-fullscreen'),
      popupMenu: (template, position) => shell.send('lv::menu::popup', template, position),
      popupApplicationMenu: (position) => shell.send('lv::menu::popup-application', position),
    },
    dialog: { showSave: (request) => shell.request('lv::dialog::show-save', request) },
  }
}
