import { useEditorStore } from '../../store/editor'
import type { RenderedEditor } from './renderedEditor'

interface CopyRequest {
  /** The slug of the heading. */
  readonly key: string
  onCopied?(isCopied: boolean): void
}

/** The button beside a heading puts a link to it on the clipboard. */
export function copyHeadingLinks({ engine }: RenderedEditor): () => void {
  const editor = useEditorStore()
  const copy = async ({ key, onCopied }: CopyRequest) => {
    editor.REFRESH_TOC(engine.getTOC())
    onCopied?.(await editor.copyGithubSlug(key))
  }
  engine.on('heading-copy-link', copy)
  return () => engine.off('heading-copy-link', copy)
}
