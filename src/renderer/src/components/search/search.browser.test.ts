/*
 * Drives the find and replace bar in a real browser, with key presses against a mounted editor.
 * The tests open the bar through the bus, type, and read the outcome from its counter or from the
 * text of the document. The counter is polled, because what is typed is searched only after a
 * pause.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { nextTick } from 'vue'
import { emitter, subscribe } from '../../bus'
import { useLayoutStore } from '../../store/layout'
import { useListenForMainStore } from '../../store/listenForMain'
import { type EditorArea, mountEditorArea } from '../editorWithTabs/testing/editorArea'

let area: EditorArea
// 'apple' stands here three times, once in the first paragraph and twice in the second. The counts
// below rest on that.
beforeEach(async () => {
  area = await mountEditorArea('a.b apple\n\napple pie, apple\n')
})
afterEach(() => area.unmount())

/**
 * Keys go to whatever has the focus, so the tests also depend on the bar and the editor passing it
 * on rightly.
 */
const type = userEvent.keyboard
/** Where an earlier test has left it, the pointer could open something. */
const movePointerAway = () => {
  const { right, bottom } =
    window.frameElement?.getBoundingClientRect() ?? document.body.getBoundingClientRect()
  return cdp().send('Input.dispatchMouseEvent', { type: 'mouseMoved', x: right / 2, y: bottom / 2 })
}
const part = (selector: string) => document.querySelector<HTMLInputElement>(`.search-bar ${selector}`)
const counts = (text: string) => expect.poll(() => part('.search-result')?.textContent?.trim()).toBe(text)

async function ask(event: 'find' | 'replace' | 'findNext'): Promise<void> {
  emitter.emit(event)
  await nextTick()
  await nextTick()
}

test('goes round the matches, and Escape leaves the caret on the last one', async () => {
  await ask('find')
  await type('apple')
  await counts('1 / 3')
  // Each step goes on from the one before: Enter leads from 1 to 2, two more pass 3 and come round
  // to 1, and Shift with Enter goes back round to 3.
  for (const [keys, count] of [
    ['{Enter}', '2 / 3'],
    ['{Enter}{Enter}', '1 / 3'],
    ['{Shift>}{Enter}{/Shift}', '3 / 3'],
  ] as const) {
    await type(keys)
    await counts(count)
  }
  // The third match is selected when the bar closes, so 'pear' overwrites it.
  await type('{Escape}pear')
  expect(part('input')).toBe(null)
  expect(area.text()).toBe('a.b apple\n\napple pie, pear\n')
  // The query is still 'apple', of which two are left. The caret is behind both, so the next one
  // is the first.
  await ask('findNext')
  await counts('1 / 2')
})

test.each([
  ['left', 320],
  ['left', 480],
  ['right', 480],
  ['right', 1000],
])('lies above the button of an outline on the %s, %i pixels wide', async (side, width) => {
  await page.viewport(width, 500)
  const layout = useLayoutStore()
  Object.assign(layout, { outlinePosition: side, showToc: false, showSideBar: false })
  await movePointerAway()
  await ask('find')
  const isHit = (element: Element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    // What lies at the centre of a control must be the control itself or something inside it, such
    // as an icon. Anything else covers it.
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  }
  const controls = [...document.querySelectorAll('.search-bar :is(button, input)')]
  await expect.poll(() => controls.filter((control) => !isHit(control))).toEqual([])
})

test('nothing is selected while an accent is typed, which that would end, and then the match is', async () => {
  await ask('find')
  const field = part('input') ?? expect.fail()
  const selections: unknown[] = []
  onTestFinished(subscribe('searchValue', ({ opt }) => selections.push(opt.selectHighlight ?? false)))
  // The composition is begun and not ended, as while an accent is being typed. The value is set by
  // script, so the input event has to be sent as well.
  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  field.value = 'apple'
  field.dispatchEvent(new Event('input'))
  await counts('1 / 3')
  // One search has gone out, and it did not ask for a selection. Closing the bar then selects the
  // match, which 'pear' overwrites.
  expect(selections).toEqual([false])
  await type('{Escape}pear')
  expect(area.text()).toBe('a.b pear\n\napple pie, apple\n')
})

test('replaces one and all, and keeps the focus', async () => {
  await ask('replace')
  await type('apple{Tab}fig{Enter}')
  expect(area.text()).toBe('a.b fig\n\napple pie, apple\n')
  // That 's' makes 'figs' of the replacement shows that the focus stayed in the field after the
  // first Enter.
  await type('s{Control>}{Alt>}{Enter}{/Alt}{/Control}')
  expect(area.text()).toBe('a.b fig\n\nfigs pie, figs\n')
  await counts('0 / 0')
  expect(part('[aria-label="Replace All"]')?.disabled).toBe(true)
})

test('replacing all leaves nothing selected', async () => {
  await ask('replace')
  // Were the last replacement still selected, the '!' would overwrite it instead of following it.
  await type('apple{Tab}fig{Control>}{Alt>}{Enter}{/Alt}{/Control}{Escape}!')
  expect(area.text()).toBe('a.b fig!\n\nfig pie, fig\n')
})

test('Tab selects what stands in the other field', async () => {
  await ask('replace')
  // 'pie' and 'cake' are typed without clearing the fields first. If Tab did not select, they
  // would be added to 'apple' and 'fig'.
  await type('apple{Tab}fig{Shift>}{Tab}{/Shift}pie{Tab}cake{Enter}')
  expect(area.text()).toBe('a.b apple\n\napple cake, apple\n')
})

test('Escape leads back to the text from a button that has nothing left to do', async () => {
  await ask('replace')
  await type('apple{Tab}fig')
  await counts('1 / 3')
  // The button is reached by Tab and replaces all. With no match left it has nothing to do, yet
  // Escape must still work from it.
  await type('{Tab}{Enter}')
  await counts('0 / 0')
  await type('{Escape}!')
  expect(area.text()).toContain('!')
})

test('undo takes back a replacement, and what is typed in the field after that', async () => {
  const { LISTEN_FOR_EDIT, EDITOR_EDIT_ACTION } = useListenForMainStore()
  onTestFinished(LISTEN_FOR_EDIT())
  await ask('replace')
  await type('apple{Tab}fig{Enter}')
  EDITOR_EDIT_ACTION('undo')
  expect(area.text()).toBe('a.b apple\n\napple pie, apple\n')
  // The focus is still in the field, so the second undo works there and takes back 'fig' along
  // with the dot.
  await type('.')
  EDITOR_EDIT_ACTION('undo')
  expect(part('.replace-row input')?.value).toBe('')
})

// In the first case the query becomes 'applex', which is nowhere in the text. In the second, all
// 500 paragraphs change while the view is far from the first match.
test.each([
  ['a search without a hit', 'apple', 'x'],
  ['replacing all', 'line', '{Tab}row line{Control>}{Alt>}{Enter}{/Alt}{/Control}'],
])('%s leaves the view where it is', async (_, query, keys) => {
  await area.open('long', `apple\n\n${'line\n\n'.repeat(500)}`)
  await ask('replace')
  await type(query)
  await expect.poll(() => document.querySelector('.pk-highlight')?.textContent).toBe(query)
  const view = document.querySelector('.editor-component') ?? expect.fail()
  // Setting `scrollTop` sends no wheel event, so one is sent by hand to make this pass for
  // scrolling by a user.
  view.dispatchEvent(new WheelEvent('wheel', { bubbles: true }))
  view.scrollTop = 5000
  await new Promise((resolve) => setTimeout(resolve, 500))
  const topOf = (line: Element) => line.getBoundingClientRect().top
  // The first paragraph that starts more than 100 pixels down serves as a landmark: if its top
  // stays, so has the view.
  const shown = [...view.querySelectorAll('.pk-paragraph')].find((line) => topOf(line) > 100) ?? expect.fail()
  const top = topOf(shown)
  await type(keys)
  await new Promise((resolve) => setTimeout(resolve, 1000))
  expect(topOf(shown)).toBeCloseTo(top, 0)
})

test('a selection becomes the query, and a pattern that cannot work says so', async () => {
  await ask('find')
  part('.is-regex')?.click()
  // With regular expressions switched on, the selected 'a.b' must be escaped on its way into the
  // query, or its dot would match any character.
  await type('{Escape}{Shift>}{ArrowRight>3/}{/Shift}')
  await ask('replace')
  expect(part('input')?.value).toBe('a\\.b')
  await counts('1 / 1')
  // The keyboard syntax reads '[[' as one typed '[', hence the single bracket in the message.
  for (const [pattern, message] of [
    ['[[', 'Invalid regular expression "["'],
    ['x*', 'Regular expression matches empty string "x*"'],
  ]) {
    await ask('find')
    await type(`${pattern}{Tab}{Enter}`)
    expect(part('.error-msg')?.textContent).toBe(message)
  }
  // Enter in the replacement field changed nothing while the pattern was in error.
  expect(area.store.currentFile?.isSaved).toBe(true)
})

test('another tab is searched only while the bar is shown', async () => {
  await ask('find')
  await type('apple')
  await counts('1 / 3')
  await area.open('b', 'apple\n')
  await counts('1 / 1')
  await type('{Escape}')
  // Two matches are in this tab, but the count stays 0 until the bar is asked for again.
  await area.open('c', 'apple apple\n')
  await nextTick()
  expect(area.store.currentFile?.searchMatches.count).toBe(0)
  await ask('findNext')
  await counts('1 / 2')
})

test('a search that was cut short says so, and replaces nothing at once', async () => {
  const markdown = `ab\n\n${'a'.repeat(40)}\n\nab\n`
  await area.open('slow', markdown)
  await ask('replace')
  part('.is-regex')?.click()
  // On forty letters without a 'b' after them, this pattern backtracks exponentially, so the
  // search gives up. Replacing only what it had found by then would leave the job half done.
  await type('(a+)+b{Tab}{Control>}{Alt>}{Enter}{/Alt}{/Control}')
  await expect.poll(() => part('.cut-short')).not.toBe(null)
  expect(area.text()).toBe(markdown)
})
