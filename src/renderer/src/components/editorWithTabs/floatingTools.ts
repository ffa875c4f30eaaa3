/*
 * Brings the engine's floating tools to a view without delaying its document. An idle moment
 * starts the loading, the loaded tools are registered on the `Kivo` class, and only then does this
 * view's engine start them. A watcher meanwhile keeps the displayed keys in step with the
 * application's bindings.
 */
import { Kivo, loadTools } from 'kivo'
import { watch } from 'vue'
import { useCommandCenterStore } from '../../commands/commandCenter'
import { imageToolOptions } from '../../services/images/imageActions'
import { isMac } from '../../util'
import { createKivoShortcutResolvers } from '../../util/accelerator'
import { whenIdle } from '../../util/idle'
import { openLink } from './followLinks'
import type { RenderedEditor } from './renderedEditor'

/** The engine's toolbars, menus and handles. They are loaded once the document is on the screen. */
export function offerTools({ engine }: RenderedEditor): () => void {
  const commands = useCommandCenterStore()
  // Loading is asynchronous, so the view can end between the idle moment and the arrival of the
  // tools. The flag then keeps `startTools` from reaching an engine whose view is gone.
  let isMounted = true
  const stopWaiting = whenIdle(async () => {
    // Registration belongs to the class and not to this engine, so it takes place even if the view
    // has ended meanwhile. It has to precede `startTools`.
    register(await loadTools())
    if (isMounted) engine.startTools()
  })
  const stopHints = watch(
    () => commands.activeKeybindings,
    () => engine.refreshShortcutHints(),
  )
  return () => {
    isMounted = false
    stopWaiting()
    stopHints()
  }
}

/** The keys are the application's, so the tools only show them. */
function register(tools: Awaited<ReturnType<typeof loadTools>>): void {
  const shortcuts = createKivoShortcutResolvers(useCommandCenterStore().getAccelerator, isMac)
  Kivo.use(tools.TablePicker)
  Kivo.use(tools.ParagraphQuickInsertMenu, { keyboardShortcuts: false, getShortcut: shortcuts.paragraph })
  Kivo.use(tools.CodeBlockLanguageSelector)
  Kivo.use(tools.EmojiSelector)
  Kivo.use(tools.ImagePathPicker)
  Kivo.use(tools.ImageEditTool, imageToolOptions)
  Kivo.use(tools.ImageResizeBar)
  Kivo.use(tools.ImageToolBar)
  Kivo.use(tools.InlineFormatToolbar, { keyboardShortcuts: false, getShortcut: shortcuts.format })
  Kivo.use(tools.ParagraphFrontButton)
  Kivo.use(tools.ParagraphFrontMenu, { getShortcut: shortcuts.front })
  Kivo.use(tools.PreviewToolBar)
  // A link clicked in the tool is handed to the `openLink` that `followLinks` exports.
  Kivo.use(tools.LinkTools, { jumpClick: openLink })
  Kivo.use(tools.FootnoteTool)
  Kivo.use(tools.TableColumnToolbar)
  Kivo.use(tools.TableDragBar)
  Kivo.use(tools.TableRowColumMenu)
}
