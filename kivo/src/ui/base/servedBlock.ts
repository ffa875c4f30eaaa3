import { ChangeSource } from '../../config/constants'
import type { BlockNode } from '../../engine'
import type { Kivo } from '../../kivo'
import { getPreviousDoc } from '../../state/changePayload'

/**
 * Closes what works on a block when that is gone. It is so, too, when another program has written the document and has
 * another text in its place: what was meant for the old one must not hit the new one.
 */
export function closeWithBlock(kivo: Kivo, served: () => BlockNode | null, close: () => void): void {
  kivo.on('json-change', (change) => {
    const block = served()
    if (!block) return
    const top = block.outMostBlock
    const record = top && kivo.editor.committedState[Number(top.path[0])]
    const isOwn = change.source === ChangeSource.User
    if (!record || !(isOwn || getPreviousDoc(change).includes(record))) close()
  })
}
