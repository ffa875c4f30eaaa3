/** No canvas is larger: each pixel costs four bytes. */
export const MAX_PIXELS = 40_000_000

/** What `draw` paints, as a PNG; null when the browser cannot make one. */
export async function canvasToPng(
  width: number,
  height: number,
  draw: (context: CanvasRenderingContext2D) => void,
): Promise<Uint8Array | null> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  try {
    const context = canvas.getContext('2d')
    if (!context) return null
    draw(context)
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
    return blob && new Uint8Array(await blob.arrayBuffer())
  } finally {
    // Frees the canvas's memory at once.
    Object.assign(canvas, { width: 0, height: 0 })
  }
}
