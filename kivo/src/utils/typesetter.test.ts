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
  ['hundreds of accents on a letter', `a${'\u0301'.repeat(300)}`],
  ['thousands of empty cells', String.raw`\begin{matrix}${'&'.repeat(4000)}\end{matrix}`],
  ['a long text in many fonts', `${'\\mathrm{'.repeat(50)}${'x'.repeat(9000)}${'}'.repeat(50)}`],
  ['more than a page can show', `\\text{${'x'.repeat(100_000)}}`],
  ['a macro that piles up', String.raw`\def\a{\a ${'x'.repeat(5000)}}\a`],
])('a formula with %s is refused', async (_, formula) => {
  await expect(typeset(formula)).rejects.toThrow('The formula is too large')
})

test.each([
  [
    'macros and columns',
    String.raw`\def\n{2}\def\sq#1{#1\cdot#1}\begin{alignedat}{\n}a&=\sq{b}\end{alignedat}`,
  ],
  ['a table of 30 by 30', String.raw`\begin{matrix}${`${'x^2&'.repeat(29)}y\\\\`.repeat(30)}\end{matrix}`],
  ['a letter with three accents', 'a\u0301\u0302\u0303'],
])('%s in a formula are typeset', async (_, formula) => {
  expect(await typeset(formula)).toContain('katex-html')
})

test('no accent of a letter is drawn as a command', async () => {
  expect(await typeset('áàâäãāăåȧčçő')).not.toContain('>\\')
})

test.each([
  ['defines commands anew', String.raw`\gdef\frac#1#2{x}\global\let\alpha\beta\gdef a{b}`],
  ['breaks off within a group', String.raw`{\gdef\frac#1#2{x}\def\alpha{b}\begin{matrix}{`],
])('a formula that %s changes nothing for the next one', async (_, formula) => {
  const next = String.raw`\frac a\alpha`
  const before = await typeset(next)
  await typeset(formula).catch(() => {})
  expect(await typeset(next)).toBe(before)
})

test.each([
  String.raw`\href{https://example.org}{x}`,
  String.raw`\url{https://example.org}`,
  String.raw`\includegraphics{https://example.org/a.png}`,
  String.raw`\htmlStyle{background:url(https://example.org)}{x}`,
  String.raw`\htmlData{a=b}{x}`,
])('%s loads nothing and leads nowhere', async (formula) => {
  const [, drawn] = (await typeset(formula)).split('</math>')
  expect(drawn).toContain('color:#cc0000')
  expect(drawn).not.toMatch(/example|data-a/)
})
