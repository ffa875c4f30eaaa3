/*
 * Applies the themes in a real browser and reads back computed styles, since only these show which
 * sheet wins and whether a variable resolves.
 */
import 'kivo/style.css'
import '../styles/index.css'
import { expect, test } from 'vitest'
import { DARK_THEMES, getThemeBackgroundColor, LIGHT_THEMES } from '#common/theme'
import { DEFAULT_EDITOR_FONT_FAMILY } from '../../config'
import { addThemeStyle } from './applyTheme'

function styled(css: string, text = ''): HTMLElement {
  const element = document.body.appendChild(document.createElement('span'))
  element.style.cssText = css
  element.textContent = text
  return element
}

/**
 * Computed colours have one notation, so a hex value and a variable can be compared as strings.
 */
const colorOf = (value: string) => getComputedStyle(styled(`color: ${value}`)).color

test.each([...LIGHT_THEMES, ...DARK_THEMES].map(([, id]) => id))(
  '%s colours page and engine as its window is painted, and has a shadow for what floats',
  (theme) => {
    addThemeStyle(theme)
    const window = colorOf(getThemeBackgroundColor(theme))
    expect([colorOf('var(--editorBgColor)'), colorOf('var(--editor-bg-color)')]).toEqual([window, window])
    // A variable that is missing, or holds a colour alone, makes the declaration invalid, and the
    // computed shadow is then `none`.
    expect(getComputedStyle(styled('box-shadow: var(--float-shadow)')).boxShadow).not.toBe('none')
  },
)

test('a sheet that is loaded later does not outweigh the theme', () => {
  addThemeStyle('nord')
  // Both rules use `:root`, so document order decides: the theme's sheet is in the body, after
  // this one in the head.
  const later = document.head.appendChild(document.createElement('style'))
  later.textContent = ':root { --themeColor: red }'
  expect(colorOf('var(--themeColor)')).toBe(colorOf('#81a1c1'))
  later.remove()
})

test('blanks and digits come from the bundled font, never from one for emoji', async () => {
  const faces = await document.fonts.load('16px "Open Sans"', '1 5')
  expect(faces).not.toEqual([])
  const digits = styled(`font: 16px ${DEFAULT_EDITOR_FONT_FAMILY}`, '1 5')
  // Three glyphs of a full em each would take 48 pixels.
  expect(digits.getBoundingClientRect().width).toBeLessThan(25)
})
