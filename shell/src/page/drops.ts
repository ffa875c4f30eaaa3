import type { FilePaths } from './filePaths'

/**
 * Raises drops again that the page could not take as they come from the browser. The paths of files are known only later.
 * And a drop goes to what was under the pointer when that last moved: if this has left the page since, like a dialog that
 * closed meanwhile, nothing around it hears of the drop, and the browser would open what was dropped.
 */
export function passOnDrops(filePaths: FilePaths): void {
  /** What was under the pointer, and all that was around it. */
  let places: readonly EventTarget[] = []

  const take = async (event: Event) => {
    if (!(event instanceof DragEvent) || !event.isTrusted || !event.dataTransfer) return
    const files = [...event.dataTransfer.files]
    if (files.length === 0 && isInPage(event.target)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    const around = [...event.composedPath(), ...places]
    const again = new DragEvent('drop', { ...placeOf(event), dataTransfer: copyOf(event.dataTransfer) })
    if (files.length > 0) await filePaths.learn(files)
    const place = around.find(isInPage) ?? document
    place.dispatchEvent(again)
  }
  const follow = (event: DragEvent) => {
    places[0]?.removeEventListener('drop', take)
    places = event.composedPath()
    places[0]?.addEventListener('drop', take)
  }
  window.addEventListener('dragenter', follow, true)
  window.addEventListener('dragover', follow, true)
  window.addEventListener('drop', take, true)
}

function isInPage(place: EventTarget | null): boolean {
  return place instanceof Node && place.isConnected
}

/** Files in the copy are the same objects: their paths are known under them. */
function copyOf(data: DataTransfer): DataTransfer {
  const copy = new DataTransfer()
  for (const type of data.types) if (type !== 'Files') copy.setData(type, data.getData(type))
  for (const file of data.files) copy.items.add(file)
  copy.dropEffect = data.dropEffect
  return copy
}

function placeOf(event: DragEvent): DragEventInit {
  const { clientX, clientY, screenX, screenY, ctrlKey, altKey, shiftKey, metaKey, button, buttons } = event
  return {
    bubbles: true,
    cancelable: true,
    composed: true,
    clientX,
    clientY,
    screenX,
    screenY,
    ctrlKey,
    altKey,
    shiftKey,
    metaKey,
    button,
    buttons,
  }
}
