/*
 * Builds and shows the context menu for editable document text. The click's request decides
 * whether there is a menu at all, which editing items are enabled and what the spelling submenu
 * holds. Choosing an item uses a native role, pushes a message to the page, emits an application
 * event or adds a word to the dictionary.
 */
import type { ContextMenuRequest, Desktop, DesktopWindow, MenuItem, Spelling } from 'shell'
import type { KeyIn } from '#common/i18n'
import { mainEvents } from '../events'
import { t } from '../i18n'
import { literal, pushing, SEPARATOR } from '../menu/templates/items'
import { log } from '../utils/logger'

/** The menu of a right click in the text of a document. Form fields and images have none. */
export function showEditorContextMenu(
  desktop: Pick<Desktop, 'createMenu' | 'spelling'>,
  window: DesktopWindow,
  request: ContextMenuRequest,
): void {
  const { x, y, isEditable, inputFieldType, canEditRichly, hasImage } = request
  // `inputFieldType` is empty outside form fields, so any non-empty value such as 'text' ends
  // here.
  if (!isEditable || inputFieldType || !canEditRichly || hasImage) return
  const { spelling } = desktop
  const items = [
    ...(spelling.enabled ? [spellingMenu(spelling, request), SEPARATOR] : []),
    ...editingItems(request),
  ]
  // Nobody awaits the popup, so a rejection has to be caught here or it would go unhandled.
  desktop.createMenu(items).popUp(window, { x, y }).catch(log.error)
}

function editingItems({ selectedText, canCut, canCopy }: ContextMenuRequest): MenuItem[] {
  // Cells can be copied although they are no selected text.
  const isBlank = selectedText !== '' && selectedText.trim() === ''
  // One flag serves cut and the copy items alike: a selection of ' ' disables them, while ''
  // leaves it to `canCut` and `canCopy`, which must both hold.
  const enabled = canCut && canCopy && !isBlank
  // `rest` is spread last, so a field given there would win over the derived id and label; 'cut'
  // gets the id "cutMenuItem".
  const item = (name: KeyIn<'contextMenu'>, rest: MenuItem) => ({
    id: `${name}MenuItem`,
    label: t(`contextMenu.${name}`),
    ...rest,
  })
  return [
    item('insertParagraphBefore', { choose: pushing('lv::cm-insert-paragraph', 'before') }),
    item('insertParagraphAfter', { choose: pushing('lv::cm-insert-paragraph', 'after') }),
    SEPARATOR,
    item('cut', { role: 'cut', enabled }),
    item('copy', { role: 'copy', enabled }),
    item('paste', { role: 'paste' }),
    SEPARATOR,
    item('copyAsRich', { choose: pushing('lv::cm-copy-as-rich'), enabled }),
    item('copyAsHtml', { choose: pushing('lv::cm-copy-as-html'), enabled }),
    item('pasteAsPlainText', { choose: pushing('lv::cm-paste-as-plain-text') }),
  ]
}

function spellingMenu(
  spelling: Spelling,
  { misspelledWord: word, suggestions }: ContextMenuRequest,
): MenuItem {
  const changeLanguage = {
    label: t('contextMenu.changeLanguage'),
    visible: process.platform !== 'darwin',
    choose: pushing('lv::spelling-show-switch-language'),
  }
  const editDictionary = {
    label: t('contextMenu.editDictionary'),
    choose: () => mainEvents.emit('app-create-settings-window', 'editor'),
  }
  // Built even when `word` is empty, but used only when there is one. `literal` keeps an ampersand
  // in a suggestion visible: AT&T becomes the label AT&&T.
  const corrections = [
    { label: t('contextMenu.addToDictionary'), choose: () => addToDictionary(spelling, word) },
    ...(suggestions.length > 0 ? [SEPARATOR] : []),
    ...suggestions.map((replacement) => ({
      label: literal(replacement),
      choose: pushing('lv::spelling-replace-misspelling', { word, replacement }),
    })),
  ]
  return {
    label: t('contextMenu.spelling'),
    submenu: [changeLanguage, ...(word ? corrections : [editDictionary])],
  }
}

/** The desktop takes the word's marks away by itself. */
async function addToDictionary(spelling: Spelling, word: string): Promise<void> {
  // A rejection counts as "not added", so both failures end in the same log entry and the menu's
  // unawaited call cannot reject for that reason.
  const isAdded = await spelling.addWord(word).catch(() => false)
  if (!isAdded) log.error(`Error while adding "${word}" to dictionary.`)
}
