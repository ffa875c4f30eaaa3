import { join } from 'node:path'
import type { Desktop, WindowOptions } from 'shell'
import { getThemeBackgroundColor } from '#common/theme'
import { staticFolder } from '../places'
import type { Preference } from '../preferences'

/** What every editor window starts from. */
export const editorWinOptions = {
  width: 1200,
  height: 800,
  minimumWidth: 550,
  minimumHeight: 350,
} satisfies WindowOptions

export const preferencesWinOptions = {
  width: 950,
  height: 650,
  minimumWidth: 450,
  minimumHeight: 350,
  fullScreenable: false,
  fullScreen: false,
  minimizable: false,
  resizable: true,
  show: true,
} satisfies WindowOptions

/** How a window looks before its page paints. On macOS no window has a system title bar. */
export function appearanceOptions(preferences: Pick<Preference, 'getItem'>): WindowOptions {
  return {
    frame: process.platform !== 'darwin' && preferences.getItem('titleBarStyle') === 'native',
    backgroundColor: getThemeBackgroundColor(preferences.getItem('theme')),
    ...(process.platform === 'linux' ? { icon: join(staticFolder, 'logo-96px.png') } : {}),
  }
}

interface Size {
  readonly width: number
  readonly height: number
}

/** Makes a window no larger than the display with the pointer has room for. */
export function fitWindowOptions<Options extends Size>(
  desktop: Pick<Desktop, 'displayNearestToPointer'>,
  options: Options,
): Options {
  const { workArea } = desktop.displayNearestToPointer()
  return {
    ...options,
    width: Math.min(options.width, workArea.width),
    height: Math.min(options.height, workArea.height),
  }
}

/** Puts a window into the middle of the display with the pointer. */
export function centerWindowOptions<Options extends Size>(
  desktop: Pick<Desktop, 'displayNearestToPointer'>,
  options: Options,
): Options & { x: number; y: number } {
  const display = desktop.displayNearestToPointer()
  const area = process.platform === 'linux' ? display.bounds : display.workArea
  const fitted = fitWindowOptions(desktop, options)
  return {
    ...fitted,
    x: Math.ceil(area.x + (area.width - fitted.width) / 2),
    y: Math.ceil(area.y + (area.height - fitted.height) / 2),
  }
}
