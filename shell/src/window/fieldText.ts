import type { Session } from '../browser/protocol'
import { WAITING_FIELD } from '../transport/pageReports'
import type { PageLink } from './pageLink'

/**
 * Replaces the form field that a script has left in a global with its internal shadow tree, which scripts cannot reach
 * by themselves.
 */
export async function openField(session: Session, link: PageLink): Promise<void> {
  const { objectId } = await link.evaluate(WAITING_FIELD)
  const { node } = await session.send('DOM.describeNode', { objectId, pierce: true })
  const { object } = await session.send('DOM.resolveNode', {
    backendNodeId: node.shadowRoots?.[0]?.backendNodeId,
    executionContextId: link.context ?? undefined,
  })
  await session.send('Runtime.callFunctionOn', {
    objectId: object.objectId,
    functionDeclaration: `function () { globalThis.${WAITING_FIELD} = this }`,
  })
  for (const held of [objectId, object.objectId])
    session.post('Runtime.releaseObject', { objectId: held ?? '' })
}
