/*
 * Checks that control characters in a logged message reach the console as visible signs, not as
 * commands.
 */
import { expect, test, vi } from 'vitest'
import { log } from './logger'

test('a name in the log gives no orders to a terminal', () => {
  const terminal = vi.spyOn(console, 'error').mockImplementation(() => {})
  log.error('No file:', new Error('plan\x1b]0;title\x07\x9b1m.pdf').message)
  expect(terminal).toHaveBeenCalledWith('No file: plan␛]0;title␇[U+009B]1m.pdf')
})
