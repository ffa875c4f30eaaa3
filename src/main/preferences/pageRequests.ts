import type { Messages, Page } from 'shell'
import type { Preferences } from '#common/preferences/schema'
import type { UserData } from '#common/types/userData'
import { t } from '../i18n'
import type { Preference } from '.'

export function registerPreferenceRequests(messages: Messages, preferences: Preference): void {
  const store = (sender: Page, patch: unknown) => {
    if (preferences.setItems(patch).status === 'persisted') return
    reportRefusal(sender, preferences.getAll(), preferences.problem)
  }
  messages.on('lv::ask-for-user-preference', (sender) => {
    sender.push('lv::user-preference', preferences.getAll())
  })
  messages.on('lv::set-user-preference', store)
  reportProblem(messages, preferences)
  messages.on('lv::cmd-toggle-autosave', (sender) => {
    store(sender, { autoSave: !preferences.getItem('autoSave') })
  })
}

/** Tells the user in the first window why the file of some settings cannot be used. */
export function reportProblem(messages: Messages, settings: { readonly problem: string | null }): void {
  if (!settings.problem) return
  const stopListening = messages.on('lv::window-initialized', (sender) => {
    stopListening()
    notify(sender, 'warning', settings.problem ?? '')
  })
}

/** The page shows what it sent; it gets the stored values back, and the user is told why. */
export function reportRefusal(
  page: Page,
  stored: Preferences | UserData,
  reason: string | null = null,
): void {
  page.push('lv::user-preference', stored)
  notify(page, 'error', [t('preferences.general.startup.failure'), reason].filter(Boolean).join('\n'))
}

function notify(page: Page, type: 'warning' | 'error', message: string): void {
  page.push('lv::show-notification', { title: t('preferences.title'), type, message })
}
