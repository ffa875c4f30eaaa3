import type { Page } from 'playwright-core'

/** Goes to the next tab. The marks enclose all from the key to the second frame that shows the other document. */
export async function switchTab(page: Page): Promise<void> {
  const switched = page.evaluate(async () => {
    const { title } = document
    const shown = new Promise((resolve) => {
      const observer = new MutationObserver(() => document.title !== title && resolve(observer.disconnect()))
      observer.observe(document.head, { subtree: true, childList: true, characterData: true })
    })
    performance.mark('begin')
    await shown
    for (let frames = 0; frames < 2; frames += 1) await new Promise(requestAnimationFrame)
    performance.mark('end')
  })
  await page.keyboard.press('Control+Tab')
  await switched
}

/** Scrolls to a part of the document, from 0 to 1. Returns the number of the first frame that has all its text. */
export function jump(page: Page, part: number): Promise<number> {
  return page.evaluate(async (part) => {
    const view = document.querySelector('.pk-container')?.parentElement
    if (!view) throw new Error('There is no document')
    const isInWindow = (element: Element) => {
      const { top, bottom } = element.getBoundingClientRect()
      return bottom > 0 && top < innerHeight
    }
    const isShown = (group: Element) =>
      group.firstElementChild?.checkVisibility({ contentVisibilityAuto: true })
    const painted = () =>
      new Promise((resolve) =>
        requestAnimationFrame(() => scheduler.postTask(() => resolve(null), { priority: 'user-blocking' })),
      )
    const bundles = [...(view.querySelector('.pk-container')?.children ?? [])]
    performance.mark('begin')
    view.scrollTop = part * view.scrollHeight
    for (let frame = 1; ; frame += 1) {
      await painted()
      // Measuring all groups would be most of the time.
      const groups = bundles.filter(isInWindow).flatMap(({ children }) => [...children].filter(isInWindow))
      if (groups.length === 0 || !groups.every(isShown)) continue
      performance.mark('end')
      return frame
    }
  }, part)
}
