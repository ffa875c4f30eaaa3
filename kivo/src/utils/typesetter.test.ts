import { expect, test } from 'vitest'
import { limitedMacros, loadTypesetter } from './typesetter'

const typeset = async (formula: string) =>
  (await loadTypesetter()).renderToString(formula, { displayMode: true, macros: limitedMacros() })

test.each([
  ['many columns', String.raw`\begin{alignat*}{100}a\end{alignat*}`],
  ['columns in a macro', String.raw`\def\n{1e6}\begin{alignedat}{\n}a\end{alignedat}`],
  ['a name in a macro', String.raw`\def\e{at}\begin{aligned\e}{999999}a\end{aligned\e}`],
  ['an argument that multiplies', String.raw`\def\a#1{\a{${'#1'.repeat(200)}}}\a x`],
  ['hundreds of levels', `${'\\frac{'.repeat(400)}a${'}b'.repeat(400)}`],
  ['a macro that piles up', String.raw`\def\a{\a ${'x'.repeat(5000)}}\a`],
])('a formula with %s is refused', async (_, formula) => {
  await expect(typeset(formula)).rejects.toThrow('The formula is too large')
})

test('macros and columns in moderation are typeset', async () => {
  const formula = String.raw`\def\n{2}\def\sq#1{#1\cdot#1}\begin{alignedat}{\n}a&=\sq{b}\end{alignedat}`
  expect(await typeset(formula)).toContain('mtable')
})
