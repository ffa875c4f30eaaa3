/*
 * Keeps one flat record of export choices in localStorage and turns it into the options that an
 * export takes. Loading lays what was saved over the defaults, so the defaults settle which names
 * exist. The conversion then leaves out the groups whose switch is off, and builds the header and
 * the footer from their numbered kinds.
 */
import type { ExportType } from '#common/exports'
import { EXPORT_CHOICES, type ExportOptions, type HeaderFooterSpec } from '../../services/export/options'

const STORAGE_KEY = 'export-settings'

/**
 * The type of the settings is derived from these values, so a new setting needs only a line here
 * to be loaded and saved. To reach an export it must also be named in `toExportOptions`.
 */
const DEFAULT_SETTINGS = {
  htmlTitle: '',
  pageSize: 'A4',
  pageSizeWidth: 210,
  pageSizeHeight: 297,
  isLandscape: false,
  pageMarginTop: 20,
  pageMarginRight: 15,
  pageMarginBottom: 20,
  pageMarginLeft: 15,
  fontSettingsOverwrite: false,
  fontFamily: 'Default',
  fontSize: 14,
  lineHeight: 1.5,
  autoNumberingHeadings: false,
  showFrontMatter: false,
  theme: 'default',
  /** The number of the kind: none, one cell or three. */
  headerType: 0,
  headerTextLeft: '',
  headerTextCenter: '',
  headerTextRight: '',
  footerType: 0,
  footerTextLeft: '',
  footerTextCenter: '',
  footerTextRight: '',
  headerFooterCustomize: false,
  headerFooterStyled: true,
  headerFooterFontSize: 12,
  tocTitle: '',
  tocIncludeTopHeading: true,
}

export type ExportSettings = typeof DEFAULT_SETTINGS

/** The last choices, made in whichever window. */
export function loadExportSettings(): ExportSettings {
  try {
    const saved = Object.entries(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}'))
    // Only the names are checked, not the values: a saved fontSize of "14" would come back as a
    // string.
    return { ...DEFAULT_SETTINGS, ...Object.fromEntries(saved.filter(([name]) => name in DEFAULT_SETTINGS)) }
  } catch {
    // A copy, so that a caller who changes its settings leaves the defaults as they are.
    return { ...DEFAULT_SETTINGS }
  }
}

export function saveExportSettings(settings: ExportSettings): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(settings))
  } catch {
    // They still hold as long as the window lives.
  }
}

/** Settings that are switched off are left out. */
export function toExportOptions(type: ExportType, settings: ExportSettings): ExportOptions {
  // Spreading `false` adds nothing, so with `headerFooterCustomize` off these two keys are missing
  // from the result, not set to undefined.
  const { fontFamily, fontSize, lineHeight, headerFooterStyled, headerFooterFontSize } = settings
  return {
    type,
    pageSize: settings.pageSize,
    pageSizeWidth: settings.pageSizeWidth,
    pageSizeHeight: settings.pageSizeHeight,
    isLandscape: settings.isLandscape,
    pageMarginTop: settings.pageMarginTop,
    pageMarginRight: settings.pageMarginRight,
    pageMarginBottom: settings.pageMarginBottom,
    pageMarginLeft: settings.pageMarginLeft,
    autoNumberingHeadings: settings.autoNumberingHeadings,
    showFrontMatter: settings.showFrontMatter,
    theme: settings.theme === 'default' ? null : settings.theme,
    tocTitle: settings.tocTitle,
    tocIncludeTopHeading: settings.tocIncludeTopHeading,
    header: headerOrFooter(settings, 'header'),
    footer: headerOrFooter(settings, 'footer'),
    ...(EXPORT_CHOICES[type].title && { htmlTitle: settings.htmlTitle }),
    ...(settings.fontSettingsOverwrite && {
      fontFamily: fontFamily === 'Default' ? null : fontFamily,
      fontSize,
      lineHeight,
    }),
    ...(settings.headerFooterCustomize && { headerFooterStyled, headerFooterFontSize }),
  }
}

function headerOrFooter(settings: ExportSettings, part: 'header' | 'footer'): HeaderFooterSpec | undefined {
  // The name is put together: 'header' reads headerType and headerTextLeft. Both sets of fields
  // must therefore keep the same endings.
  const type = settings[`${part}Type`]
  if (type !== 1 && type !== 2) return undefined
  return {
    type,
    left: settings[`${part}TextLeft`],
    center: settings[`${part}TextCenter`],
    right: settings[`${part}TextRight`],
  }
}
