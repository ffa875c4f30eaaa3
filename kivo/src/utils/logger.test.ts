/*
 * Checks which messages reach the page-wide sink and that its errors stay contained.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { namespace } from './logger'

// Level and sink are module state, so they go back to their defaults after each test.
afterEach(() => {
  namespace.level('log')
  namespace.setSink()
})

test('messages up to the level reach the sink', () => {
  const sink = vi.fn()
  const log = namespace('table:')
  // Dropped, not queued: it is absent from the calls below.
  log.error('nobody listens yet')
  namespace.setSink(sink)
  log.warn('a', 1)
  log.info('too much')
  namespace.level('error')
  log.warn('too much now')
  expect(sink.mock.calls).toEqual([['warn', 'table:', 'a', 1]])
})

test('a failing sink does not fail the caller', () => {
  namespace.setSink(() => {
    throw new Error('disk full')
  })
  expect(() => namespace('a:').error('b')).not.toThrow()
})
