/*
 * Connects the message names that pages use with the desktop's clipboard and system functions.
 * Messages taken with `handle` are answered; the two taken with `on` are not, so their failure
 * shows in the log alone. Actions that only work or fail go through `succeeds`, which makes a
 * boolean of their promise.
 */
import { fileURLToPath } from 'node:url'
import { errorMessage } from '@quirelle/primitives'
import type { Desktop } from 'shell'
import type { ImageCopyOptions } from '#common/bridge/pageGlobals'
import { disk } from '../filesystem'
import { log } from '../utils/logger'
import type { ImageClipboard } from './imageClipboard'
import { isWebAddress } from './network/webAddress'

/** What pages ask of the desktop. A failure is logged, and the page gets a neutral value. */
export function registerShellHandlers(desktop: Desktop, images: ImageClipboard): void {
  const { clipboard, messages, system } = desktop
  messages.handle('lv::shell::open-external', (_, address: string) => {
    // The page gets `false` both for a refused address and for one that failed to open.
    if (!isWebAddress(address)) return false
    return succeeds(system.openAddress(address), 'shell.openExternal failed:')
  })
  messages.on('lv::shell::show-item', (_, path: string) => {
    succeeds(system.showInFolder(path), 'shell.showItemInFolder failed:')
  })
  // An empty string means success; otherwise the page gets the error's message.
  messages.handle('lv::shell::open-path', (_, path: string) =>
    system.openPath(path).then(
      () => '',
      (error) => {
        log.error('shell.openPath failed:', error)
        return errorMessage(error)
      },
    ),
  )
  messages.handle('lv::clipboard::write-text', (_, text: string) =>
    succeeds(clipboard.writeText(text), 'clipboard.writeText failed:'),
  )
  messages.on('lv::clipboard::offer-selected-text', (_, text: string) => {
    succeeds(clipboard.offerSelectedText(text), 'clipboard.offerSelectedText failed:')
  })
  messages.handle('lv::clipboard::read-text', () => clipboard.readText().catch(() => ''))
  messages.handle('lv::clipboard::guess-file-paths', () =>
    clipboard.files().catch((error: unknown) => {
      log.error('clipboard.files failed:', error)
      return []
    }),
  )
  messages.handle('lv::clipboard::read-pasted-picture', async (_, source: string) => {
    try {
      // A web page could name any file of the user's in the HTML that it copies.
      const isOwn = /^file:\/\/\//i.test(source) && (await clipboard.isFromWordProcessor())
      // `fileURLToPath` throws on an address it cannot turn into a path, which ends in the empty
      // answer below.
      return isOwn ? await disk.readTemporaryPicture(fileURLToPath(source)) : ''
    } catch (error) {
      log.warn('A pasted picture cannot be read:', error)
      return ''
    }
  })
  messages.handle(
    'lv::clipboard::write-image',
    async (sender, png: Uint8Array, options?: ImageCopyOptions) => {
      try {
        // Without `await`, a rejection would pass by the `catch`.
        return await images.write(sender, png, options)
      } catch (error) {
        log.error('clipboard.write failed:', error)
        return false
      }
    },
  )
}

/**
 * The action is already running when it arrives here. The result never rejects, so the `on`
 * handlers need not wait for it.
 */
async function succeeds(action: Promise<void>, complaint: string): Promise<boolean> {
  try {
    await action
    return true
  } catch (error) {
    log.error(complaint, error)
    return false
  }
}
