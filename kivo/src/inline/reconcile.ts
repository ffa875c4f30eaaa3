import { findCounterparts } from './counterparts'

/**
 * Makes the nodes of an element before `end`, which are `shown`, look like `wanted`, and returns those that stand there
 * then. A node that can be kept is changed as little as possible: the caret in it stays where it is.
 */
export function reconcile(
  parent: Element,
  shown: readonly ChildNode[],
  wanted: readonly ChildNode[],
  end: ChildNode | null,
): ChildNode[] {
  const kept = findCounterparts(shown, wanted, isAlike)
  const stays = new Set(kept)
  for (const node of shown) if (!stays.has(node)) node.remove()

  const added = document.createDocumentFragment()
  let next = end
  const placed = wanted.map((node, index) => {
    const old = kept[index]
    if (!old) {
      added.append(node)
      next = kept[index + 1] ?? end
      return node
    }
    adapt(old, node)
    return old
  })
  parent.insertBefore(added, next)
  return placed
}

/**
 * Whether one node can become the other. What the user cannot edit, such as a picture, is kept only as it is, and what waits
 * for its picture has to stand there itself.
 */
function isAlike(shown: ChildNode, wanted: ChildNode): boolean {
  if (shown.nodeName !== wanted.nodeName) return false
  if (!(shown instanceof HTMLElement && wanted instanceof HTMLElement)) return true
  if (shown.contentEditable !== 'false' && wanted.contentEditable !== 'false') return !wanted.dataset.request
  return isSameButForId(shown, wanted)
}

function isSameButForId(shown: HTMLElement, wanted: HTMLElement): boolean {
  const { id } = wanted
  if (!id || !shown.id) return shown.isEqualNode(wanted)
  wanted.id = shown.id
  const isSame = shown.isEqualNode(wanted)
  wanted.id = id
  return isSame
}

function adapt(shown: ChildNode, wanted: ChildNode): void {
  if (shown instanceof Text && wanted instanceof Text) {
    if (shown.data !== wanted.data) shown.data = wanted.data
  } else if (shown instanceof Element && wanted instanceof Element && !shown.isEqualNode(wanted)) {
    for (const { name } of [...shown.attributes]) if (!wanted.hasAttribute(name)) shown.removeAttribute(name)
    for (const { name, value } of wanted.attributes)
      if (shown.getAttribute(name) !== value) shown.setAttribute(name, value)
    reconcile(shown, [...shown.childNodes], [...wanted.childNodes], null)
  }
}
