/*
 * Turns four messages about updates into notices. Three only inform; an available update asks a
 * question, and the answer goes back to the main process. None is heard before `LISTEN_FOR_UPDATE`
 * is called.
 */
import { defineStore } from 'pinia'
import { subscribe } from '../bus'
import { send } from '../messages'
import { notification } from '../notification'

/** Shows how a check for updates went, and asks before anything is downloaded. */
export const useAutoUpdatesStore = defineStore('autoUpdates', () => {
  const { notify } = notification

  async function offer(message: string): Promise<void> {
    // A notice that rejects counts as a no, so an answer is sent either way.
    const needUpdate = await notify({ title: 'Update Available', message, showConfirm: true }).then(
      () => true,
      () => false,
    )
    send('lv::NEED_UPDATE', { needUpdate })
  }

  return {
    LISTEN_FOR_UPDATE() {
      subscribe('lv::UPDATE_ERROR', (message) => notify({ title: 'Update', type: 'error', message }))
      subscribe('lv::UPDATE_NOT_AVAILABLE', (message) => notify({ title: 'Update not Available', message }))
      subscribe('lv::UPDATE_DOWNLOADED', (message) =>
        notify({ title: 'Update Downloaded', type: 'info', message }),
      )
      subscribe('lv::UPDATE_AVAILABLE', offer)
    },
  }
})
