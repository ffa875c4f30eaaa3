import { isEmpty, isKept, isSeen, LINES, textsIn, whiteSpaceOf } from './pastedWhiteSpace'

/**
 * Makes blocks of code. Browsers copy a part of one without the element that holds it: then each piece says by its style that
 * it keeps its blanks, and so does each line of a web editor, and of a table that shows a file.
 */
export function restoreCode(body: Element, text: string): void {
  for (const mail of body.querySelectorAll('pre[class^="moz-"]')) releaseMail(mail)
  for (const block of body.querySelectorAll('pre')) releaseCaptions(block)
  for (const table of body.querySelectorAll('table')) {
    clearMargins(table)
    keepBlanks(table)
  }
  const found = findCode(body)
  const isAlone = found.code.has(body) && !found.others.has(body)
  // Without the grid that they stood in, lines are mere words in a row: the plain text has them.
  if (isAlone && text.includes('\n') && lettersOf(text) === lettersOf(body.textContent)) {
    const block = body.ownerDocument.createElement('pre')
    block.append(...body.childNodes)
    body.append(block)
    setCode(block, text)
  } else joinCode(body, found)
  for (const block of body.querySelectorAll('pre'))
    if (block.querySelector('pre')) block.replaceWith(...block.childNodes)
    else setCode(block, linesOf(block.childNodes))
}

const lettersOf = (text: string): string => text.replace(/\s+/g, '')

/**
 * Code keeps its blanks. Other texts do so too where lines are wrapped: there code is what has the letters of a typewriter and is
 * neither a paragraph nor a title.
 */
function isCode(text: Text): boolean {
  const whiteSpace = whiteSpaceOf(text)
  if (whiteSpace === 'pre') return true
  const owner = text.parentElement?.closest<HTMLElement>('code, [style*="font-family:"], [style*="font:"]')
  const isMonospaced = owner?.localName === 'code' || /monospace/.test(owner?.style.fontFamily ?? '')
  const isInText = isWord(text) || text.parentElement?.closest('p, h1, h2, h3, h4, h5, h6')
  return isKept(whiteSpace) && isMonospaced && !isInText
}

/** A word of code within a text may keep its blanks, too. */
function isWord(text: Text): boolean {
  const code = text.parentElement?.closest('code:not(pre *)')
  return !!code && whiteSpaceOf(text) !== 'pre' && !code.textContent.includes('\n')
}

/** Mail programs show mails of plain text, and what is quoted of them, in the element for code. */
function releaseMail(mail: Element): void {
  const paragraph = mail.ownerDocument.createElement('p')
  paragraph.style.whiteSpace = 'pre-wrap'
  paragraph.append(...mail.childNodes)
  mail.replaceWith(paragraph)
}

/** A page may show other things within a block of code, such as its language and a button that copies it. */
function releaseCaptions(block: Element): void {
  for (const button of block.querySelectorAll('button')) button.remove()
  const [code, ...others] = block.querySelectorAll('code')
  if (!code || others.length > 0) return
  const captions = [...block.querySelectorAll('div, header, footer, p')].filter(
    (part) => part.parentElement?.contains(code) && !part.contains(code) && !code.contains(part),
  )
  const isAbove = (caption: Element) =>
    (caption.compareDocumentPosition(code) & Node.DOCUMENT_POSITION_FOLLOWING) > 0
  const isLanguage = ({ textContent }: Element) =>
    code.classList.contains(`language-${textContent.trim().toLowerCase()}`)
  for (const caption of captions) if (isLanguage(caption)) caption.remove()
  block.before(...captions.filter((caption) => block.contains(caption) && isAbove(caption)))
  block.after(...captions.filter((caption) => block.contains(caption)))
}

/** Beside its lines, a table that shows a file has their numbers, or cells that are empty in a copy. */
function clearMargins({ rows }: HTMLTableElement): void {
  for (const row of rows) for (const cell of row.cells) if (isEmpty(cell)) cell.replaceChildren()
  const cells = [...rows].map((row) => [...row.cells].filter((cell) => !isEmpty(cell)))
  const first = Number(cells[0]?.[0]?.textContent)
  const isNumbered = cells.every(
    ([number, line, ...others], index) =>
      number &&
      Number(number.textContent) === first + index &&
      !textsIn(number).some(isCode) &&
      (!line || textsIn(line).every(isCode)) &&
      others.length === 0,
  )
  const hasLines = cells.filter(({ length }) => length > 1).length > 1
  if (isNumbered && hasLines) for (const [number] of cells) number?.replaceChildren()
}

/** Some browsers copy no styles. Then the names of its cells, and of what holds their lines, tell that a table shows a file. */
function keepBlanks({ rows }: HTMLTableElement): void {
  const named = '[class*="code"], .line-content'
  const cells = [...rows].flatMap((row) => [...row.cells]).filter((cell) => cell.hasChildNodes())
  if (!cells.every((cell) => cell.matches(named))) return
  for (const cell of cells) {
    const line = cell.querySelector<HTMLElement>(named) ?? cell
    line.style.whiteSpace ||= 'pre'
  }
}

/** Some pages have other elements in such a block, which show the code. */
const BLOCK_OF_CODE = 'pre:not([style*="white-space: normal"])'

/** The nodes that hold loose pieces of code, and those that hold anything else. */
interface Found {
  readonly code: ReadonlySet<Node>
  readonly others: ReadonlySet<Node>
}

function findCode(body: Element): Found {
  const [code, others] = [new Set<Node>(), new Set<Node>()]
  const add = (holders: Set<Node>, content: Node): void => {
    for (let node: Node | null = content; node && !holders.has(node); node = node.parentNode)
      holders.add(node)
  }
  for (const text of textsIn(body)) {
    // It goes with the code above it, whose last line it may be.
    if (isWord(text)) continue
    const isLoose = isCode(text) && !text.parentElement?.closest(BLOCK_OF_CODE)
    if (text.data.trim() || isKept(whiteSpaceOf(text))) add(isLoose ? code : others, text)
  }
  for (const part of body.querySelectorAll('pre, img, hr')) add(others, part)
  for (const { rows } of body.querySelectorAll('table')) {
    const cells = [...rows].map((row) => [...row.cells].filter((cell) => cell.hasChildNodes()))
    if (cells.some(({ length }) => length > 1)) for (const cell of cells.flat()) add(others, cell)
  }
  return { code, others }
}

const FENCE = /^\s*(`{3,}|~{3,})\s*([\w+#-]*)\s*$/

/** Makes blocks of the lines that somebody has typed between fences. */
export function restoreFences(body: Element): void {
  const fences = textsIn(body).filter(({ data }) => FENCE.test(data))
  for (const parent of new Set(fences.map(({ parentElement }) => parentElement)))
    if (parent && !parent.closest('pre, code')) joinFenced(parent)
}

function joinFenced(parent: Element): void {
  let lines: ChildNode[] = []
  for (const node of [...parent.childNodes]) {
    const [start] = lines
    const [, fence, language] = (start instanceof Text && FENCE.exec(start.data)) || []
    if (fence) lines.push(node)
    else if (node instanceof Text && FENCE.test(node.data)) lines = [node]
    if (!start || !fence || !(node instanceof Text) || node.data.trim() !== fence) continue
    const block = parent.ownerDocument.createElement('pre')
    const code = block.appendChild(parent.ownerDocument.createElement('code'))
    if (language) code.className = `language-${language}`
    code.textContent = lines
      .slice(1, -1)
      .map(sourceOf)
      .join('')
      .replace(/^\n|\n$/g, '')
    start.before(block)
    for (const line of lines) line.remove()
    lines = []
  }
}

const sourceOf = (node: ChildNode): string =>
  node instanceof HTMLBRElement ? `\n${node.dataset.indentation ?? ''}` : (node.textContent ?? '')

/** Makes one block of all pieces of code that stand beside one another. */
function joinCode(parent: Element, found: Found): void {
  let pieces: ChildNode[] = []
  const join = (): void => {
    const text = linesOf(pieces).replace(/^\n+|(?<!\n)\n+$/g, '')
    if (text.includes('\n')) {
      const block = parent.ownerDocument.createElement('pre')
      pieces[0]?.before(block)
      block.append(...pieces)
      setCode(block, text.replaceAll('\u00a0', ' '))
      // Web editors have the numbers of lines beside them.
      const beside = block.previousElementSibling
      if (beside?.matches('[aria-hidden=true]') && /^\d+$/.test(beside.textContent)) beside.remove()
    }
    pieces = []
  }
  for (const child of [...parent.childNodes]) {
    if (!found.others.has(child) && (found.code.has(child) || pieces.length > 0)) pieces.push(child)
    else {
      join()
      if (child instanceof Element && found.code.has(child)) joinCode(child, found)
    }
  }
  join()
}

/** The element that may name the language stays. */
function setCode(block: Element, text: string): void {
  const holder = block.querySelector('code') ?? block
  holder.textContent = text
  if (holder !== block) block.replaceChildren(holder)
}

/** The text of code, whose lines may be elements. */
function linesOf(nodes: Iterable<Node>): string {
  const parts: string[] = []
  const endLine = (): void => {
    if (parts.length > 0 && !parts.at(-1)?.endsWith('\n')) parts.push('\n')
  }
  const add = (node: Node): void => {
    if (!(node instanceof Element)) {
      if (node instanceof Text && node.data && isSeen(node)) parts.push(node.data)
    } else if (node.localName === 'br') parts.push('\n')
    else {
      const isLine = node.matches(LINES)
      if (isLine) endLine()
      const start = parts.length
      for (const child of node.childNodes) add(child)
      if (isLine && parts.length === start) parts.push('\n')
      else if (isLine) endLine()
    }
  }
  for (const node of nodes) add(node)
  return parts.join('')
}
