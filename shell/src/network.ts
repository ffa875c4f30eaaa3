export interface FetchOptions {
  readonly redirect: 'follow' | 'error'
  /** Ends the request, also in the middle of its body. Abort it when a body is left unread. */
  readonly signal: AbortSignal
  /** Called when the request leaves. The first one of a session waits a second or so for the network to start. */
  readonly onSent?: () => void
}

/** A GET request with the system's proxy and certificates. Cookies and passwords are neither sent nor kept. */
export type Fetch = (address: string, options: FetchOptions) => Promise<Response>
