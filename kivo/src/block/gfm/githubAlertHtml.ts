import { ALERT_TYPES } from '../../config/blockKinds'

/** Writes the alerts in copied HTML as the quotes that they are in Markdown. */
export function restoreAlertQuotes(root: Element): void {
  const page = root.ownerDocument
  for (const alert of root.querySelectorAll('div.markdown-alert')) {
    const type = ALERT_TYPES.find((name) => alert.classList.contains(`markdown-alert-${name.toLowerCase()}`))
    const title = alert.querySelector(':scope > .markdown-alert-title')
    if (!type || !title) continue
    title.remove()
    const quote = page.createElement('blockquote')
    const marker = page.createElement('p')
    marker.textContent = `[!${type}]`
    quote.append(marker, ...alert.childNodes)
    alert.replaceWith(quote)
  }
}
