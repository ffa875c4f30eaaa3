import type { Messages, MessageValue, Page } from 'shell'
import { t } from '../i18n'
import type { Preference } from '.'

export function registerPreferenceRequests(messages: Messages, preferences: Preference): void {
  const store = (sender: Page, patch: unknown) => {
    if (preferences.setItems(patch).status === 'failed') tellRefusal(sender, preferences.getAll())
  }
  messages.on('lv::ask-for-user-preference', (sender) => {
    sender.push('lv::user-preference', preferences.getAll())
  })
  messages.on('lv::set-user-preference', store)
  if (preferences.problem) {
    const stopTelling = messages.on('lv::window-initialized', (sender) => {
      stopTelling()
      notify(sender, 'warning', preferences.problem ?? '')
    })
  }
  messages.on('lv::cmd-toggle-autosave', (sender) => {
    store(sender, { autoSave: !preferences.getItem('autoSave') })
  })
}

/** The page shows what it sent; it gets the stored values back, and the user learns why they return. */
export function tellRefusal(page: Page, stored: MessageValue): void {
  page.push('lv::user-preference', stored)
  notify(page, 'error', t('preferences.general.startup.failure'))
}

function notify(page: Page, type: 'warning' | 'error', message: string): void {
  page.push('lv::show-notification', { title: t('preferences.title'), type, message })
}
