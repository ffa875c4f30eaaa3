import { shownText } from '@quirelle/primitives'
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

interface OpenNotice {
  readonly ended: Promise<void>
  readonly since: number
  close(): void
}

/** Those without buttons. */
const open = new Map<string, OpenNotice>()
/** Those that go by themselves, the oldest first. */
const passing = new Set<NotificationHandle>()

export const notification = {
  /**
   * Shows a notice in the corner of the window. Resolves when the user agrees, or when a notice that asks nothing closes;
   * rejects when a question is dismissed. A notice without buttons is not shown twice at a time: a failing auto-save
   * would pile them up. One that is soon to go is shown anew, or nobody would see that it has come again.
   */
  notify(options: NoticeOptions): Promise<void> {
    const { title = '', message = '', type = 'primary', time = DEFAULT_TIME } = options
    const notice = { ...options, title, message, type, time }
    if (options.showConfirm || options.actions) return show(notice).ended
    const key = keyOf(notice)
    const known = open.get(key)
    if (known && (time <= 0 || performance.now() - known.since < time / 2)) return known.ended
    known?.close()
    const shown = show(notice)
    open.set(key, shown)
    void shown.ended.then(() => open.get(key) === shown && open.delete(key))
    return shown.ended
  },

  /** Takes back a notice without buttons: what it said is over. */
  withdraw({ title = '', message = '', type = 'primary' }: NoticeOptions): void {
    open.get(keyOf({ title, message, type }))?.close()
  },
}

const keyOf = ({ title, message, type }: Pick<NoticeOptions, 'title' | 'message' | 'type'>): string =>
  JSON.stringify([title, message, type])

type Notice = NoticeOptions & Required<Pick<NoticeOptions, 'title' | 'type' | 'time'>>

function show(notice: Notice): OpenNotice {
  let handle: NotificationHandle | undefined
  const ended = draw(notice, (drawn) => {
    handle = drawn
  })
  return { ended, since: performance.now(), close: () => handle?.close() }
}

async function draw(options: Notice, onDrawn: (notice: NotificationHandle) => void): Promise<void> {
  // Most sessions never need it.
  const { ElNotification } = await import('./area')
  const { title, type, time, showConfirm = false } = options
  const typeClass = TYPE_CLASS[type] ?? TYPE_CLASS.primary
  return new Promise((resolve, reject) => {
    const confirm = () => {
      resolve()
      notice.close()
    }
    const notice = ElNotification({
      title: shownText(title),
      message: bodyOf(options, confirm),
      type: type in TYPE_CLASS ? type : 'primary',
      duration: Math.max(0, time),
      position: 'bottom-right',
      zIndex: BASE_Z_INDEX,
      customClass: ['lv-notification', typeClass, showConfirm && 'lv-confirm'].filter(Boolean).join(' '),
      onClick: confirm,
      onClose() {
        passing.delete(notice)
        if (showConfirm) reject(new Error('Notification dismissed'))
        else resolve()
      },
    })
    onDrawn(notice)
    if (time > 0) passing.add(notice)
    void keepInWindow()
  })
}

/** Each notice stands above the last one. Where the latest would leave the window, the oldest make room. */
async function keepInWindow(): Promise<void> {
  for (const oldest of [...passing].slice(0, -1)) {
    const latest = [...document.querySelectorAll<HTMLElement>('.lv-notification')].at(-1)
    if (!latest || Number.parseFloat(latest.style.bottom) + latest.offsetHeight <= innerHeight) return
    oldest.close()
    await new Promise(requestAnimationFrame)
  }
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
    h('div', { class: 'lv-notification__text' }, shownText(message ?? '')),
    ...actions.map(({ label, onClick }) => button('lv-notification__action', onClick, label, label)),
    ...(showConfirm ? [button('confirm lv-notification__confirm', () => {}, t('common.ok'), '✓')] : []),
  ])
}
