import type * as Application from './application'
import type * as Commands from './commands'
import type * as Desktop from './desktop'
import type * as Exports from './exports'
import type * as Files from './files'
import type * as Images from './images'
import type * as Keyboard from './keyboard'
import type * as Menus from './menus'
import type * as Preferences from './preferences'
import type * as Project from './project'
import type * as Session from './session'
import type * as Spelling from './spelling'
import type * as Windows from './windows'

// Everything that pages and the main process send to each other, as maps from a name to a signature. A signature is
// what a well-behaved page sends: the main process checks what it must not take on trust.
//
// Nearly all names begin with "lv::". That marks what crosses from one process to another, and means nothing else.

/** What a page asks, and the reply that its promise resolves to. */
export interface Requests
  extends Application.Requests,
    Commands.Requests,
    Desktop.Requests,
    Exports.Requests,
    Files.Requests,
    Images.Requests,
    Keyboard.Requests,
    Menus.Requests,
    Preferences.Requests,
    Project.Requests,
    Session.Requests,
    Spelling.Requests,
    Windows.Requests {}

/** Requests that block the page. */
export interface BlockingRequests extends Application.BlockingRequests, Files.BlockingRequests {}

/** What a page sends without waiting for a reply. */
export interface Messages
  extends Application.Messages,
    Commands.Messages,
    Desktop.Messages,
    Exports.Messages,
    Images.Messages,
    Keyboard.Messages,
    Menus.Messages,
    Preferences.Messages,
    Project.Messages,
    Session.Messages,
    Windows.Messages {}

/** What the main process sends to a page. */
export interface Pushes
  extends Application.Pushes,
    Commands.Pushes,
    Exports.Pushes,
    Images.Pushes,
    Keyboard.Pushes,
    Menus.Pushes,
    Preferences.Pushes,
    Project.Pushes,
    Session.Pushes,
    Windows.Pushes {}

/** Any one push: its name, then its values. */
export type Push = { [Name in keyof Pushes]: [name: Name, ...values: Parameters<Pushes[Name]>] }[keyof Pushes]
