/*
 * Loads a page generated from Markdown in a frame of the given width, which goes when the test
 * finishes.
 */
import { onTestFinished } from 'vitest'
import { MarkdownToHtml } from '../export/markdownToHtml'

/** Shows the exported page, and returns its article. */
export async function showExport(markdown: string, width: number, dir?: string): Promise<HTMLElement> {
  const frame = document.createElement('iframe')
  frame.style.cssText = `width: ${width}px; height: 500px; border: 0`
  frame.srcdoc = await new MarkdownToHtml(markdown).generate({ dir })
  onTestFinished(() => frame.remove())
  // The listener is added in the same turn as the frame, before its load event can come.
  await new Promise((resolve) => document.body.appendChild(frame).addEventListener('load', resolve))
  const article = frame.contentDocument?.querySelector('article')
  if (!article) throw new Error('There is no article')
  return article
}
