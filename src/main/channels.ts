import type { Page } from 'shell'
import type { BlockingRequests, Messages, Push, Pushes, Requests } from '#common/channels'

// The desktop's `on`, `handle` and `push` take these names and no others.
declare module 'shell' {
  interface DeclaredMessages extends Messages {}
  interface DeclaredRequests extends Requests {}
  interface DeclaredBlockingRequests extends BlockingRequests {}
  interface DeclaredPushes extends Pushes {}
}

/** For a push that was chosen elsewhere and is only passed on. */
export function pushTo(page: Page | undefined, ...[name, ...values]: Push): void {
  page?.push(name, ...values)
}
