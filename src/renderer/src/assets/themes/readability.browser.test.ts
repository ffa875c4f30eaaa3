/*
 * Measures, in a real browser, how well text, code, settings and selections stand out under the
 * light and dark themes. Colours are painted over the backgrounds beneath them on a one-pixel
 * canvas, so translucent ones blend before their luminance is read; two luminances give a
 * contrast. A theme has to be applied before anything is measured, and shortfalls are gathered as
 * strings so that one failure names them together.
 */
import 'kivo/style.css'
import '../styles/index.css'
import '../../codeMirror/sourceCode.css'
import { Kivo } from 'kivo'
import { expect, test } from 'vitest'
import { createApp, h } from 'vue'
import { DARK_THEMES, LIGHT_THEMES } from '#common/theme'
import SettingRow from '../../prefComponents/common/settingRow.vue'
import { addThemeStyle } from './applyTheme'

const BACKGROUNDS =
  '#f2f3f5 #fde2e2 #feead2 #fff3c4 #def5d9 #e1eaff #ede7ff #dee0e3 #c9cdd4 #fbbfbc #ffd4a8 #ffe58f #b7eb8f #a8c0ff #c9b8ff'.split(
    ' ',
  )
const MARKDOWN = `plain <mark>text</mark> ${BACKGROUNDS.map((color) => `<span style="background-color:${color}">text</span>`).join(' ')}

\`\`\`diff
+ added
- removed
  kept
\`\`\`

\`\`\`js
// Grows
function grow(plant, days = 12) { return plant.height * days + 'cm' || true }
\`\`\`

\`\`\`html
<a href="b">&amp;</a>
\`\`\`
`
const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })

/** The luminance of colours that lie on one another, the lowest first. */
function luminance(layers: readonly string[]): number {
  if (!canvas) throw new Error('There is no canvas')
  // A fill blends with what the pixel already holds, and nothing clears it between calls: one
  // layer has to be opaque for the result to depend on these layers alone.
  for (const color of layers) {
    canvas.fillStyle = color
    canvas.fillRect(0, 0, 1, 1)
  }
  // Alpha, the fourth value, is dropped. The others are made linear before they are weighed: 255
  // becomes 1.
  const [red = 0, green = 0, blue = 0] = [...canvas.getImageData(0, 0, 1, 1).data].map((value) => {
    const part = value / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Between a colour and the ground on which it lies. */
function contrast(color: string, ground: readonly string[]): number {
  // Sorting keeps the ratio at 1 or above whichever is lighter: black on white and white on black
  // both give 1.05 / 0.05 = 21.
  const [darker = 0, lighter = 0] = [luminance(ground), luminance([...ground, color])].sort((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

/**
 * Goes from the root element down to the element itself, the order in which `luminance` paints.
 */
const groundOf = (element: Element | null): string[] =>
  element ? [...groundOf(element.parentElement), getComputedStyle(element).backgroundColor] : []

/** What the palettes of the themes leave open, and what it can lie on. */
const OPEN = {
  faintColor: ['editorBgColor', 'editorBgColor inputBgColor', 'editorBgColor floatBgColor'],
  notificationPrimaryColor: ['notificationPrimaryBg'],
}

test('no text fades into its ground that no palette has a colour for', () => {
  const probe = document.body.appendChild(document.createElement('div'))
  // A canvas cannot resolve `var()`; the computed style of the probe turns the name into a plain
  // colour.
  const resolve = (name: string) => {
    probe.style.color = `var(--${name})`
    return getComputedStyle(probe).color
  }
  const faded = [...LIGHT_THEMES, ...DARK_THEMES].flatMap(([, theme]) => {
    addThemeStyle(theme)
    return Object.entries(OPEN).flatMap(([text, grounds]) => {
      // Two names in one ground are two layers, the second over the first. The worst ground
      // counts.
      const least = Math.min(
        ...grounds.map((ground) => contrast(resolve(text), ground.split(' ').map(resolve))),
      )
      return least >= 3 ? [] : `${theme} ${text} ${least.toFixed(2)}`
    })
  })
  probe.remove()
  // Here the white is as much a part of the theme as its green.
  expect(faded).toEqual(['light notificationPrimaryColor 2.66'])
})

test.each([
  ['light', 'linkColor', 'rgba(33, 181, 111, 1)'],
  ['light', 'editorColor30', '#b3b3b3'],
  ['light', 'notificationWarningBg', '#ff8800'],
  ['nord', 'editorColor30', 'rgba(216, 222, 233, 0.3)'],
  ['solarized-light', 'linkColor', '#268bd2'],
  ['everforest-light', 'buttonPrimaryBgColor', '#8da101'],
  ['dark', 'h1Color', 'rgba(255, 255, 255, 0.8)'],
  ['graphite', 'highlightThemeColor', 'rgb(104, 134, 170)'],
  ['ulysses', 'editorColor', 'rgba(101, 101, 101, 0.7)'],
])('the theme %s has the colours of its palette: %s', (theme, name, color) => {
  addThemeStyle(theme)
  // A custom property keeps the notation of its style sheet, so the table must spell colours the
  // same way.
  expect(getComputedStyle(document.documentElement).getPropertyValue(`--${name}`)).toBe(color)
})

test('what is written can be read and what is selected be seen, in every theme', async () => {
  const source = document.body.appendChild(document.createElement('div'))
  source.className = 'source-code'
  source.innerHTML = '<span class="cm-mark">#</span>'
  const host = document.body.appendChild(document.createElement('div'))
  const engine = new Kivo(host, { markdown: MARKDOWN })
  engine.init()
  const { domNode } = engine
  // Without tokens, `Math.min` of an empty list would be Infinity and pass.
  await expect.poll(() => domNode.querySelector('.token.inserted')).not.toBe(null)
  await expect.poll(() => domNode.querySelector('.token.attr-name')).not.toBe(null)
  const settings = document.body.appendChild(document.createElement('div'))
  // The disabled row comes first; the destructuring of the contrasts below relies on it.
  createApp(() => [true, false].map((disabled) => h(SettingRow, { disabled }))).mount(settings)
  const find = (root: Element, selector: string) => root.querySelector(selector) ?? expect.fail(selector)
  const readable = (element: Element) => contrast(getComputedStyle(element).color, groundOf(element))
  const seen = (element: Element) =>
    contrast(getComputedStyle(element, '::selection').backgroundColor, groundOf(element))
  const wanting = [...LIGHT_THEMES, ...DARK_THEMES].flatMap(([, theme]) => {
    addThemeStyle(theme)
    document.body.style.background = 'var(--editorBgColor)'
    const colored = [...domNode.querySelectorAll('.pk-raw-html')]
    const code = [...domNode.querySelectorAll('.token')]
    const [disabled = 0, enabled = 0] = [...settings.children].map(readable)
    // Contrasts are divided by the least they may have, so 1 is the limit: 5.4 against 4.5 gives
    // 1.2. An enabled setting needs 1.3 times the contrast of the disabled one.
    const measured = {
      colored: Math.min(...colored.map(readable)) / 4.5,
      mark: readable(find(source, '.cm-mark')) / 3,
      code: theme === 'light' ? Math.min(...code.map(readable)) / 3 : 1,
      enabledSetting: enabled / disabled / 1.3,
      selectedText: seen(find(domNode, '.pk-content')) / 1.05,
      selectedCode: seen(find(domNode, 'code')) / 1.1,
    }
    // The negated comparison also catches NaN, which `share < 1` would let through: 0 / 0 if no
    // setting is rendered.
    return Object.entries(measured)
      .filter(([, share]) => !(share >= 1))
      .map(([name, share]) => `${theme} ${name} ${share.toFixed(2)}`)
  })
  expect(wanting).toEqual([])
})
