import type { Session } from '../browser/protocol'
import { WAITING_FIELD } from '../transport/pageReports'
import type { PageLink } from './pageLink'

/**
 * Puts in the place of the form field that a script has left the tree in which the browser draws its text. Scripts have no
 * way to it by themselves.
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
    session.tell('Runtime.releaseObject', { objectId: held ?? '' })
}
