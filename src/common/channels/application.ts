import type { GuidePage } from '../addresses'
import type { BootInfo } from '../bridge/bootInfo'
import type { Catalogue } from '../i18n'

export interface BlockingRequests {
  'lv::boot-info'(): BootInfo
}

export interface Requests {
  'lv::i18n::load'(language: string): Catalogue | null
  'lv::i18n::supported'(): string[]
  'lv::i18n::is-supported'(language: string): boolean
}

export interface Messages {
  'lv::log'(level: LogLevel, ...values: unknown[]): void
  'lv::handle-renderer-error'(error: ErrorReport): void
  /** The reply is the push "lv::current-language". */
  'lv::get-current-language'(): void
  'lv::app-try-quit'(): void
  /** Shows a page of the documentation in an editor window, in reading mode. */
  'lv::open-guide'(page: GuidePage): void
  'lv::check-for-update'(): void
  'lv::NEED_UPDATE'(answer: { readonly needUpdate: boolean }): void
}

export interface Pushes {
  'lv::current-language'(language: string): void
  'language-changed'(language: string): void
  'lv::show-notification'(notice: Notice): void
  'lv::about-dialog'(): void
  'lv::UPDATE_AVAILABLE'(message: string): void
  'lv::UPDATE_NOT_AVAILABLE'(message: string): void
  'lv::UPDATE_DOWNLOADED'(message: string): void
  'lv::UPDATE_ERROR'(message: string): void
}

export type LogLevel = 'error' | 'warn' | 'info' | 'verbose' | 'debug' | 'silly'

/** An error of a page travels as its texts. */
export interface ErrorReport {
  readonly message: string
  readonly name?: string
  readonly stack?: string
}

export interface Notice {
  readonly title?: string
  readonly type?: 'primary' | 'error' | 'warning' | 'info'
  readonly message?: string
  /** How long it stays, in milliseconds. */
  readonly time?: number
}
