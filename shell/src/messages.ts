import type { Unsubscribe } from './desktop'
import type { Page } from './pages'

/** What a message can carry. It arrives as it was sent: absent stays absent, bytes stay bytes. */
export type MessageValue =
  | undefined
  | null
  | boolean
  | number
  | bigint
  | string
  | Date
  | Uint8Array
  | readonly MessageValue[]
  | ReadonlyMap<MessageValue, MessageValue>
  | ReadonlySet<MessageValue>
  | { readonly [key: string]: MessageValue }

/**
 * Messages of pages to the main process. They arrive in the order in which their page sent them, over all kinds. The
 * sender is known from the connection, never from what it says.
 */
export interface Messages {
  /** One-way messages. */
  on(name: string, listener: (sender: Page, ...values: never[]) => void): Unsubscribe
  /** Requests with a reply; a handler that throws rejects the page's promise with its message. One handler a name. */
  handle(name: string, handler: (sender: Page, ...values: never[]) => unknown): Unsubscribe
  /**
   * Requests for which the page stands still. The handler answers at once and asks nothing of that page, which could
   * not reply.
   */
  handleBlocking(name: string, handler: (sender: Page, ...values: never[]) => MessageValue): Unsubscribe
}
