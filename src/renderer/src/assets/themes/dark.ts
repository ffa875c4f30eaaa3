/*
 * Builds the sheet of the dark theme from two parts: the page's colours, which are derived from a
 * palette, and the colours of code tokens. Both are made once, when the module loads, and joined
 * into one string.
 */
import { codeSheet } from './codeSheet'
import { paletteSheet } from './paletteSheet'

const white = (alpha: number) => `rgba(255, 255, 255, ${alpha})`
/**
 * Refers to a property that `paletteSheet` derives from `editorColor`, here white with an alpha of
 * 0.8.
 */
const HEADING = 'var(--editorColor80)'

/**
 * The palette keeps `editorColor` opaque because shades and contrast are computed from its hex
 * digits. The softer white that text really gets comes from the exceptions, which replace finished
 * properties and leave the derived shades as they are.
 */
const page = paletteSheet(
  {
    themeColor: '#409eff',
    highlightColor: '#66b1ff',
    selectionColor: '#66b1ff',
    selectionAlpha: 0.3,
    editorColor: '#ffffff',
    editorBgColor: '#282828',
    deleteColor: '#409eff',
    codeBlockBgColor: '#424344',
    codeBlockColor: '#f8f8f2',
    inputBgColor: '#2f3336',
    buttonBgColorHover: '#4f5051',
    buttonBgColorActive: '#333434',
    buttonPrimaryFontColor: '#ffffff',
    buttonPrimaryBgColorHover: '#5aabff',
    buttonPrimaryBgColorActive: '#2791ff',
    buttonPrimaryFocusShadow: '#181a1f',
    tableBorderColor: '#363839',
    headingColor: '#ffffff',
    h1Color: HEADING,
    h2Color: HEADING,
    h3Color: HEADING,
    h4Color: HEADING,
    h5Color: HEADING,
    h6Color: HEADING,
    blockquoteBorderColor: '#409eff',
    hrColor: '#ffffff',
    linkColor: '#409eff',
    emColor: '#66b1ff',
    listMarkerColor: '#409eff',
    sideBarBgColor: '#232323',
    itemBgColor: '#3f3f3f',
    dividerColor: '#1d1d1d',
  },
  true,
  {
    editorColor: white(0.7),
    headingColor: white(0.8),
    strongColor: white(0.8),
    blockquoteTextColor: white(0.5),
    hrColor: white(0.1),
    floatBgColor: '#3f3f3f',
  },
)

const code = codeSheet(
  {
    codeTextColor: '#f8f8f2',
    codeBackgroundColor: '#272822',
    commentColor: 'slategray',
    punctuationColor: '#f8f8f2',
    tagColor: '#f92672',
    numberColor: '#ae81ff',
    stringColor: '#a6e22e',
    operatorColor: '#e67e65',
    functionColor: '#e6db74',
    keywordColor: '#66d9ef',
    variableColor: '#fd971f',
  },
  `.token.inserted { color: #22863a; background: #f0fff4; }
.token.deleted { color: #b31d28; background: #ffeef0; }`,
)

/**
 * Although the code part comes last, the page part's `!important` background still holds for `pre`
 * and inline code.
 */
export const dark = `${page}\n${code}`
