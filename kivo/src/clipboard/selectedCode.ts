import {
  isSamePosition,
  type Place,
  type Position,
  paragraph,
  type Records,
  recordAt,
  replaceAt,
} from './recordTree'

/**
 * The document with no more of a code than a cut takes out of it when the selection begins or ends in the language: from there on
 * that goes along with the code, while up to there it is the end of the text above.
 */
export function withSelectedCode(records: Records, start: Place, end: Place): Records {
  const above = end.isLanguage
    ? replaceAt(records, end.at, [paragraph(languageAt(records, end.at).slice(0, end.offset))])
    : records
  const code = start.isLanguage ? recordAt(above, start.at) : undefined
  if (code?.name !== 'code-block') return above
  const text = isSamePosition(start.at, end.at) ? code.text.slice(0, end.offset) : code.text
  const lang = code.meta.lang.slice(start.offset)
  const cut = lang || text ? Object.assign({}, code, { meta: { ...code.meta, lang }, text }) : paragraph()
  return replaceAt(above, start.at, [cut])
}

function languageAt(records: Records, at: Position): string {
  const code = recordAt(records, at)
  return code?.name === 'code-block' ? code.meta.lang : ''
}
