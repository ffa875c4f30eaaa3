import { expect, test } from 'vitest'
import type { PandocTarget } from '#common/pandocFormats'
import { withoutDefinitions } from './formulaDefinitions'
import { isHarmlessFormula } from './harmlessFormula'

const goesOut = (formula: string, target: PandocTarget) =>
  isHarmlessFormula(withoutDefinitions(formula), target)

test.each([
  String.raw`\input{f}`,
  String.raw`\text{\verb|\csuse{input}{f}|}`,
  String.raw`\letcs\x{input}\x f`,
  '^^5cinput f',
  String.raw`\begin{input}{f}\end{input}`,
  String.raw`\begin{filecontents}a\end{filecontents}`,
  String.raw`\def\x{input}\begin{\x}`,
  // Whoever takes the one behind the other puts a name of its own there.
  String.raw`\newcommand\x\begin{matrix}a\end{matrix}\x{input}{f}`,
  String.raw`\def\x#1#2#3{#1{#3}}\x\begin{matrix}{input}`,
  String.raw`\let\x\begin{matrix}a\end{matrix}\x{input}{f}`,
  String.raw`\a{input}{f}`,
  String.raw`\catcode 47=0 /input f`,
  // LaTeX reads again what it writes down at a label, and in the headings of a table of contents.
  String.raw`\renewcommand\@[1][x]{y}E=mc^2\tag{\@input{f}}\label{a}`,
  String.raw`\tag{\text{\@input{f}}}`,
  String.raw`\tag{\text{a}}\label{a}`,
  String.raw`\label{\alpha}`,
  String.raw`\def\vec{^}\vec\vec5cinput{f}`,
  String.raw`x^\FF^5cinput{f}`,
  'x^%\n^5cinput{f}',
  String.raw`x^\label{a}^5cinput{f}`,
  String.raw`x^\FF^5e^5cinput{f}`,
  String.raw`{x^\FF^\\input{f}}`,
  String.raw`\text{\^\FF^69nput{f}}`,
  String.raw`\verb\,\\input{f}`,
  String.raw`\def\def\arraystretch{1}eq`,
  String.raw`\def\relax{a}\label{a}\def~{b}`,
  // It would take in what stands behind it, such as a block of code.
  String.raw`\boxed{`,
  'a}',
  String.raw`\begin{align*} a`,
  'a {% }\n',
])('a program that compiles %s would not do what its window shows', (formula) => {
  for (const target of ['latex', 'org', 'rst', 'mediawiki', 'textile'] as const)
    expect(goesOut(formula, target), target).toBe(false)
})

test.each<[PandocTarget, string]>([
  ['org', String.raw`a\) src_sh[:results raw]{ls} \(b`],
  ['rst', 'a` :raw:`b'],
  ['mediawiki', 'a</math>{{b}}<math>c'],
])('in %s no text follows from %j', (target, formula) => {
  expect(goesOut(formula, target)).toBe(false)
})

test.each([
  String.raw`\frac{-b \pm \sqrt{b^2 - 4ac}}{2a} \quad \sqrt[3]{x} \; \binom{n}{k} \cfrac{1}{1+\cfrac{1}{x}}`,
  String.raw`\sum_{i=1}^{n} i \cdot \prod_{k \ge 1} \int\limits_0^\infty e^{-x}\,\mathrm{d}x \oint_C \lim_{x\to 0}`,
  String.raw`\begin{pmatrix} a & b \\ c & d \end{pmatrix} \left[\begin{array}{c|c} 1 & 2 \\ \hline 3 & 4 \end{array}\right]`,
  String.raw`|x| = \begin{cases} x & \text{if } x \geq 0 \\ -x & \text{otherwise} \end{cases}`,
  String.raw`\begin{align*} a &= b \label{eq:x_1} \\ &\le c \tag{1'} \text{, see \eqref{eq:x_1}} \end{align*}`,
  String.raw`a \tag{$\star$}`,
  String.raw`\begin{aligned} \nabla \times \vec{E} &= -\frac{\partial \vec{B}}{\partial t} \nonumber \end{aligned}`,
  String.raw`\forall \varepsilon > 0 \; \exists \delta \in \mathbb{R} : x \mapsto f(x) \implies A \subseteq B \cup \emptyset`,
  String.raw`\hat{x} \bar{y} \tilde{z} \dot{a} \ddot{b} \overline{AB} \underbrace{a+b}_{n} \overset{!}{=} \stackrel{d}{\to}`,
  String.raw`\mathcal{L} \mathfrak{g} \mathbf{x} \boldsymbol{\theta} \operatorname{rank} \operatorname*{arg\,max} \max_x`,
  String.raw`\left\lVert x \right\rVert \langle u, v \rangle \lfloor x \rfloor \big( \Bigl[ \Bigr] \bigg\} \ldots \cdots \vdots \ddots`,
  String.raw`A \xrightarrow[b]{a} B \hookrightarrow C \Leftrightarrow D \quad \color{red} x \textcolor{blue}{y} \cancel{z} \boxed{w}`,
  String.raw`\newcommand{\norm}[1]{\left\lVert #1 \right\rVert} \norm{x}`,
  String.raw`\def\arraystretch{1.5}\begin{array}{c} a \\ b \end{array}`,
  String.raw`\psi^\ast \psi^2 = \sigma^\dagger \\ \rho^{\dagger} \text{Rôle, \^o}`,
  String.raw`50\% \& \{a, b\} \$ \# \_ \text{für $x$ und \textbf{alle}} \! \: \> \ \phantom{x} \hspace{1em} \rule{1em}{1pt}`,
])('%s goes out as it is', (formula) => {
  for (const target of ['latex', 'org', 'rst', 'mediawiki', 'textile', 'docx'] as const)
    expect(goesOut(formula, target), target).toBe(true)
})

test.each([
  [String.raw`\newcommand{\norm}[1]{\lVert #1 \rVert} \norm{x}`, String.raw` \lVert x \rVert`],
  [String.raw`\def\x#1#2{\mathbf#1\alpha}\x ab c`, String.raw`\mathbf a\alpha c`],
  [String.raw`\renewcommand{\arraystretch}{1.5} a`, String.raw`\def\arraystretch{1.5} a`],
  [String.raw`\def\x{\x\x}\x`, String.raw`\def\x{\x\x}\x`],
])('%s needs no names of its own', (formula, expected) => {
  expect(withoutDefinitions(formula)).toBe(expected)
})
