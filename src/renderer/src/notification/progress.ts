import './progress.css'
import { t } from '../i18n'

let sign: HTMLElement | undefined
let running = 0

/** Shows that an export is at work until the returned function is called. A quick one ends before anything appears. */
export function showProgress(): () => void {
  running += 1
  if (!sign) {
    sign = document.createElement('div')
    sign.className = 'export-progress'
    sign.role = 'status'
    sign.textContent = t('editor.export.working')
    document.body.append(sign)
  }
  return () => {
    running -= 1
    if (running > 0) return
    sign?.remove()
    sign = undefined
  }
}
