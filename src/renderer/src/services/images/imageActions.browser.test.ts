// biome-ignore-all lint/suspicious/noTemplateCurlyInString: this is how the user writes the placeholder
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { NamedBytes } from '#common/bridge/pageGlobals'
import { createDocumentState, useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import { useProjectStore } from '../../store/project'
import type { SaveResult } from '../../store/sessionActions'
import { beginPage, main } from '../../testing/fakeMain'
import { imageAction } from './imageActions'
import { beforeImageDrop } from './imageDrop'

/**
 * `dataURLToFile` makes a File named image.jpg of this, so it is stored as bytes, while a path
 * stays a string.
 */
const PASTED = 'data:image/jpeg;base64,YWJj'

type Preferences = Partial<ReturnType<typeof usePreferencesStore>['$state']>

const FOLDER: Preferences = { imageInsertAction: 'folder' }
const RELATIVE: Preferences = { ...FOLDER, imagePreferRelativeDirectory: true }

let written: string[]

beforeEach(() => {
  beginPage()
  // Refusing a folder with "link" in its path makes `store` fall back to the global folder.
  main.handlers['lv::dialog::follow-picture-folder'] = (folder: string) => !folder.includes('link')
  written = []
  Object.assign(fileUtils, {
    // An address is resolved against the document's folder too and may then end in ".png": without
    // the second condition it would count as a file.
    isImageFile: async (file: string) => file.endsWith('.png') && !file.includes('http'),
    isChildOfDirectory: (folder: string, file: string) => file.startsWith(`${folder}/`),
    ensureDir: async () => {},
    // The extension tells how an image came: "png" for a path, "jpg" for bytes.
    async copyWithContentHash(source: string | NamedBytes, folder: string) {
      written.push(path.join(folder, typeof source === 'string' ? 'hash.png' : 'hash.jpg'))
      return written.at(-1)
    },
  })
  // Paths upload, bytes are rejected, so a pasted image reaches the fallback of `imageAction`.
  vi.stubGlobal('uploader', {
    uploadImage: async ({ isPath }: { isPath: boolean }) =>
      isPath ? 'https://host/a.png' : Promise.reject(new Error('No uploader')),
  })
  vi.spyOn(useProjectStore(), 'ROOT_BASE').mockReturnValue('/root')
})

function open(pathname: string, preferences: Preferences): void {
  const usual = { imageFolderPath: '/pictures/${filename}', imageRelativeDirectoryName: 'assets' }
  Object.assign(usePreferencesStore(), usual, preferences)
  useEditorStore().UPDATE_CURRENT_FILE(createDocumentState({ pathname, filename: path.basename(pathname) }))
}

// The columns are the document, the preferences, the image, the text to write and the file stored;
// without the last, nothing may be copied. The name "a.$&" would be garbled if it were inserted as
// a replacement pattern. With the base "folder", the image goes to /root/assets, which is
// ../assets from /root/d. An existing file "p%20q.png" is written as "p%2520q.png", since its "%"
// is part of the name, while an address stays as it is.
test.each<[string, Preferences, string, string, string?]>([
  ['/root/d/a.$&.md', FOLDER, '/tmp/p.png', '/pictures/a.$&/hash.png', '/pictures/a.$&/hash.png'],
  ['', RELATIVE, PASTED, `/pictures/hash.jpg`, `/pictures/hash.jpg`],
  ['/root/d/a.md', RELATIVE, '/tmp/p.png', 'assets/hash.png', '/root/d/assets/hash.png'],
  ['/root/link/a.md', RELATIVE, '/tmp/p.png', '/pictures/a/hash.png', '/pictures/a/hash.png'],
  ['/root/d/a.md', RELATIVE, 'assets/p.png', 'assets/p.png'],
  ['/root/d/a.md', RELATIVE, 'https://host/p.png', 'https://host/p.png'],
  [
    '/root/d/a.md',
    { ...RELATIVE, imageRelativeDirectoryBase: 'folder' },
    '/p.png',
    '../assets/hash.png',
    '/root/assets/hash.png',
  ],
  ['/root/d/a.md', { imageInsertAction: 'path' }, '/tmp/p.png', '/tmp/p.png'],
  ['/root/d/a.md', { imageInsertAction: 'path' }, 'p%20q.png', 'p%2520q.png'],
  ['/root/d/a.md', { imageInsertAction: 'path' }, 'http://host/p%20q.png', 'http://host/p%20q.png'],
  ['/root/d/a.md', RELATIVE, 'assets/p%20q.png', 'assets/p%2520q.png'],
  [
    '/root/d/a.md',
    { ...RELATIVE, imageInsertAction: 'path' },
    PASTED,
    `assets/hash.jpg`,
    `/root/d/assets/hash.jpg`,
  ],
  ['/root/d/a.md', { imageInsertAction: 'upload' }, '/tmp/p.png', 'https://host/a.png'],
])('in %j with %j, %s becomes %s', async (pathname, preferences, src, expected, file) => {
  open(pathname, preferences)
  expect(await imageAction({ src })).toBe(expected)
  expect(written).toEqual(file ? [file] : [])
})

test('an image that cannot be uploaded is kept in the global folder, with a warning', async () => {
  open('/a.md', { imageInsertAction: 'upload' })
  expect(await imageAction({ src: PASTED })).toBe(`/pictures/a/hash.jpg`)
  await expect.element(page.getByText('No uploader')).toBeVisible()
})

test('an uploader that does not answer for a minute is waited for, with a notice', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Restores the timers even if the test fails before it does so itself.
  onTestFinished(() => void vi.useRealTimers())
  let answer = (_address: string) => {}
  const upload = new Promise<string>((resolve) => (answer = resolve))
  vi.stubGlobal('uploader', { uploadImage: () => upload })
  open('/a.md', { imageInsertAction: 'upload' })
  // Not awaited, since it settles only after `answer` is called. The timer is already set when the
  // call returns, so advancing by exactly the 60,000 ms of `PATIENCE` fires it.
  const stored = imageAction({ src: '/tmp/p.png' })
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  const notice = page.getByText('The uploader has not answered yet')
  await expect.element(notice).toBeVisible()
  answer('https://host/late.png')
  expect(await stored).toBe('https://host/late.png')
  // The only overdue upload has ended, so the count is back at 0 and the notice is withdrawn.
  await expect.element(notice).not.toBeInTheDocument()
})

describe('a drop into a document without a file', () => {
  test('goes on at once where no relative folder is wanted', () => {
    open('', FOLDER)
    expect(beforeImageDrop()).toBeUndefined()
  })

  // The columns are the user's choice, the result of saving and whether the drop goes on.
  // Declining to save does not stop the drop, but a save without a result does.
  test.each<[boolean, SaveResult | undefined, boolean]>([
    [false, undefined, true],
    [true, { status: 'saved', pathname: '/a.md', filename: 'a.md', savedMarkdown: '' }, true],
    [true, undefined, false],
  ])('that is to be saved first: %s, with the result %j goes on: %s', async (isWanted, result, goesOn) => {
    open('', RELATIVE)
    vi.spyOn(useEditorStore(), 'FILE_SAVE').mockResolvedValue(result)
    main.handlers['lv::dialog::save-before-image'] = () => isWanted
    // Not awaited yet: `isAsking` is set before the call returns, so a second drop meanwhile is
    // refused. Awaiting the first answer afterwards also clears the flag for the next case.
    const answer = beforeImageDrop()
    expect(await beforeImageDrop()).toBe(false)
    expect(await answer).toBe(goesOn)
  })
})
