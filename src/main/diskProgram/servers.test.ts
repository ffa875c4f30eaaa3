/*
 * Checks that trust is learned from document paths and applied to file addresses.
 */
import { expect, test } from 'vitest'
import { isOnTrustedServer, trustServerOf } from './servers'

test('pictures come from the own disks, and from the server of a document', () => {
  // Stored in lower case, as `URL` gives the host name.
  trustServerOf('\\\\Office\\notes\\a.md')
  trustServerOf('C:\\notes\\a.md')
  const shown = ['file:///C:/a.png', 'file://office/notes/a.png', 'file://stranger/share/a.png']
  expect(shown.map(isOnTrustedServer)).toEqual([true, true, false])
})
