import { execFile } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { DesktopWindow } from 'shell'
import { log } from '../utils/logger'
import type { Accessor } from './accessor'

/** Has the user select a part of the screen and gives the saved image to the window's page. On macOS only. */
export async function captureScreen(accessor: Accessor, window: DesktopWindow): Promise<void> {
  if (process.platform !== 'darwin') return
  try {
    await promisify(execFile)('screencapture', ['-i', '-c'])
  } catch (error) {
    log.error(error)
    return
  }
  const path = await saveClipboardImage(accessor).catch((error) => {
    log.error(error)
    return ''
  })
  window.page.push('lv::screenshot-captured', path)
}

/** The path of the saved image, or the empty text when there is none on the clipboard. */
async function saveClipboardImage({ dataCenter, desktop }: Accessor): Promise<string> {
  const items = await desktop.clipboard.read()
  const image = items.map((item) => item.get('image/png')).find((data) => data !== undefined)
  if (image === undefined) return ''
  const folder = dataCenter.getItem('screenshotFolderPath')
  await mkdir(folder, { recursive: true })
  const path = join(folder, getScreenshotFileName(new Date()))
  await writeFile(path, image, { flag: 'wx' })
  return path
}

function getScreenshotFileName(now: Date): string {
  const parts = [now.getFullYear(), now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes()]
  return `${[...parts, now.getSeconds()].map((part) => String(part).padStart(2, '0')).join('-')}-screenshot.png`
}
