/** Who changed the document: the user, or a program call. Only the former is recorded as it happens. */
export const ChangeSource = { User: 'user', Api: 'api' } as const
export type ChangeSource = (typeof ChangeSource)[keyof typeof ChangeSource]

/** Values of a keyboard event's `key` that the engine handles. */
export const EVENT_KEYS = {
  Enter: 'Enter',
  Backspace: 'Backspace',
  Space: 'Space',
  Delete: 'Delete',
  ArrowUp: 'ArrowUp',
  ArrowDown: 'ArrowDown',
  ArrowLeft: 'ArrowLeft',
  ArrowRight: 'ArrowRight',
  Tab: 'Tab',
  Escape: 'Escape',
} as const

export const DEFAULT_SEARCH_OPTIONS = {
  isCaseSensitive: false,
  isWholeWord: false,
  isRegexp: false,
  selectHighlight: false,
  highlightIndex: -1,
}

/** No name that a tool offers is as long. Looking for one that is like a pasted line of data would take a minute. */
export const LONGEST_QUERY = 60

export const IMAGE_EXT_REG = /\.(?:jpeg|jpg|png|gif|svg|webp)(?=\?|$)/i

/** The start of a web address that has a path: a bare host does not count. */
export const URL_REG =
  /^https?:\/\/(?:[\p{L}\p{M}\p{N}_.~-]+\.[\p{L}\p{M}]{2,}|[\d.]+|localhost|\[[\da-f.:]+\])(?::\d{1,5})?\/\S/iu

export const DATA_URL_REG = /^data:image\/[\w+-]+(?:;[\w-]+=[\w-]+|;base64)*,[A-Za-z0-9+/]+={0,2}$/
