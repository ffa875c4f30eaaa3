import { afterPage } from './afterPage'

const BACK_AND_FORWARD = [3, 4]

/**
 * Keeps the window on its one page: nothing in it leads anywhere else, opens a window or takes the place of the page.
 */
export function keepPage(): void {
  // Only the main side may unload the page; the confirmation dialog reports every attempt to it.
  window.addEventListener('beforeunload', (event) => event.preventDefault())
  window.open = () => null
  navigation.addEventListener('navigate', (event) => {
    if (!event.hashChange && !event.destination.sameDocument) event.preventDefault()
  })
  // A link with a modifier, the middle button or a target of its own opens a window without navigating.
  for (const name of ['click', 'auxclick'] as const) {
    afterPage(name, (event) => leadsAway(event) && event.preventDefault())
  }
  for (const name of ['mousedown', 'mouseup'] as const) {
    window.addEventListener(name, (event) => {
      if (BACK_AND_FORWARD.includes(event.button)) event.preventDefault()
    })
  }
  // Whatever the page does not take would be opened. "dragenter" decides about a drop that follows right after it.
  for (const name of ['dragenter', 'dragover', 'drop'] as const) {
    afterPage(name, (event) => {
      if (event.defaultPrevented || isWritten(event)) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
}

function leadsAway(event: MouseEvent): boolean {
  // Drawings and image maps have links too.
  const elements = event.composedPath().filter((part) => part instanceof Element)
  const link = elements.find((element) => element.matches('a, area'))
  return !!link && (event.button !== 0 || !link.getAttribute('href')?.startsWith('#'))
}

/** Whether the browser writes what is dropped into a text. An address that comes without its text would be opened there, too. */
function isWritten({ target, dataTransfer }: DragEvent): boolean {
  const types = dataTransfer?.types ?? []
  const isOpened =
    types.includes('Files') || (types.includes('text/uri-list') && !types.includes('text/plain'))
  return !isOpened && target instanceof Element && target.matches(':read-write')
}
