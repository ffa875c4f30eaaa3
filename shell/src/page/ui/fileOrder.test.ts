/*
 * Checks sorting, merging and filtering on plain names, without a page or a real folder.
 */
import { expect, test } from 'vitest'
import { compareFiles, listFile, merge, passesFilter } from './fileOrder'

/**
 * A trailing slash marks a folder and is taken off before the entry is made.
 */
const files = ['note 10.md', 'Étude.md', 'note 9.md', 'apple.md', 'Zoo/', 'fig.md'].map((name) =>
  listFile({ name: name.replace('/', ''), isFolder: name.endsWith('/') }),
)

test('names come in the order that people expect, folders first', () => {
  const compare = compareFiles({ column: 'name', descending: false })
  // `merge` needs both parts sorted already, just as `FileList.add` hands them over.
  const parts = [files.slice(0, 3), files.slice(3)].map((part) => part.sort(compare))
  const names = merge(parts[0] ?? [], parts[1] ?? [], compare).map((file) => file.name)
  expect(names).toEqual(['Zoo', 'apple.md', 'Étude.md', 'fig.md', 'note 9.md', 'note 10.md'])
})

test('a filter looks at the whole extension and lets folders pass', () => {
  const filter = { extensions: ['md', 'tar.gz'] }
  const passes = (name: string, isFolder = false) => passesFilter({ name, isFolder }, filter)
  // "amd" fails because the dot must match too; the folder "md" passes without any extension
  // check.
  expect([passes('a.MD'), passes('a.tar.gz'), passes('amd'), passes('md', true)]).toEqual([
    true,
    true,
    false,
    true,
  ])
})
