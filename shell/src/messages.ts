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

// biome-ignore-start lint/suspicious/noEmptyInterface: an application can add to an interface only
/**
 * An application declares its channels by adding signatures to these four, in `declare module 'shell'`: from then on no
 * other name compiles. Where it declares none, every name is taken.
 */
export interface DeclaredMessages {}
export interface DeclaredRequests {}
export interface DeclaredBlockingRequests {}
export interface DeclaredPushes {}
// biome-ignore-end lint/suspicious/noEmptyInterface: the end of the four

export type ChannelOf<Declared> = [keyof Declared] extends [never] ? string : keyof Declared & string

/** The values of the channel `Name`; `Otherwise` where none is declared. */
export type ValuesOf<Declared, Name, Otherwise extends unknown[]> = Name extends keyof Declared
  ? Declared[Name] extends (...values: infer Values) => unknown
    ? Values
    : never
  : Otherwise

type ReplyOf<Declared, Name, Otherwise> = Name extends keyof Declared
  ? Declared[Name] extends (...values: never[]) => infer Reply
    ? Reply
    : never
  : Otherwise

type Handler<Declared, Name, Reply> = (sender: Page, ...values: ValuesOf<Declared, Name, never[]>) => Reply
type MaybePromise<Reply> = Reply | Promise<Reply>

/**
 * Messages of pages to the main process. They arrive in the order in which their page sent them, over all kinds. The
 * sender is known from the connection, never from the message.
 */
export interface Messages {
  /** One-way messages. */
  on<Name extends ChannelOf<DeclaredMessages>>(
    name: Name,
    listener: Handler<DeclaredMessages, Name, void>,
  ): Unsubscribe
  /** Requests with a reply; a handler that throws rejects the page's promise with its message. One handler per name. */
  handle<Name extends ChannelOf<DeclaredRequests>>(
    name: Name,
    handler: Handler<DeclaredRequests, Name, MaybePromise<ReplyOf<DeclaredRequests, Name, unknown>>>,
  ): Unsubscribe
  /** Requests that block the page. The handler returns at once and must not call that page, which could not reply. */
  handleBlocking<Name extends ChannelOf<DeclaredBlockingRequests>>(
    name: Name,
    handler: Handler<DeclaredBlockingRequests, Name, ReplyOf<DeclaredBlockingRequests, Name, MessageValue>>,
  ): Unsubscribe
}
