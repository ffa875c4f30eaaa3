/*
 * Assembles all that a page is given. One blocking request fetches the boot record first, because
 * the bridge, the path functions and the file utilities are built from its values. The other
 * members forward their calls to a channel. If the record is missing or incomplete, defaults fill
 * the gaps, so the page still gets every global.
 */
import type { BootInfo } from '#common/bridge/bootInfo'
import type { PageGlobals } from '#common/bridge/pageGlobals'
import { createPlatformPath } from '#common/platformPath'
import type { ShellConnection } from './connection'
import { createDesktopBridge } from './desktopBridge'
import { createFileUtils } from './fileUtils'

/** Everything a page can reach outside itself, in the order in which it is given. */
export function createPageGlobals(shell: ShellConnection): PageGlobals {
  const boot = readBootInfo(shell)
  const desktopBridge = createDesktopBridge(shell, boot)
  const path = createPlatformPath(boot.platform === 'win32', boot.paths.cwd)
  return {
    desktopBridge,
    process: {
      ...desktopBridge.process,
      // Has to follow the spread: the bridge's `process` holds `cwd` as a string, which this
      // function replaces.
      cwd: () => boot.paths.cwd,
      // The task runs once the current code has finished, but before the next timer or event.
      nextTick: (task, ...values) => queueMicrotask(() => task(...values)),
    },
    rgPath: boot.paths.ripgrepBinary ?? '',
    fileUtils: createFileUtils(shell, path, boot.MARKDOWN_INCLUSIONS),
    path,
    commandExists: { exists: (command) => shell.request('lv::cmd::exists', command) },
    i18nUtils: { loadTranslations: (language) => shell.request('lv::i18n::load', language) },
    ripgrep: {
      // The results of a search arrive as pushes, not in this reply. Each `on…` member returns the
      // function that ends its subscription, and nothing here filters the pushes by search.
      start: (request) => shell.request('lv::rg::start', request),
      cancel: (searchId) => shell.send('lv::rg::cancel', searchId),
      onMatch: (handler) => shell.on('lv::rg::match', handler),
      onProgress: (handler) => shell.on('lv::rg::progress', handler),
      onDone: (handler) => shell.on('lv::rg::done', handler),
      onError: (handler) => shell.on('lv::rg::error', handler),
      onCancelled: (handler) => shell.on('lv::rg::cancelled', handler),
    },
    uploader: { uploadImage: (request) => shell.request('lv::uploader::upload', request) },
    fonts: { list: () => shell.request('lv::fonts::list') },
    diagram: {
      fetchPlantuml: (server, encoded, format) =>
        shell.request('lv::diagram::fetch-plantuml', server, encoded, format),
    },
  }
}

/** A page without the record, or with a part of it, still starts. */
function readBootInfo(shell: ShellConnection): BootInfo {
  // Stays undefined when the request throws, and may be null when it replies; `?.` below covers
  // both.
  let boot: Partial<BootInfo> | undefined
  try {
    boot = shell.requestBlocking('lv::boot-info')
  } catch (error) {
    console.error(error)
  }
  // Each field falls back by itself, so a partial record keeps what it has. Only a literal `true`
  // makes the page updatable.
  return {
    platform: boot?.platform ?? ownPlatform(),
    arch: boot?.arch ?? '',
    versions: boot?.versions ?? {},
    env: boot?.env ?? {},
    paths: boot?.paths ?? {},
    isUpdatable: boot?.isUpdatable === true,
    MARKDOWN_INCLUSIONS: boot?.MARKDOWN_INCLUSIONS ?? [],
  }
}

/**
 * Whatever names neither Windows nor Mac counts as Linux.
 */
function ownPlatform(): string {
  if (navigator.userAgent.includes('Windows')) return 'win32'
  return navigator.userAgent.includes('Mac') ? 'darwin' : 'linux'
}
