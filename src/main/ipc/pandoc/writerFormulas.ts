const EMPTY = '<mrow></mrow>'

/** What Writer shows otherwise than a formula says, mostly as "¿", and how the same is said such that it shows it. */
const REWRITES: readonly (readonly [RegExp, string])[] = [
  // It takes bars for halves of pairs, and brackets too where their partners are of another kind.
  [/<mo\b[^>]*>([|∣∥‖])<\/mo>/g, '<mtext>$1</mtext>'],
  [/<mo stretchy="false"[^>]*>([()[\]{}])<\/mo>/g, '<mtext>$1</mtext>'],
  // A star or a circle stands above the line without operands,
  [/<mo>([^<]*)<\/mo>(?=<\/m(?:sub|sup|subsup)>)/g, '<mtext>$1</mtext>'],
  [/<mi><\/mi>/g, EMPTY],
  // but a relation that begins or ends a part of a formula, as in aligned equations, needs both.
  [/(?<=<m(?:row|td|ath|style)\b[^>]*>)(?=<mo>[^+−±∓])/g, EMPTY],
  [/(?<=<mo>[^<]*<\/mo>)(?=<\/m(?:row|td|ath|style)>)/g, EMPTY],
  // It would repeat the brace before the cases of a function behind them.
  [
    /(<mrow><mo\b[^>]* form="prefix">[^<]*<\/mo><mtable>(?:(?!<\/?mtable).)*<\/mtable>)(?=<\/mrow>)/gs,
    '$1<mo stretchy="true" form="postfix"></mo>',
  ],
  // Of an operator with a name it reads the first letter.
  [/<mo>(\p{L}[\p{L} ]+)<\/mo>/gu, '<mtext>$1</mtext>'],
]

/** A formula in MathML, as it stands in an OpenDocument file. */
export const withShownSigns = (formula: string): string =>
  REWRITES.reduce((text, [sign, shown]) => text.replace(sign, shown), formula)
