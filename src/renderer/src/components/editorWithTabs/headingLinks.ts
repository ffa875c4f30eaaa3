import type { RenderedEditor } from './renderedEditor'

/** The button beside a heading puts a link to it on the clipboard. */
export const copyHeadingLinks = ({ engine }: RenderedEditor): (() => void) =>
  engine.on('heading-copy-link', async ({ anchor, onCopied }) =>
    onCopied(await desktopBridge.clipboard.writeText(`#${anchor}`)),
  )
