import plantumlEncoder from 'plantuml-encoder/dist/plantuml-encoder.js'
import { KIVO_DEFAULT_OPTIONS } from '../../config/options'

/** A diagram that a server draws: the page only has its address. */
export class Diagram {
  /** The source as it stands in the address. */
  encodedInput = ''
  plantumlServer = KIVO_DEFAULT_OPTIONS.plantumlServer

  static parse(input: string, plantumlServer = ''): Diagram {
    const diagram = new Diagram()
    diagram.encodedInput = plantumlEncoder.encode(input)
    if (plantumlServer) diagram.plantumlServer = plantumlServer
    return diagram
  }

  /** Puts the picture into an element, given itself or by its id, in place of all that it holds. */
  insertImgElement(container: Element | string): void {
    const element = typeof container === 'string' ? document.getElementById(container) : container
    if (!element) throw new Error(`Invalid container: ${container}`)
    const image = element.ownerDocument.createElement('img')
    image.src = `${this.plantumlServer}/svg/${this.encodedInput}`
    element.replaceChildren(image)
  }
}
