import { t } from '../../i18n'

const MAX_PANDOC_WARNING_LINES = 5

/** The first lines, and how many more there are. */
export function summarizePandocWarnings(warnings: string): string {
  const lines = warnings
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const left = lines.length - MAX_PANDOC_WARNING_LINES
  const kept = lines.slice(0, MAX_PANDOC_WARNING_LINES)
  return [...kept, ...(left > 0 ? [t('dialog.exportWarningMore', { count: left })] : [])].join('\n')
}
