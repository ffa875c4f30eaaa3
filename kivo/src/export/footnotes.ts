const DEFINITION = /<div class="footnote-block" data-identifier="([^"]*)">/g
const REFERENCE = /<span class="footnote-ref" data-identifier="([^"]*)"><\/span>/g

/** Comments, and tags with their attributes: what looks like a tag inside of them is none. */
const MARKUP = /<!--[\s\S]*?-->|<(\/?)([a-z][^\s/<>'"]*)(?![^\s/<>'"])(?:"[^"]*"|'[^']*'|[^'"<>])*>/gi

/**
 * Numbers the footnotes of an exported document in the order in which the text refers to them, and gathers them at its
 * end. The HTML is the converter's; it is sanitised afterwards.
 */
export function transformFootnotes(html: string): string {
  const { body, definitions } = takeDefinitions(html)
  const notes = new Map<string, { readonly number: number; occurrences: number }>()
  const text = body.replace(REFERENCE, (_, label: string) => {
    if (!definitions.has(label)) return literalReference(label)
    const note = notes.get(label) ?? { number: notes.size + 1, occurrences: 0 }
    notes.set(label, note)
    const { number } = note
    const anchor = refAnchor(number, ++note.occurrences)
    return `<sup class="footnote-ref"><a href="#fn-${number}" id="${anchor}">${number}</a></sup>`
  })
  if (notes.size === 0) return text
  const items = [...notes].map(([label, { number, occurrences }]) => {
    const definition = unmarkReferences(definitions.get(label) ?? '')
    return `<li id="fn-${number}">${appendBackrefs(definition, number, occurrences)}</li>`
  })
  return `${text.trimEnd()}\n\n<section class="footnotes">\n<ol>\n${items.join('\n')}\n</ol>\n</section>\n`
}

/** Cuts the definitions out of the text. Of several with one label, the first counts. */
function takeDefinitions(html: string): { body: string; definitions: ReadonlyMap<string, string> } {
  const definitions = new Map<string, string>()
  let body = ''
  let position = 0
  for (const { 0: openTag, 1: label = '', index } of html.matchAll(DEFINITION)) {
    if (index < position) continue
    const start = index + openTag.length
    const end = endOfDivision(html, start)
    body += html.slice(position, index)
    position = end.behind
    while (/\s/.test(html.charAt(position))) position++
    if (!definitions.has(label)) definitions.set(label, html.slice(start, end.before))
  }
  return { body: body + html.slice(position), definitions }
}

/** Where the division ends whose content begins at `start`: at the tag that matches, or at the first if none does. */
function endOfDivision(html: string, start: number): { before: number; behind: number } {
  let first: { before: number; behind: number } | null = null
  let depth = 1
  MARKUP.lastIndex = start
  for (let tag = MARKUP.exec(html); tag; tag = MARKUP.exec(html)) {
    if (tag[2]?.toLowerCase() !== 'div') continue
    depth += tag[1] ? -1 : 1
    const end = { before: tag.index, behind: MARKUP.lastIndex }
    if (depth === 0) return end
    if (tag[1]) first ??= end
  }
  return first ?? { before: html.length, behind: html.length }
}

/** Adds links back to the text, to each place that refers to the footnote, at the end of its last paragraph. */
function appendBackrefs(definition: string, number: number, occurrences: number): string {
  const links = Array.from({ length: occurrences }, (_, index) => {
    const mark = index === 0 ? '↩' : `↩${index + 1}`
    return ` <a href="#${refAnchor(number, index + 1)}" class="footnote-backref">${mark}</a>`
  }).join('')
  const end = definition.lastIndexOf('</p>')
  return end < 0 ? definition + links : definition.slice(0, end) + links + definition.slice(end)
}

const unmarkReferences = (html: string): string =>
  html.replace(REFERENCE, (_, label: string) => literalReference(label))

/** A reference as it is written in Markdown. The label stays escaped. */
const literalReference = (label: string): string => `[^${label}]`

const refAnchor = (number: number, occurrence: number): string =>
  occurrence === 1 ? `fnref-${number}` : `fnref-${number}-${occurrence}`
