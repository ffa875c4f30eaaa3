/** The colours from which a theme is made, as #rrggbb. */
interface ThemePalette {
  /**
   * Colours that `partsOf` reads, such as this one, must be a hash and six hex digits. Those that
   * are only copied into the sheet, such as `h1Color`, may be any CSS value, for example
   * `var(--editorColor80)`.
   */
  readonly themeColor: string
  readonly highlightColor: string
  readonly selectionColor: string
  /**
   * An alpha from 0 to 1 that goes with `selectionColor`: #66b1ff with 0.3 becomes rgba(102, 177,
   * 255, 0.3).
   */
  readonly selectionAlpha: number
  readonly editorColor: string
  readonly editorBgColor: string
  readonly deleteColor: string
  /**
   * Also the ground of buttons and floating parts and, faded, of footnotes, unless a theme's
   * exceptions say otherwise.
   */
  readonly codeBlockBgColor: string
  readonly codeBlockColor: string
  readonly inputBgColor: string
  readonly buttonBgColorHover: string
  readonly buttonBgColorActive: string
  readonly buttonPrimaryFontColor: string
  readonly buttonPrimaryBgColorHover: string
  readonly buttonPrimaryBgColorActive: string
  /** The inner ring of a focused primary button. */
  readonly buttonPrimaryFocusShadow: string
  readonly tableBorderColor: string
  /**
   * Strong text takes this colour too. An exception for `headingColor` does not carry over to
   * `strongColor`, which has to be set as well.
   */
  readonly headingColor: string
  readonly h1Color: string
  readonly h2Color: string
  readonly h3Color: string
  readonly h4Color: string
  readonly h5Color: string
  readonly h6Color: string
  readonly blockquoteBorderColor: string
  readonly hrColor: string
  readonly linkColor: string
  readonly emColor: string
  readonly listMarkerColor: string
  readonly sideBarBgColor: string
  readonly itemBgColor: string
  /**
   * Goes straight into the rules for the side bar and the tabs. No custom property holds it, so
   * exceptions cannot change it.
   */
  readonly dividerColor: string
}

/**
 * Names stand without the two leading dashes, which `rootBlock` adds.
 */
type Properties = Readonly<Record<string, string>>

const BLACK = '#000000'
/**
 * The contrast at which both `fadeText` and `inkOn` are content. A higher one makes faint text
 * stronger and moves the notification colour further from the theme's.
 */
const LEAST_CONTRAST = 3.05
/**
 * Percentages: 90 gives `themeColor90` with an alpha of 0.9.
 */
const SHADES = [90, 80, 70, 60, 50, 40, 30, 20, 10]
/**
 * The names are strings because `04` would lose its zero as a number.
 */
const TEXT_SHADES: readonly (readonly [name: string, alpha: number])[] = [
  ['80', 0.8],
  ['60', 0.6],
  ['50', 0.5],
  ['40', 0.4],
  ['30', 0.3],
  ['10', 0.1],
  ['04', 0.04],
]

/** The names under which the engine reads what the page's own parts read under another. */
const ALIASES: Properties = {
  ...Object.fromEntries(
    `themeColor highlightColor selectionColor editorColor editorColor80 editorColor50 editorColor30 editorColor10
    editorColor04 editorBgColor editorAreaWidth deleteColor iconColor codeBlockBgColor codeBlockColor tableBorderColor
    inputBgColor buttonFontColor buttonBgColor buttonBorder buttonBgColorHover buttonBorderHover buttonBgColorActive
    buttonBorderActive floatBgColor floatHoverColor floatBorderColor linkColor h1Color h2Color h3Color h4Color h5Color
    h6Color blockquoteTextColor blockquoteBorderColor strongColor emColor listMarkerColor hrColor`
      .split(/\s+/)
      .map((name) => [kebabCase(name), `var(--${name})`]),
  ),
  'button-border-focus': 'var(--button-border)',
  'float-shadow':
    'rgba(15, 15, 15, 0.03) 0 0 0 1px, rgba(15, 15, 15, 0.04) 0 3px 6px, rgba(15, 15, 15, 0.05) 0 9px 24px',
}

/**
 * Digits are split off only at the end of a name: `editorColor80` becomes `editor-color-80`, but
 * `h1Color` becomes `h1-color`, not `h-1-color`.
 */
function kebabCase(name: string): string {
  return name.replace(/(?<=[a-z\d])(?=[A-Z])|(?<=[a-z])(?=\d+$)/g, '-').toLowerCase()
}

/**
 * Red, green and blue from 0 to 255, read after the hash: #409eff gives 64, 158 and 255. Short
 * hex, names and `var()` do not work here.
 */
const partsOf = (color: string) =>
  [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16))

/** A colour that lets through what is behind it. */
const fade = (color: string, alpha: number) => `rgba(${[...partsOf(color), alpha].join(', ')})`

/** Of the relative luminances that the contrast of colours is made from. */
function luminance(parts: readonly number[]): number {
  const [red = 0, green = 0, blue = 0] = parts.map((part) => {
    const share = part / 255
    // Undoes the sRGB curve, as light adds up only in linear values: 128 is about half of 255, but
    // gives only about 0.22.
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  // The weights add up to 1, so black is 0 and white is 1.
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/**
 * Blending leaves fractions, hence the rounding. Without the padding, a part below 16 would have
 * one digit and `partsOf` would read the wrong places.
 */
const hexOf = (parts: readonly number[]) =>
  `#${parts.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`

/** What is seen of a colour that lets its ground through. */
function blend(color: string, alpha: number, ground: string): string {
  const behind = partsOf(ground)
  // At alpha 0 this is the ground, at 1 the colour. White with 0.42 on a part of 66 gives 107.1 +
  // 38.28, rounded to 145.
  return hexOf(partsOf(color).map((part, index) => alpha * part + (1 - alpha) * (behind[index] ?? 0)))
}

function contrast(color: string, ground: string): number {
  // Sorting by luminance makes the order of the arguments irrelevant; the ratio runs from 1 for
  // equal colours to 21 for black and white.
  const [darker = 0, lighter = 0] = [color, ground]
    .map((each) => luminance(partsOf(each)))
    .sort((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

/** Text steps back only as far as it can still be read wherever it lies. */
function fadeText(color: string, wanted: number, grounds: readonly string[]): string {
  // The alpha rises in steps of 0.02 until the text, as blended with each ground, has enough
  // contrast on all of them. In the dark theme, white starts at 0.3 and ends at 0.42, because 0.4
  // reaches only about 3.03 on #424344. At 1 the loop ends whatever the contrast is.
  let alpha = wanted
  while (
    alpha < 1 &&
    grounds.some((ground) => contrast(blend(color, alpha, ground), ground) < LEAST_CONTRAST)
  )
    alpha = Math.min(1, Math.round(100 * alpha + 2) / 100)
  // Rounding to hundredths has kept fractions such as 0.33999999999999997 out of the sheet.
  return fade(color, alpha)
}

/** A colour gets darker beside a light one, and lighter beside a dark one, until what is written in them can be read. */
function inkOn(ground: string, color: string): string {
  // Black or white, whichever end lies away from the ground, judged by luminance and not by the
  // hex value.
  const end = luminance(partsOf(ground)) > 0.5 ? BLACK : '#ffffff'
  let ink = color
  // Each step blends from the original colour, not from the last ink, so the shares do not
  // compound. White on #409eff has a contrast of about 2.78. A share of 0.04 of black brings about
  // 3.0, still too little, and 0.08 gives #3b91eb with about 3.26. A colour with enough contrast
  // comes back unchanged.
  for (let share = 0; contrast(ink, ground) < LEAST_CONTRAST; share += 0.04) ink = blend(end, share, color)
  return ink
}

function distance(one: string, other: string): number {
  const parts = partsOf(other)
  // The straight line between two colours in RGB: 0 for equal ones, about 442 from black to white.
  return Math.hypot(...partsOf(one).map((part, index) => part - (parts[index] ?? 0)))
}

/**
 * The style sheet of a theme. What it looks like follows from the palette and from its being dark or light; `exceptions`
 * are properties that the theme sets otherwise.
 */
export function paletteSheet(palette: ThemePalette, isDark: boolean, exceptions: Properties = {}): string {
  // Later spreads win: exceptions replace derived properties, but `faintColor` and
  // `notificationPrimaryBg` cannot be replaced by them. These two are computed from the palette,
  // so they do not see exceptions either.
  const properties = { ...propertiesOf(palette, isDark), ...exceptions, ...readableProperties(palette) }
  // The aliases are `var()` references, so they follow whatever value a theme's exceptions have
  // set.
  return rootBlock({ ...properties, ...ALIASES }) + rulesOf(palette, isDark) + selectedCodeRule(palette)
}

/** What the palette has no colours for: these are made such that they can be read. */
function readableProperties(palette: ThemePalette): Properties {
  const { editorColor, editorBgColor, sideBarBgColor, inputBgColor, codeBlockBgColor } = palette
  // Faint text can lie on any of these four grounds, so the one with the least contrast decides
  // its alpha.
  return {
    faintColor: fadeText(editorColor, 0.3, [editorBgColor, sideBarBgColor, inputBgColor, codeBlockBgColor]),
    notificationPrimaryBg: inkOn(palette.buttonPrimaryFontColor, palette.themeColor),
  }
}

/** Several palettes select text in the colour of their code blocks, or nearly: there, nobody would see what is selected. */
const selectedCodeRule = ({ selectionColor, codeBlockBgColor }: ThemePalette): string =>
  distance(selectionColor, codeBlockBgColor) < 24
    ? '.pk-editor pre::selection { background: color-mix(in oklab, var(--selectionColor), var(--themeColor) 15%); }\n'
    : ''

/** What a sheet that is written by hand needs beside it, so that its colours reach the engine. */
export const ENGINE_ALIASES = rootBlock(ALIASES)

/**
 * Has to stay a function declaration: `ENGINE_ALIASES` above calls it while the module loads,
 * before a constant here would have its value.
 */
function rootBlock(properties: Properties): string {
  const declarations = Object.entries(properties).map(([name, value]) => `  --${name}: ${value};`)
  return `:root {\n${declarations.join('\n')}\n}\n`
}

/**
 * Values written as `var()` follow an exception for the property they name; faded ones are fixed
 * from the palette. With an exception for `themeColor`, `focusColor` would change, but
 * `themeColor50` would not.
 */
function propertiesOf(palette: ThemePalette, isDark: boolean): Properties {
  const { codeBlockBgColor, editorColor, headingColor, themeColor } = palette
  // The dark value comes first: `pick(0.2, 0.08)` is 0.2 in a dark theme.
  const pick = (dark: number, light: number) => (isDark ? dark : light)
  const text = (alpha: number) => fade(editorColor, alpha)
  return {
    themeColor,
    ...Object.fromEntries(SHADES.map((shade) => [`themeColor${shade}`, fade(themeColor, shade / 100)])),
    highlightColor: fade(palette.highlightColor, pick(0.6, 0.3)),
    selectionColor: fade(palette.selectionColor, palette.selectionAlpha),
    editorColor,
    ...Object.fromEntries(TEXT_SHADES.map(([name, alpha]) => [`editorColor${name}`, text(alpha)])),
    editorBgColor: palette.editorBgColor,
    deleteColor: palette.deleteColor,
    iconColor: fade(editorColor, 0.56),
    codeBgColor: codeBlockBgColor,
    codeBlockBgColor,
    codeBlockColor: palette.codeBlockColor,
    footnoteBgColor: fade(codeBlockBgColor, pick(0.3, 0.5)),
    inputBgColor: palette.inputBgColor,
    focusColor: 'var(--themeColor)',
    buttonFontColor: text(pick(0.6, 0.7)),
    buttonBgColor: codeBlockBgColor,
    buttonBorder: `1px solid ${fade(BLACK, pick(0.2, 0.08))}`,
    buttonShadow: 'none',
    buttonFontColorHover: 'var(--buttonFontColor)',
    buttonBgColorHover: palette.buttonBgColorHover,
    buttonBorderHover: `1px solid ${fade(BLACK, pick(0.3, 0.12))}`,
    buttonFontColorActive: 'var(--buttonFontColor)',
    buttonBgColorActive: palette.buttonBgColorActive,
    buttonBorderActive: 'var(--buttonBorder)',
    buttonPrimaryFontColor: palette.buttonPrimaryFontColor,
    buttonPrimaryBgColor: 'var(--themeColor)',
    buttonPrimaryBorder: 'none',
    buttonPrimaryShadow: 'none',
    buttonPrimaryFontColorHover: 'var(--buttonPrimaryFontColor)',
    buttonPrimaryBgColorHover: palette.buttonPrimaryBgColorHover,
    buttonPrimaryBorderHover: 'var(--buttonPrimaryBorder)',
    buttonPrimaryFontColorActive: 'var(--buttonPrimaryFontColor)',
    buttonPrimaryBgColorActive: palette.buttonPrimaryBgColorActive,
    buttonPrimaryBorderActive: 'var(--buttonPrimaryBorder)',
    buttonPrimaryFocusBorder: 'none',
    buttonPrimaryFocusShadow: `inset 0 0 0 1px ${fade(palette.buttonPrimaryFocusShadow, 0.5)}, 0 0 0 1px var(--themeColor)`,
    tableBorderColor: palette.tableBorderColor,
    headingColor,
    h1Color: palette.h1Color,
    h2Color: palette.h2Color,
    h3Color: palette.h3Color,
    h4Color: palette.h4Color,
    h5Color: palette.h5Color,
    h6Color: palette.h6Color,
    blockquoteTextColor: text(0.6),
    blockquoteBorderColor: palette.blockquoteBorderColor,
    hrColor: palette.hrColor,
    linkColor: palette.linkColor,
    strongColor: headingColor,
    emColor: palette.emColor,
    listMarkerColor: palette.listMarkerColor,
    sideBarColor: text(pick(0.6, 0.7)),
    sideBarIconColor: 'var(--iconColor)',
    sideBarTitleColor: text(pick(0.8, 0.9)),
    sideBarTextColor: text(pick(0.4, 0.5)),
    sideBarBgColor: palette.sideBarBgColor,
    sideBarItemHoverBgColor: fade(editorColor, pick(0.03, 0.05)),
    itemBgColor: palette.itemBgColor,
    floatFontColor: text(pick(0.7, 0.8)),
    floatBgColor: codeBlockBgColor,
    floatHoverColor: fade(editorColor, pick(0.04, 0.06)),
    floatBorderColor: fade(BLACK, pick(0.05, 0.08)),
    floatShadow: fade(BLACK, pick(0.2, 0.1)),
    maskColor: fade(BLACK, pick(0.7, 0.3)),
    editorAreaWidth: '750px',
  }
}

/**
 * Adds what custom properties alone cannot say. The `!important` marks let these rules hold
 * against ordinary declarations for the same elements, even more specific ones.
 */
function rulesOf({ dividerColor, editorColor }: ThemePalette, isDark: boolean): string {
  const divider = `1px solid ${dividerColor}`
  // The tab bar and the list inside it each draw the line at their lower edge, the list's one
  // layer higher.
  const tabLine = (layer: number) =>
    `position: absolute; content: ''; border-bottom: ${divider}; bottom: 0; left: 0; right: 0; z-index: ${layer};`
  // `--floatShadow` is only a colour, so the rules add offset and blur themselves;
  // `--float-shadow` is a whole shadow, and the two cannot be exchanged.
  return `::-webkit-scrollbar { background: var(--editorBgColor); }
.pk-front-menu, .pk-float-wrapper { box-shadow: 0 4px 8px 0 var(--floatShadow) !important; }
.title-bar .frameless-titlebar-button > span > svg { fill: ${editorColor}; }
.title-bar .frameless-titlebar-minimize:hover,
.title-bar .frameless-titlebar-toggle:hover { background-color: ${fade(editorColor, isDark ? 0.05 : 0.08)}; }
.side-bar { border-right: ${divider} !important; }
.recent-files-projects a, .open-project a { box-shadow: none !important; }
.editor-tabs { box-shadow: none !important; }
.editor-tabs:after { ${tabLine(1)} }
.editor-tabs ul.tabs-container:after { ${tabLine(2)} }
.tabs-container > li, .tabs-container > li.active { background: var(--editorBgColor) !important; }
.open-project button, .recent-files-projects button { box-shadow: none !important; }
:not(pre) > code[class*='language-'], pre {
  background: var(--codeBlockBgColor) !important;
  border: none !important;
}
.pk-thematic-break:not(.pk-active)::before {
  border-top: 2px dashed var(--editorColor10) !important;
  background: none !important;
}
figure.pk-active.pk-math-block > div.pk-math-preview,
figure.pk-active.pk-diagram-block > div.pk-diagram-preview {
  box-shadow: 0 3px 8px 0 var(--floatShadow) !important;
}
`
}
