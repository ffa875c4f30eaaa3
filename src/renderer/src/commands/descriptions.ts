import { commandLabelKey } from '#common/commands'
import { isMessageKey, t } from '../i18n'

/** The label of a command in the current language; the id itself for one without a key. */
export function commandDescription(id: string): string {
  const key = commandLabelKey(id)
  return isMessageKey(key) ? t(key) : id
}
