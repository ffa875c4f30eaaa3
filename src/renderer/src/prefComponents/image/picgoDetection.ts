/*
 * Checks for a command, waits and checks again, with longer waits after failed checks. `start`
 * begins a new schedule whenever `isWanted` or the window's visibility changes, and
 * `checkAndSchedule` keeps it going by setting a timer after each check. `testPicgo` does the
 * check itself and is also returned for callers; it updates the shared `detection`, from which
 * `state` is derived.
 */
import { computed, onScopeDispose, reactive, watch } from 'vue'
import type { DetectionState } from '../common/commandDetection.vue'

const FIRST_WAIT_MS = 30_000
const LONGEST_WAIT_MS = 300_000

/**
 * Looks for the command "picgo" again and again while `isWanted` and the window can be seen, so that an installation
 * shows without a click. Ends with the calling scope.
 */
export function usePicgoDetection(isWanted: () => boolean) {
  const detection = reactive({
    exists: false,
    hasFailed: false,
    isDetecting: false,
    /** The details of the last check, for a bug report. */
    report: '',
    lastDetectionTime: null as Date | null,
    lastSuccessTime: null as Date | null,
  })
  // A check that runs but finds nothing leaves this as it is; a find sets it back to zero.
  let consecutiveFailures = 0
  /** A schedule of an earlier generation ends after its running check. */
  let generation = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const state = computed((): DetectionState => {
    // Before the first check there is no result yet, which also shows as `checking`.
    if (detection.isDetecting || !detection.lastDetectionTime) return 'checking'
    if (detection.hasFailed) return 'failed'
    return detection.exists ? 'found' : 'not-found'
  })

  async function testPicgo(): Promise<void> {
    // Set before the first await, the flag keeps two checks from overlapping. A schedule that
    // meets a running check skips its own and goes straight to the wait.
    if (detection.isDetecting) return
    const now = new Date()
    Object.assign(detection, { isDetecting: true, lastDetectionTime: now })
    const report = [
      `Detection time: ${now.toISOString()}`,
      `Platform: ${desktopBridge.process.platform || 'unknown'}`,
    ]
    try {
      if (typeof commandExists === 'undefined') throw new Error('Command detection bridge is unavailable')
      Object.assign(detection, { exists: await commandExists.exists('picgo'), hasFailed: false })
      if (detection.exists) {
        detection.lastSuccessTime = new Date()
        consecutiveFailures = 0
      }
    } catch (error) {
      // An earlier find is withdrawn, since a failed check says nothing about the command.
      Object.assign(detection, { exists: false, hasFailed: true })
      consecutiveFailures += 1
      report.push(error instanceof Error ? (error.stack ?? error.message) : String(error))
    }
    Object.assign(detection, { isDetecting: false, report: report.join('\n') })
  }

  async function checkAndSchedule(own: number): Promise<void> {
    await testPicgo()
    // While the check ran, `cancel` or `start` may have moved the generation on. Without this line
    // the old schedule would set a timer beside that of the new one.
    if (own !== generation) return
    // No failure gives 30 s, one gives 60, three give 240; four would give 480 and are cut to 300.
    const wait = Math.min(FIRST_WAIT_MS * 2 ** consecutiveFailures, LONGEST_WAIT_MS)
    timer = setTimeout(() => checkAndSchedule(own), wait)
  }

  function cancel(): void {
    // Clearing the timer stops a schedule that waits; the new generation stops one whose check is
    // still running, which no timer can reach.
    generation += 1
    clearTimeout(timer)
  }

  function start(): void {
    cancel()
    if (isWanted() && !document.hidden) void checkAndSchedule(generation)
  }

  document.addEventListener('visibilitychange', start)
  // `immediate` makes the first check, if wanted, without waiting for a change.
  watch(isWanted, start, { immediate: true })
  onScopeDispose(() => {
    cancel()
    document.removeEventListener('visibilitychange', start)
  })

  return { detection, state, testPicgo }
}
