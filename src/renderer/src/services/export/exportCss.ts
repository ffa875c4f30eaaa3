/*
 * Turns the user's export options into one string of CSS. `getCssForOptions` joins the rules so
 * that later ones override earlier ones: heading numbers, front matter, the theme, then the chosen
 * font and sizes. For types that go on paper, `onPaper` wraps them in a print media query with the
 * page margins.
 */
import academic from '../../assets/themes/export/academic.css?raw'
import liber from '../../assets/themes/export/liber.css?raw'
import shared from '../../assets/themes/export/shared.css?raw'
import { EXPORT_CHOICES, type ExportOptions, userThemesFolder } from './options'

/**
 * `shared` comes first, so that a theme can override it.
 */
const THEMES = new Map([
  ['academic', shared + academic],
  ['liber', shared + liber],
])

/** Their faces cover nothing but musical and mathematical signs. */
const NOTATION_FONT_FAMILIES = '"Noto Music","Noto Sans Math"'
/** The generic family stands before the emoji fonts, which have digits and a space too. */
const FALLBACK_FONT_FAMILIES =
  '"Open Sans","Segoe UI","Helvetica Neue",Helvetica,Arial,sans-serif,"Apple Color Emoji","Segoe UI Emoji"'

const NUMBERED = ['h2', 'h3', 'h4', 'h5', 'h6']

/**
 * A heading restarts the counter one level below it. `slice(1)` shifts the list by one, so index 0
 * yields `h2{counter-reset:h3}`.
 */
const HEADING_NUMBERS = [
  // The formulas count there, too.
  'body{counter-reset:h2 katexEqnNo mmlEqnNo}',
  ...NUMBERED.slice(1).map((heading, index) => `${NUMBERED[index]}{counter-reset:${heading}}`),
  ...NUMBERED.map((heading, index) => {
    // An `h4` has index 2 and takes the counters of `h2`, `h3` and `h4`, which reads as "1.2.3. ".
    const counters = NUMBERED.slice(0, index + 1).map((level) => `counter(${level})`)
    return `${heading}:not(.nocount)::before{counter-increment:${heading};content:${counters.join('"."')}". "}`
  }),
].join('\n')

/** The style sheet for what the user has chosen. Of two rules the later one wins. */
export async function getCssForOptions(options: ExportOptions): Promise<string> {
  const { fontFamily, fontSize, lineHeight, headerFooterFontSize } = options
  // `JSON.stringify` quotes the name and escapes quotes within it: `A"b` becomes `"A\"b"`, which
  // CSS reads as the same name.
  const family =
    fontFamily &&
    `font-family:${NOTATION_FONT_FAMILIES},${JSON.stringify(fontFamily)},${FALLBACK_FONT_FAMILIES};`
  const rules = lines(
    options.autoNumberingHeadings && HEADING_NUMBERS,
    !options.showFrontMatter && 'pre.front-matter{display:none!important}',
    options.theme && (await readTheme(options.theme)),
    `.markdown-body{${lines(family, fontSize && `font-size:${fontSize}px;`, lineHeight && `line-height:${lineHeight};`)}}`,
    headerFooterFontSize &&
      `:is(.page-header,.page-footer-fake,.page-footer) .hf-container{font-size: ${headerFooterFontSize}px}`,
  )
  // Header and footer stand outside `.markdown-body`, so they need the font family in a rule of
  // their own.
  return lines(
    family && `.hf-container{${family}}`,
    EXPORT_CHOICES[options.type].paper ? onPaper(options, rules) : rules,
  )
}

/**
 * Drops whatever is falsy: an option that is off, an empty theme, and also a size of 0.
 */
const lines = (...parts: readonly unknown[]): string => parts.filter(Boolean).join('\n')

function onPaper(options: ExportOptions, rules: string): string {
  // In the order of the CSS shorthand: 20, 15, 10 and 5 become `20mm 15mm 10mm 5mm`.
  const margins = [
    options.pageMarginTop,
    options.pageMarginRight,
    options.pageMarginBottom,
    options.pageMarginLeft,
  ]
  return lines(
    '@media print{',
    `@page{margin:${margins.map((margin) => `${margin}mm`).join(' ')}}`,
    'h1,h2,h3,h4,h5,h6{break-after:avoid;break-inside:avoid}',
    rules,
    '}',
  )
}

/** A theme that is gone leaves the usual look. */
async function readTheme(name: string): Promise<string> {
  const builtIn = THEMES.get(name)
  if (builtIn) return builtIn
  const file = path.join(userThemesFolder(), name)
  // A file that is there but cannot be read counts as gone, too.
  return (await fileUtils.isFile(file)) ? fileUtils.readFile(file, 'utf8').catch(() => '') : ''
}
