import { nextTick, watch } from 'vue'
import { type Router, useRoute } from 'vue-router'
import { type CategoryId, categoryPath } from '../router'
import { avoidsMotion } from '../util'
import { isSettingKey, preferenceDefinitions } from './registry'

const HIGHLIGHT_CLASS = 'is-search-target'
/** How long a page may take to draw a control for which it has to ask the main process. */
const REVEAL_TIMEOUT_MS = 2000

/** The id of a setting's outermost element. */
export function settingTargetId(key: string): string {
  return `setting-${key}`
}

/** Reveals the setting that the route's query names, now and after each navigation. */
export function useSettingLocation(): void {
  const route = useRoute()
  watch(
    () => route.fullPath,
    () => {
      if (typeof route.query.setting === 'string') void revealSetting(route.query.setting)
    },
    { immediate: true, flush: 'post' },
  )
}

export async function openSetting(router: Router, category: CategoryId, key: string): Promise<void> {
  const path = categoryPath(category)
  const current = router.currentRoute.value
  if (current.path === path && current.query.setting === key) await revealSetting(key)
  else await router.push({ path, query: { setting: key } })
}

/** Scrolls to a setting, focuses it and lets it flash. Does nothing when the page does not come to show it. */
async function revealSetting(key: string): Promise<void> {
  await nextTick()
  const target = findTarget(key) ?? (await waitForTarget(key))
  if (target) highlight(target)
}

function findTarget(key: string): HTMLElement | null {
  const own = document.getElementById(settingTargetId(key))
  if (own && getComputedStyle(own).display !== 'none') return own
  const fallback = isSettingKey(key) && preferenceDefinitions[key].fallback
  return fallback ? document.getElementById(settingTargetId(fallback)) : null
}

function waitForTarget(key: string): Promise<HTMLElement | null> {
  return new Promise((resolve) => {
    const finish = (target: HTMLElement | null) => {
      observer.disconnect()
      clearTimeout(timer)
      resolve(target)
    }
    const observer = new MutationObserver(() => {
      const target = findTarget(key)
      if (target) finish(target)
    })
    const timer = setTimeout(() => finish(null), REVEAL_TIMEOUT_MS)
    observer.observe(document.body, { childList: true, subtree: true })
  })
}

function highlight(target: HTMLElement): void {
  for (let element: HTMLElement | null = target; element; element = element.parentElement) {
    if (element instanceof HTMLDetailsElement) element.open = true
  }
  target.scrollIntoView({ block: 'center', behavior: avoidsMotion() ? 'instant' : 'smooth' })
  target.tabIndex = -1
  target.focus({ preventScroll: true })
  target.classList.remove(HIGHLIGHT_CLASS)
  // The animation starts again only when the browser has worked out the style without it.
  void target.offsetWidth
  requestAnimationFrame(() => target.classList.add(HIGHLIGHT_CLASS))
}
