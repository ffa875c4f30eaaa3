/*
 * Checks when a text field reports an edit: after a pause, at once when the user leaves, or not at
 * all when the text is invalid or outdated. Each test mounts the field under a reactive owner,
 * types into it and moves a fake clock, then compares `reported`, which collects the reports in
 * order. `app` and `host` are shared with the clean-up, so each test has to call `mount` once.
 */
import '../../testing/fakeMain'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type App, createApp, h, nextTick, reactive } from 'vue'
import { flushPendingEdits } from './pendingEdits'
import TextBox from './textBox.vue'

let app: App
let host: HTMLElement
let reported: string[]

beforeEach(() => {
  vi.useFakeTimers()
  reported = []
  host = document.body.appendChild(document.createElement('div'))
})
afterEach(() => {
  app.unmount()
  host.remove()
  vi.useRealTimers()
})

function mount(own: Partial<InstanceType<typeof TextBox>['$props']> = {}) {
  // Setting `input` acts as a new value from the owner; setting `isShown` to false renders nothing
  // and so removes the field.
  const owner = reactive({ input: '', isShown: true })
  const onChange = (text: string) => reported.push(text)
  app = createApp(() => owner.isShown && h(TextBox, { ...own, input: owner.input, onChange }))
  app.mount(host)
  const field = host.querySelector('input')
  if (!field) throw new Error('There is no field')
  // Assigning `value` fires no event by itself, so the input event is sent by hand; the tick lets
  // the component render before the test goes on.
  const type = async (text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
  }
  return { field, owner, type }
}

test('an edit is reported after a pause, unless a text that breaks the pattern has followed it', async () => {
  const { field, type } = mount({ regexValidator: /^valid$/ })
  await type('valid')
  await type('invalid')
  await vi.advanceTimersByTimeAsync(2000)
  expect([reported, field.ariaInvalid]).toEqual([[], 'true'])
  // The pause is 800 ms by default: nothing is reported after 799, and the one millisecond more
  // brings the report.
  await type('valid')
  await vi.advanceTimersByTimeAsync(799)
  expect(reported).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect([reported, field.ariaInvalid]).toEqual([['valid'], 'false'])
})

test('a late validation of an earlier text is ignored', async () => {
  // `first` is found valid after 500 ms, any other text is refused at once. The approval of
  // `first` thus arrives when `second` is already in the field, and must neither report it nor
  // clear the error.
  const validate = (text: string) =>
    new Promise<boolean>((resolve) => (text === 'first' ? setTimeout(resolve, 500, true) : resolve(false)))
  const { type } = mount({ emitTime: 0, validate, errorMessage: 'No such file' })
  await type('first')
  await type('second')
  await vi.advanceTimersByTimeAsync(1000)
  expect(reported).toEqual([])
  expect(host.querySelector('[role=alert]')?.textContent).toBe('No such file')
})

test.each<[string, (box: ReturnType<typeof mount>) => unknown]>([
  ['the field is left', ({ field }) => field.dispatchEvent(new Event('change'))],
  ['the field is removed', ({ owner }) => Object.assign(owner, { isShown: false })],
  ['the window closes', flushPendingEdits],
])('an edit is reported at once, and once, when %s', async (_, leave) => {
  const box = mount({ validate: async () => true })
  await box.type('last words')
  await leave(box)
  // Moving the clock by nothing runs the promises of the asynchronous `validate` without letting
  // the 800 ms pause end. The 2000 ms after it would expose a timer that reports a second time.
  await vi.advanceTimersByTimeAsync(0)
  expect(reported).toEqual(['last words'])
  await vi.advanceTimersByTimeAsync(2000)
  expect(reported).toEqual(['last words'])
})

test('the echo of a report leaves what was typed since; another value replaces it', async () => {
  const { field, owner, type } = mount()
  await type('/home')
  await vi.advanceTimersByTimeAsync(800)
  await type('/home/ann')
  // The owner hands back `/home`, the text just reported, while `/home/ann` is still waiting. The
  // later `/srv` is no echo, so it replaces the text and the waiting edit is dropped unreported.
  owner.input = '/home'
  await vi.advanceTimersByTimeAsync(0)
  expect(field.value).toBe('/home/ann')
  owner.input = '/srv'
  await vi.advanceTimersByTimeAsync(2000)
  expect([field.value, reported]).toEqual(['/srv', ['/home']])
})
