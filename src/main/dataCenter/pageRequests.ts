/*
 * Connects page messages to the `DataCenter`: pages can read all user data, store a patch, choose
 * the image folder or pick an image. A change that is not allowed or not fully stored is answered
 * with the data as it stands and the file's problem, if there is one.
 */
import type { Desktop } from 'shell'
import { IMAGE_EXTENSIONS } from '#common/filesystem/paths'
import { isPlainObject } from '#common/rules'
import { reportProblem, reportRefusal } from '../preferences/pageRequests'
import type { WindowManager } from '../windows/windowManager'
import type { DataCenter } from '.'

interface Services {
  readonly dataCenter: DataCenter
  readonly desktop: Desktop
  readonly windowManager: Pick<WindowManager, 'settingWindow'>
}

/** These run a program of the user's: a page that shows documents must not choose them. */
const runsProgram = (key: string) => key === 'currentUploader' || key === 'cliScript'

export function registerDataCenterRequests({ dataCenter, desktop, windowManager }: Services): void {
  const { dialogs, messages } = desktop
  reportProblem(messages, dataCenter)
  messages.on('lv::ask-for-user-data', (sender) => {
    sender.push('lv::user-preference', dataCenter.getAll())
  })
  messages.on('lv::set-user-data', async (sender, patch) => {
    // Without a settings window the left side is undefined, which equals no window's id, so the
    // key is refused.
    const mayStore = (key: string) =>
      !runsProgram(key) || windowManager.settingWindow?.id === sender.window.id
    // One forbidden key refuses the whole patch: `cliScript` sent with `imageFolderPath` from a
    // document window stores neither.
    const allowed = isPlainObject(patch) && Object.keys(patch).every(mayStore)
    if (!allowed || !(await dataCenter.setItems(patch)))
      reportRefusal(sender, dataCenter.getAll(), dataCenter.problem)
  })
  messages.on('lv::ask-for-modify-image-folder-path', async (sender, path?: string) => {
    const [folder] = path
      ? [path]
      : await dialogs.showOpen(sender.window, { choose: 'folder', canCreateFolder: true })
    // Without a folder nothing is stored and no refusal is sent.
    if (folder && !(await dataCenter.setItems({ imageFolderPath: folder }))) {
      reportRefusal(sender, dataCenter.getAll(), dataCenter.problem)
    }
  })
  messages.handle('lv::ask-for-image-path', async (sender) => {
    // When no file comes back, the page receives an empty string.
    const [image = ''] = await dialogs.showOpen(sender.window, {
      choose: 'file',
      filters: [{ name: 'Images', extensions: IMAGE_EXTENSIONS }],
    })
    return image
  })
}
