import type { NotificationHandle } from 'element-plus/es/components/notification/index'
import { h } from 'vue'
import { t } from '../i18n'

export type NotificationType = 'primary' | 'error' | 'warning' | 'info'

export interface NoticeOptions {
  readonly title?: string
  /** Text, with its line breaks. It is never read as markup. */
  readonly message?: string
  readonly type?: NotificationType
  /** In milliseconds. Without a time above 0 the notice stays until somebody closes it. */
  readonly time?: number
  /** Adds a button that confirms; closing the notice is a refusal then. */
  readonly showConfirm?: boolean
  readonly actions?: readonly { readonly label: string; onClick(): void }[]
}

const TYPE_CLASS: Readonly<Record<NotificationType, string>> = {
  primary: 'lv-primary',
  error: 'lv-error',
  warning: 'lv-warn',
  info: 'lv-info',
}

/** Above the viewer of images. */
const BASE_Z_INDEX = 10_100
const DEFAULT_TIME = 10_000

const open = new Map<string, Promise<void>>()

export const notification = {
  /**
   * Shows a notice in the corner of the window. Resolves when the user agrees, or when a notice that asks nothing closes;
   * rejects when a question is dismissed. A notice without buttons is not shown twice at a time: a failing auto-save
   * would pile them up.
   */
  notify(options: NoticeOptions): Promise<void> {
    const { title = '', message = '', type = 'primary' } = options
    if (options.showConfirm || options.actions) return show({ ...options, title, message, type })
    const key = JSON.stringify([title, message, type])
    const known = open.get(key)
    if (known) return known
    const notice = show({ ...options, title, message, type })
    const forget = () => open.delete(key)
    open.set(key, notice)
    notice.then(forget, forget)
    return notice
  },
}

async function show(options: NoticeOptions & Required<Pick<NoticeOptions, 'title' | 'type'>>): Promise<void> {
  // Most sessions never need it.
  const { ElNotification } = await import('./area')
  const { title, type, time = DEFAULT_TIME, showConfirm = false } = options
  const typeClass = TYPE_CLASS[type] ?? TYPE_CLASS.primary
  return new Promise((resolve, reject) => {
    let notice: NotificationHandle | undefined
    const confirm = () => {
      resolve()
      notice?.close()
    }
    notice = ElNotification({
      title,
      message: bodyOf(options, confirm),
      type: type in TYPE_CLASS ? type : 'primary',
      duration: Math.max(0, time),
      position: 'bottom-right',
      zIndex: BASE_Z_INDEX,
      customClass: ['lv-notification', typeClass, showConfirm && 'lv-confirm'].filter(Boolean).join(' '),
      onClick: confirm,
      onClose: () => (showConfirm ? reject(new Error('Notification dismissed')) : resolve()),
    })
  })
}

function bodyOf({ message, actions = [], showConfirm }: NoticeOptions, confirm: () => void) {
  const button = (className: string, onClick: () => void, label: string, text: string) =>
    h(
      'button',
      {
        class: `plain-button ${className}`,
        type: 'button',
        'aria-label': label,
        onClick(event: MouseEvent) {
          event.stopPropagation()
          onClick()
          confirm()
        },
      },
      text,
    )
  return h('div', { class: 'lv-notification__body' }, [
    h('div', { class: 'lv-notification__text' }, message),
    ...actions.map(({ label, onClick }) => button('lv-notification__action', onClick, label, label)),
    ...(showConfirm ? [button('confirm lv-notification__confirm', () => {}, t('common.ok'), '✓')] : []),
  ])
}
