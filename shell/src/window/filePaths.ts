import type { Session } from '../browser/protocol'
import { WAITING_FILES } from '../transport/pageReports'
import type { PageLink } from './pageLink'

/** The paths of the files that a page's script has left for this; the browser reports them only to the main side. */
export async function readPaths(session: Session, link: PageLink | null, count: number): Promise<string[]> {
  const list = await link?.evaluate(WAITING_FILES)
  if (!list?.objectId) return []
  const { objectId } = list
  const paths = Array.from({ length: count }, async (_, index) => {
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: `function () { return this[${index}] }`,
    })
    const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId ?? '' })
    return path
  })
  return Promise.all(paths)
}
