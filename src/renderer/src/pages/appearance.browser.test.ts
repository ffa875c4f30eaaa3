/*
 * Checks in a browser what the user sees of styles, notices, language and layout. Each test starts
 * from the page that beginPage sets up, then calls the real modules and reads the result from the
 * document, from computed styles or from a store. Notices are drawn asynchronously, so their tests
 * poll the document instead of looking once.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Catalogue } from '#common/i18n'
import { addCommonStyle, addCustomStyle, addThemeStyle, setEditorWidth } from '../assets/themes/applyTheme'
import { i18n, setLanguage, t } from '../i18n'
import { notification } from '../notification'
import { useLayoutStore } from '../store/layout'
import { beginPage } from '../testing/fakeMain'

beforeEach(beginPage)

test("the user's own rules win, whichever style came last", () => {
  addCustomStyle({ customCss: 'body { color: rgb(1, 2, 3) }' })
  // The font family tries to close its rule and hide the body. The body is still displayed as a
  // block below, so the value has stayed a value.
  addCommonStyle({ codeFontSize: 14, codeFontFamily: 'x;} body { display: none' })
  addThemeStyle('dark')
  addThemeStyle('no such theme')
  setEditorWidth('80ch')
  const styles = [...document.querySelectorAll('style[id]')].map(({ id }) => id)
  expect(styles.at(-1)).toBe('custom-styles')
  expect(getComputedStyle(document.body)).toMatchObject({ color: 'rgb(1, 2, 3)', display: 'block' })
  const value = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(name)
  expect(value('--editorAreaWidth')).toBe('calc(100px + 80ch)')
  // A width with more behind the length is refused as a whole: not even its valid start, 80ch, may
  // reach the property.
  setEditorWidth('80ch} body{display:none')
  expect(value('--editorAreaWidth')).not.toContain('80ch')
  addCustomStyle({})
  expect(document.getElementById('custom-styles')).toBe(null)
})

test('a notice is text; a question that is dismissed is refused', async () => {
  const message = '<img src=x onerror="alert(1)">\nsecond line'
  const asked = notification.notify({ title: 'Sure?', message, showConfirm: true })
  const notice = await vi.waitFor(
    () => document.querySelector('.lv-notification') ?? expect.fail(),
    // The area for notices is fetched with the first one.
    10_000,
  )
  expect(notice.querySelector('img')).toBe(null)
  expect(notice.textContent).toContain(message)
  notice.querySelector<HTMLElement>('.el-notification__closeBtn')?.click()
  await expect(asked).rejects.toThrow('dismissed')
  // Both calls must return the very same promise. The second has the same title, text and type and
  // comes within half of the default 10 seconds, so it joins the open notice.
  expect(notification.notify({ message: 'Once' })).toBe(notification.notify({ message: 'Once' }))
})

test('who clicks a notice away goes on typing where they were', async () => {
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  void notification.notify({ message: 'Moved' })
  // The press on the notice would normally take the focus from the field; the notice area's
  // mousedown listener prevents that.
  await userEvent.click(page.getByText('Moved'))
  expect(document.activeElement).toBe(field)
  field.remove()
})

test('the latest notice is seen, also when it repeats one that is about to go, or many came before', async () => {
  const latest = () => [...document.querySelectorAll<HTMLElement>('.lv-notification')].at(-1)
  void notification.notify({ message: 'Again', time: 1000 })
  await vi.waitFor(() => expect(latest()?.textContent).toBe('Again'), 60_000)
  const first = latest()
  // 600 ms is more than half of the notice's 1000 ms, so the repetition closes the first notice
  // and draws a new element instead of joining it.
  await new Promise((resolve) => setTimeout(resolve, 600))
  void notification.notify({ message: 'Again', time: 1000 })
  await expect.poll(() => latest()?.textContent === 'Again' && latest() !== first).toBe(true)
  // The texts differ, so none of the twenty is taken for a repetition. The oldest have to close
  // until the top of the last one is inside the window.
  for (let count = 0; count < 20; count++) void notification.notify({ message: `Notice ${count}` })
  await expect.poll(() => latest()?.textContent).toBe('Notice 19')
  await expect.poll(() => latest()?.getBoundingClientRect().top).toBeGreaterThanOrEqual(0)
})

test('of two languages asked for at once the later one is shown', async () => {
  const loaded = new Map<string, (catalogue: Catalogue) => void>()
  // Keeps the resolver of each language, so that the test can answer in the opposite order: French
  // first, then German, which was asked for earlier.
  vi.spyOn(i18nUtils, 'loadTranslations').mockImplementation(
    (language) => new Promise((resolve) => loaded.set(language, resolve)),
  )
  const both = [setLanguage('de'), setLanguage('fr')]
  loaded.get('fr')?.({ common: { ok: 'Bien' } })
  loaded.get('de')?.({ common: { ok: 'Gut' } })
  await Promise.all(both)
  // The French catalogue given here has no word for cancel, so the English one is expected in its
  // place.
  expect([i18n.locale, t('common.ok'), t('common.cancel')]).toEqual(['fr', 'Bien', 'Cancel'])
})

test('a layout comes back as it was; only what the user changes is reported', () => {
  const layout = useLayoutStore()
  const changed = vi.fn()
  const stored = structuredClone(layout.CAPTURE_WINDOW_LAYOUT())
  const wanted = { ...stored, tabBar: { visible: true }, modes: { ...stored.modes, focus: true } }
  layout.INITIALIZE_WINDOW_LAYOUT(wanted, changed)
  expect(layout.CAPTURE_WINDOW_LAYOUT()).toEqual(wanted)
  expect(changed).not.toHaveBeenCalled()
  // A width of 1 is far too narrow: the store reports the change once but keeps the side bar wider
  // than 100.
  layout.SET_SIDE_BAR_WIDTH(1)
  expect(changed).toHaveBeenCalledOnce()
  expect(layout.sideBarWidth).toBeGreaterThan(100)
})
