import { Lexer } from 'marked'

/** The library's rule for link reference definitions, with tabs wherever it takes spaces. */
export const DEFINITION = new RegExp(Lexer.rules.block.gfm.def.source.replace(/ (?=[*+])/g, '[ \\t]'))

function isBalanced(destination: string): boolean {
  let depth = 0
  for (const character of destination.replace(/\\./g, '')) {
    if (character === '(') depth++
    else if (character === ')' && --depth < 0) return false
  }
  return depth === 0
}

/** Whether a text is one link reference definition and nothing else. */
export function isReferenceDefinition(text: string): boolean {
  if (!/^ {0,3}\[/.test(text)) return false
  const [definition, , destination = ''] = DEFINITION.exec(text) ?? []
  return definition === text && (destination.startsWith('<') || isBalanced(destination))
}
