/*
 * Looks for an installed Chromium-based browser by trying full paths until one is an executable
 * file. The environment and platform are parameters, and from them a list of candidates is built:
 * folders of PATH first, then the usual places, or on Windows the program folders alone. The first
 * hit wins, so the order of the lists decides which browser is taken.
 */
import { accessSync, constants, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'

/**
 * The order counts only within one folder: vivaldi in the first folder of PATH wins over chromium
 * in the second.
 */
const PROGRAMS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'brave-browser',
  'vivaldi',
]

const MAC_APPLICATIONS = [
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Chromium.app/Contents/MacOS/Chromium',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  'Brave Browser.app/Contents/MacOS/Brave Browser',
  'Vivaldi.app/Contents/MacOS/Vivaldi',
]

const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
  'Vivaldi\\Application\\vivaldi.exe',
]

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    // Folders can pass the check for execution too, so it must also be a file.
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/**
 * The program of an installed Chromium-based browser, or null. `QUIRELLE_BROWSER` decides alone when it is set.
 * Plain JavaScript, because the set-up looks for the browser before anything is built.
 *
 * @param {NodeJS.ProcessEnv} [environment]
 * @param {NodeJS.Platform} [platform]
 * @returns {string | null}
 */
export function findBrowser(environment = process.env, platform = process.platform) {
  const chosen = environment.QUIRELLE_BROWSER
  // A chosen path that is no program gives null instead of starting the search.
  if (chosen) return isProgram(chosen) ? chosen : null
  return candidates(environment, platform).find(isProgram) ?? null
}

/**
 * @param {NodeJS.ProcessEnv} environment
 * @param {NodeJS.Platform} platform
 * @returns {string[]}
 */
function candidates(environment, platform) {
  if (platform === 'win32') {
    const folders = [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA]
    // Variables that are not set are skipped, so no path begins with "undefined".
    return folders.flatMap((folder) => (folder ? WINDOWS_PROGRAMS.map((path) => `${folder}\\${path}`) : []))
  }
  const onPath = (environment.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .flatMap((folder) => PROGRAMS.map((name) => join(folder, name)))
  const usualPlaces =
    platform === 'darwin'
      ? ['/Applications', join(homedir(), 'Applications')].flatMap((folder) =>
          MAC_APPLICATIONS.map((path) => join(folder, path)),
        )
      : [
          '/usr/bin',
          '/usr/local/bin',
          '/snap/bin',
          '/opt/google/chrome',
          '/var/lib/flatpak/exports/bin',
        ].flatMap((folder) =>
          [...PROGRAMS, 'chrome', 'org.chromium.Chromium', 'com.google.Chrome'].map((name) =>
            join(folder, name),
          ),
        )
  return [...onPath, ...usualPlaces]
}
