import type { SessionMessages, SessionPushes, SessionRequests } from '../../common/applicationState/protocol'
import type { FileRecord } from '../../common/filesystem/watchRecords'
import type { Preferences } from '../../common/preferences/schema'
import type { ProjectRootsSnapshot } from '../../common/types/projectRoots'
import type { FormatType } from './bus'
import type { NotificationType } from './services/notification'
import type { UserData } from './store/preferences'

/** What the main process tells a page. Whoever hears something new adds it here. */
export interface Pushes extends Omit<SessionPushes, 'lv::show-notification'> {
  'lv::current-language'(language: string): void
  'language-changed'(language: string): void
  'lv::user-preference'(changed: Partial<Preferences & UserData>): void
  'lv::window-active-status'(state: { readonly status?: boolean }): void
  'lv::show-notification'(notice: {
    readonly title?: string
    readonly type?: NotificationType
    readonly message?: string
    readonly time?: number
  }): void
  'lv::project-roots-changed'(snapshot: ProjectRootsSnapshot): void
  'lv::update-file'(record: FileRecord): void
  'lv::toggle-view-layout-entry'(entry: string): void
  'lv::toggle-view-mode-entry'(entry: string): void
  'lv::set-view-layout'(layout: { readonly rightColumn?: string; readonly showSideBar?: boolean }): void
  'lv::show-command-palette'(): void
  'lv::new-untitled-tab'(selected?: boolean, markdown?: string): void
  'lv::editor-ask-file-save'(): void
  'lv::editor-ask-file-save-as'(): void
  'lv::editor-close-tab'(): void
  'lv::tabs-cycle-left'(): void
  'lv::tabs-cycle-right'(): void
  'lv::switch-tab-by-index'(index: number): void
  'lv::set-line-ending'(lineEnding: 'lf' | 'crlf'): void
  'lv::editor-edit-action'(action: string): void
  'lv::editor-paragraph-action'(action: { readonly type: string }): void
  'lv::editor-format-action'(action: { readonly type: FormatType }): void
  'lv::window-zoom'(factor: number): void
}

/** The main process's handler of a name promises what its reply is. */
export function request<Name extends keyof SessionRequests>(
  name: Name,
  ...values: Parameters<SessionRequests[Name]>
): Promise<ReturnType<SessionRequests[Name]>> {
  return desktopBridge.messages.invoke(name, ...values) as Promise<ReturnType<SessionRequests[Name]>>
}

export function send(name: keyof SessionMessages | `lv::${string}`, ...values: unknown[]): void {
  desktopBridge.messages.send(name, ...values)
}

/** Answers the function that ends the subscription. */
export function listen<Name extends keyof Pushes>(name: Name, listener: Pushes[Name]): () => void {
  return desktopBridge.messages.on(name, (_event, ...values) => Reflect.apply(listener, undefined, values))
}
