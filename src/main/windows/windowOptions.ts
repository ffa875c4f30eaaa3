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

/** Puts a window into the middle of the display with the pointer. */
export function centerWindowOptions<Options extends { readonly width: number; readonly height: number }>(
  desktop: Pick<Desktop, 'displayNearestToPointer'>,
  options: Options,
): Options & { x: number; y: number } {
  const display = desktop.displayNearestToPointer()
  const area = process.platform === 'linux' ? display.bounds : display.workArea
  return {
    ...options,
    x: Math.ceil(area.x + (area.width - options.width) / 2),
    y: Math.ceil(area.y + (area.height - options.height) / 2),
  }
}
