import type { Session } from '../browser/protocol'
import type { PdfOptions } from '../pages'
import type { PageLink } from './pageLink'

const MILLIMETRES_PER_INCH = 25.4

/** Width and height in millimetres. */
const PAPERS = {
  A3: [297, 420],
  A4: [210, 297],
  A5: [148, 210],
  Legal: [215.9, 355.6],
  Letter: [215.9, 279.4],
  Tabloid: [279.4, 431.8],
} as const

/**
 * Opens the browser's print dialog and waits until it has closed. The browser does not report whether the user printed
 * or cancelled. The dialog leaves backgrounds out unless the page insists on them.
 */
export async function printPage(link: PageLink, printBackground: boolean): Promise<void> {
  const colors = printBackground ? '* { print-color-adjust: exact !important }' : ''
  await link.evaluate(
    `(() => {
      const sheet = new CSSStyleSheet()
      sheet.replaceSync(${JSON.stringify(colors)})
      document.adoptedStyleSheets.push(sheet)
      try {
        window.print()
      } finally {
        document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet)
      }
    })()`,
  )
}

export async function printPageToPdf(session: Session, options: PdfOptions): Promise<Uint8Array> {
  const { paper = 'A4', landscape = false, printBackground = false } = options
  const [width, height] = typeof paper === 'string' ? PAPERS[paper] : [paper.width, paper.height]
  const { data } = await session.send('Page.printToPDF', {
    paperWidth: width / MILLIMETRES_PER_INCH,
    paperHeight: height / MILLIMETRES_PER_INCH,
    landscape,
    printBackground,
    generateTaggedPDF: true,
    generateDocumentOutline: true,
  })
  return new Uint8Array(Buffer.from(data, 'base64'))
}
