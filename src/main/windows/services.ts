import type { Desktop } from 'shell'
import type { SessionHost } from '../applicationState/sessionHost'
import type { Keybindings } from '../keyboard/keybindings'
import type { AppMenu } from '../menu'
import type { Preference } from '../preferences'
import type { AppEnvironment } from '../utils/environment'

/** What a window needs of the rest of the main process. */
export interface WindowServices {
  readonly desktop: Desktop
  readonly env: AppEnvironment
  readonly keybindings: Keybindings
  readonly menu: AppMenu
  readonly preferences: Preference
  readonly sessionHost: SessionHost
}
