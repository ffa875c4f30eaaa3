/*
 * Checks what an emit does when listeners come, go or throw while it runs, and that page listeners
 * are kept apart between two centers and removed together.
 */
import { expect, test, vi } from 'vitest'
import { EventCenter } from './eventCenter'

test('an event reaches the listeners that it had when it was emitted, in their order', () => {
  const events = new EventCenter()
  const heard: string[] = []
  const leaving = () => {
    heard.push('leaving')
    // The constant is assigned further down, which is early enough: this body first runs at the
    // first emit.
    stopStaying()
    events.on('focus', () => heard.push('new'))
  }
  const staying = () => heard.push('staying')
  events.once('focus', leaving)
  const stopStaying = events.on('focus', staying)
  events.emit('focus')
  expect(heard).toEqual(['leaving', 'staying'])
  // By now `leaving` has had its one call and `staying` is removed, so this emit adds only "new".
  events.emit('focus')
  expect(heard).toEqual(['leaving', 'staying', 'new'])
})

test('a listener that throws does not silence the others; its error comes out at the end', () => {
  const events = new EventCenter()
  const other = vi.fn()
  events.on('read-only-changed', () => {
    throw new Error('first')
  })
  events.on('read-only-changed', other)
  expect(() => events.emit('read-only-changed', true)).toThrow('first')
  expect(other).toHaveBeenCalledExactlyOnceWith(true)
})

test('page listeners are attached once and end together', () => {
  const [events, others] = [new EventCenter(), new EventCenter()]
  const page = new EventTarget()
  const listener = vi.fn()
  const id = events.attachDOMEvent(page, 'click', listener)
  expect(events.attachDOMEvent(page, 'click', listener)).toBe('')
  expect(events.attachDOMEvent(page, 'click', listener, true)).not.toBe('')
  expect(others.attachDOMEvent(page, 'click', listener)).not.toBe(id)
  page.dispatchEvent(new Event('click'))
  // One click makes three calls: bubbling and capturing for `events`, bubbling for `others`. After
  // `events` detaches, the next click adds one, from `others`.
  expect(listener).toHaveBeenCalledTimes(3)
  events.detachAllDomEvents()
  page.dispatchEvent(new Event('click'))
  expect(listener).toHaveBeenCalledTimes(4)
})
