import { onBeforeUnmount } from 'vue'

type Flush = () => void | Promise<void>

const fields = new Set<Flush>()
/** Edits of fields that have gone, which are still being checked. */
const leaving = new Set<Promise<void>>()

/** For a field that holds an edit back: `flush` reports it before the field is removed or the window closes. */
export function flushBeforeLeaving(flush: Flush): void {
  fields.add(flush)
  onBeforeUnmount(() => {
    fields.delete(flush)
    const reported: Promise<void> = Promise.resolve(flush()).finally(() => void leaving.delete(reported))
    leaving.add(reported)
  })
}

/** Resolves when every field of the page has reported what it held back. */
export async function flushPendingEdits(): Promise<void> {
  await Promise.allSettled([...leaving, ...[...fields].map(async (flush) => flush())])
}
