import type { DiagramPicture } from '#common/exports'

/** Pandoc expands tabs, and drops blank lines at the end. */
const keyOf = (type: string, code: string): string => `${type} ${code.replace(/\s+/g, '')}`

/**
 * Puts their pictures in the place of the diagrams in pandoc's document tree, where a fenced block is
 * {t: "CodeBlock", c: [[id, classes, attributes], text]}. A diagram without a picture stays code.
 */
export function withDiagramPictures(tree: string, pictures: readonly DiagramPicture[]): string {
  const known = new Map(pictures.map((picture) => [keyOf(picture.type, picture.code), picture]))
  return JSON.stringify(JSON.parse(tree), (_, node) => {
    const picture = node?.t === 'CodeBlock' && known.get(keyOf(node.c[0][1][0], node.c[1]))
    if (!picture) return node
    const address = `data:image/png;base64,${Buffer.from(picture.png).toString('base64')}`
    const size = picture.width ? [['width', `${picture.width}px`]] : []
    return { t: 'Para', c: [{ t: 'Image', c: [['', [], size], [], [address, '']] }] }
  })
}
