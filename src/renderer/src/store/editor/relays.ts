/*
 * Passes messages from the main process on to the window's event bus and keeps no state; a group
 * is relayed only once its method has been called.
 */
import { emitter, subscribe } from '../../bus'

/** What the main process asks of the document's views reaches them as bus events. */
export const relays = {
  LISTEN_FOR_CONTEXT_MENU() {
    subscribe('lv::cm-copy-as-rich', () => emitter.emit('copyAsRich'))
    subscribe('lv::cm-copy-as-html', () => emitter.emit('copyAsHtml'))
    subscribe('lv::cm-paste-as-plain-text', () => emitter.emit('pasteAsPlainText'))
    // Where a message carries a value, it goes on unchanged, as place does here; the other events
    // are emitted bare.
    subscribe('lv::cm-insert-paragraph', (place) => emitter.emit('insertParagraph', place))
    subscribe('lv::spelling-replace-misspelling', (change) => emitter.emit('replace-misspelling', change))
    subscribe('lv::spelling-show-switch-language', () =>
      emitter.emit('open-command-spellchecker-switch-language'),
    )
  },

  LISTEN_SCREEN_SHOT() {
    subscribe('lv::screenshot-captured', (file) => emitter.emit('screenshot-captured', file))
  },

  LISTEN_FOR_RELOAD_IMAGES() {
    subscribe('lv::invalidate-image-cache', () => emitter.emit('invalidate-image-cache'))
  },
}
