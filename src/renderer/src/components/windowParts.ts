import type { Component } from 'vue'

interface WindowParts {
  readonly titleBar?: Component
  readonly sideBar?: Component
  /** Fills the window while it has no document. */
  readonly startScreen?: Component
  readonly tabBar?: Component
  readonly outline?: Component
  /** Lies over the rendered view in source-code mode, which needs it. */
  readonly sourceView?: Component
  /** Each shows itself when the bus asks for it. */
  readonly dialogs: readonly Component[]
}

/** What surrounds the document, each in its own place. A part that is added here appears there. */
export const windowParts: WindowParts = { dialogs: [] }
