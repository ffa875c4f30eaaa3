/*
 * Tests the image tools in a real browser: the toolbar, the resize handles, and the edit tool with
 * its path completion. The helpers open a page from Markdown in which "|" marks the cursor or the
 * ends of a selection, and bring it to a selected image or an open edit tool. The tests then act
 * by mouse and keys and compare the resulting text, often with its marks. Several change the
 * document while a drag, a file choice or a storing action is still pending.
 */
import { describe, expect, test } from 'vitest'
import { Kivo } from '../../kivo'
import { click, mouse } from '../../testing/mouse'
import { textChange } from '../../utils/textChange'
import { ToolPage } from '../testing/toolPage'
import { ImageEditTool } from '../tools'
import type { ImageEditOptions } from './imageEditTool'

/**
 * The picture is drawn here, so it loads without a network, and its natural width of 200 is what
 * the resize tests reckon from.
 */
const canvas = Object.assign(document.createElement('canvas'), { width: 200, height: 120 })
const SRC = canvas.toDataURL()
/**
 * It has an alternative text and a title, so that a test notices when a change of the address
 * loses either.
 */
const IMAGE = `![sun](${SRC} "Sun")`

/**
 * The tool is registered with its options before the page opens. The cursor starts in the first
 * paragraph, so the click on the picture really changes the selection.
 */
async function selectImage(options: ImageEditOptions = {}): Promise<ToolPage> {
  Kivo.use(ImageEditTool, options)
  const page = await ToolPage.open(`|a\n\nb ${IMAGE}`)
  await page.click('.pk-image-container img')
  return page
}

async function editImage(options?: ImageEditOptions): Promise<ToolPage> {
  const page = await selectImage(options)
  await page.click('.pk-image-toolbar .edit')
  // The toolbar has to be gone once the edit tool is open.
  expect(page.tools).toEqual(['pk-image-selector'])
  return page
}

/**
 * Takes what stands in place of the image after the change, cursor mark included where there is
 * one; the text before the change goes second.
 */
const expectImage = (page: ToolPage, image: string): Promise<void> =>
  page.expectStep(`a\n\nb ${image}`, `a\n\nb ${IMAGE}`)

describe('a selected image', () => {
  // Markdown's image syntax has no place for an alignment, so the aligned image turns into an HTML
  // tag. The deleted one leaves only the cursor.
  test.each([
    ['.center', `<img src="${SRC}" title="Sun" alt="sun" data-align="center" />`],
    ['.delete', '|'],
  ])('has the button %s', async (button, image) => {
    const page = await selectImage()
    await page.click(`.pk-image-toolbar ${button}`)
    await expectImage(page, image)
  })

  // From a width of 200: 200 - 40 = 160 at the right edge, 200 + 30 = 230 at the left, and 200 -
  // 220 = -20, which the least width raises to 50.
  test.each([
    ['right', -40, 160],
    ['left', -30, 230],
    ['right', -220, 50],
  ])('dragged at its %s edge by %i is %i wide', async (side, dx, width) => {
    const page = await selectImage()
    const handle = `.pk-transformer .${side}`
    await page.drag(handle, await page.pointAt(handle, { dx }), 'img[width]')
    // The handles have to be there again after the width is written.
    await page.find(handle)
    const written = Number(/ width="(\d+)"/.exec(page.shown)?.[1])
    // The test's frame may be scaled, which costs the pointer a pixel.
    expect(Math.abs(written - width)).toBeLessThanOrEqual(1)
    // A single undo takes the whole drag back.
    page.kivo.undo()
    expect(page.shown).toContain(IMAGE)
  })

  test.each([
    ['an undo', (kivo: Kivo) => kivo.undo(), `a\n\nb ${IMAGE}\n`],
    ['a reload', (kivo: Kivo) => kivo.replaceContent(`new\n\nb ${IMAGE} c`), `new\n\nb ${IMAGE} c\n`],
  ])('gets no width when %s comes while its handle is held', async (_, interrupt, after) => {
    const page = await ToolPage.open(`|a\n\nb ${IMAGE}`)
    // Gives the undo something to take back, namely this letter.
    await page.press('"x"')
    await page.click('.pk-image-container img')
    const [x, y] = await page.pointAt('.pk-transformer .right')
    await mouse('mouseMoved', x, y, { buttons: 0 })
    await mouse('mousePressed', x, y)
    await mouse('mouseMoved', x - 40, y)
    // Makes sure that the drag has begun to change the picture before it is interrupted.
    await page.find('img[width]')
    interrupt(page.kivo)
    // The pointer goes on and is released as if nothing had happened; neither may write a width.
    await mouse('mouseMoved', x - 60, y)
    await mouse('mouseReleased', x - 60, y)
    expect(page.kivo.getMarkdown()).toBe(after)
    // The picture on the page must have its natural width again too, not only the Markdown.
    expect((await page.find('.pk-image-container img')).offsetWidth).toBe(200)
  })
})

describe('the image edit tool', () => {
  test('writes a web address as it is, and gives the keys back', async () => {
    // The action would return another name, so the expected text shows that a web address is not
    // replaced by its result.
    const page = await editImage({ imageAction: async () => 'stored.png' })
    await page.press('"https://x.invalid/a.png" Enter')
    expect(page.kivo.hasFocus()).toBe(true)
    await expectImage(page, '![sun](https://x.invalid/a.png "Sun")|')
  })

  test('completes a path folder by folder, and has the host store the file', async () => {
    const page = await editImage({
      imageAction: async ({ src }) => `stored/${src}`,
      imagePathAutoComplete: async (src) =>
        src.includes('/') ? [{ text: 'a.png' }, { text: 'b.png' }] : [{ text: 'pics/' }],
    })
    // The first Enter takes the folder "pics/", ArrowDown and the second Enter take "b.png", and
    // the last Enter submits "pics/b.png", which the action turns into "stored/pics/b.png".
    await page.press('"p" Enter ArrowDown Enter Enter')
    await expectImage(page, '![sun](stored/pics/b.png "Sun")|')
  })

  test('writes the path that was typed, though a file has a similar name', async () => {
    const page = await editImage({ imagePathAutoComplete: async () => [{ text: 'newt.png' }] })
    // "new" fits the offered "newt.png", which becomes active. With ".png" added it fits no more,
    // and Enter must submit the field's own text.
    await page.press('"new"')
    await page.find('.pk-image-picker-wrapper .active')
    await page.press('".png" Enter')
    await expectImage(page, '![sun](new.png "Sun")|')
  })

  // The offered text equals the typed one, so the picker marks no item and leaves Enter to the
  // field.
  test('writes a complete path at the first Enter, though its file is offered', async () => {
    const page = await editImage({ imagePathAutoComplete: async () => [{ text: 'new.png' }] })
    await page.press('"new.png"')
    await page.find('.pk-image-picker-wrapper .item')
    await page.press('Enter')
    await expectImage(page, '![sun](new.png "Sun")|')
  })

  test('leaves a picture where it is when only its words change, also by the key of a button', async () => {
    const page = await editImage({ imageAction: async () => 'stored.png' })
    await page.click('.pk-image-selector .mode')
    await page.click('.pk-image-selector .alt')
    // The three Tabs lead from the text field to a button, which Enter then presses. "stored.png"
    // must not appear, since the address is unchanged.
    await page.press('Control+a "moon" Tab Tab Tab Enter')
    await expectImage(page, `${IMAGE.replace('sun', 'moon')}|`)
  })

  test('says at once that a file is missing', async () => {
    const page = await editImage({ imageAction: async ({ src }) => src })
    await page.press('"new.png" Enter')
    await page.find('.pk-image-fail')
  })

  test('leaves no placeholder when storing fails, even for a reader', async () => {
    // Becomes the reject function once the action is called, so the test decides when storing
    // fails.
    let fail = (): void => {}
    const page = await editImage({ imageAction: () => new Promise((_, reject) => (fail = reject)) })
    await page.press('"b.png" Enter')
    expect(page.shown).toContain('![loading-')
    // The editor turns read-only while the placeholder is in the text. The placeholder must still
    // give way to the typed path.
    page.kivo.setReadOnly(true)
    fail()
    await expect.poll(() => page.kivo.getMarkdown()).toBe('a\n\nb ![sun](b.png "Sun")\n')
  })

  // A cursor in text, a cursor behind an image, and a selection, which the "x" typed at the end
  // replaces.
  test.each([
    ['a |', 'a x|'],
    [`${IMAGE}|`, `${IMAGE}x|`],
    ['a |b| c', 'a x| c'],
  ])('has the keys on either tab, and leaves %j as it was when it is given up', async (before, after) => {
    const page = await ToolPage.open(before)
    for (const tab of [1, 0]) {
      page.kivo.format('image')
      await page.find('.pk-image-selector button')
      await page.press('"y"')
      await page.click('.pk-image-selector [role="tab"]', { index: tab })
      await page.press('Escape')
      // The text is compared with its marks, so giving up must also bring the cursor or selection
      // back.
      expect(page.shown).toBe(before)
    }
    page.kivo.format('image')
    await page.find('.pk-image-selector .select')
    await page.press('"y" Escape "x"')
    expect(page.shown).toBe(after)
  })

  // Both clicks put the cursor at the end of a paragraph. The selected "b" must stay as plain
  // text, and the tool must close.
  test.each([
    ['another paragraph', { index: 1, x: 1, dx: -1 }, 'a b c\n\nd|'],
    ['the same one', { x: 1, dx: -1 }, 'a b c|\n\nd'],
  ])('leaves the words that it was opened on to a click into %s', async (_, place, after) => {
    const page = await ToolPage.open('a |b| c\n\nd')
    page.kivo.format('image')
    await page.find('.pk-image-selector .src')
    await page.click('.pk-paragraph', place)
    expect(page.tools).toEqual([])
    expect(page.shown).toBe(after)
  })

  test('leaves the words to a reader', async () => {
    const page = await ToolPage.open('a |b| c')
    page.kivo.format('image')
    await page.find('.pk-image-selector .src')
    page.kivo.setReadOnly(true)
    expect(page.kivo.getMarkdown()).toBe('a b c\n')
  })

  // A click on a missing picture opens the edit tool directly, without the toolbar.
  test('given up on a missing picture, leaves the next letter behind it', async () => {
    const page = await ToolPage.open('|a ![](missing.png)')
    await page.find('.pk-image-fail')
    await page.click('.pk-inline-image')
    await page.find('.pk-image-selector .src')
    await page.press('Escape "x"')
    expect(page.shown).toBe('a ![](missing.png)x|')
  })

  test('has the keys after a double click on a missing picture', async () => {
    const page = await ToolPage.open('|a ![](missing.png)')
    await page.find('.pk-image-fail')
    const point = await page.pointAt('.pk-inline-image')
    // The second click arrives when the first may already have opened the tool, and must not take
    // the keys from its field.
    for (const clickCount of [1, 2]) await click(point, { clickCount })
    await page.press('"new.png" Enter')
    expect(page.shown).toContain('](new.png)')
  })

  test('that is given up leaves nothing, though the text before it has changed meanwhile', async () => {
    const page = await ToolPage.open('a |b| c')
    page.kivo.format('image')
    await page.find('.pk-image-selector .src')
    const content = page.kivo.editor.scrollPage?.firstContentInDescendant()
    // Two letters are put in before the selection, so its old offsets are off by two. The marks
    // must still enclose "b" afterwards.
    page.kivo.transact(() => content?.edit({ start: 0, end: 0, insert: 'xx' }))
    await page.press('Escape')
    expect(page.shown).toBe('xxa |b| c')
  })

  // Nothing typed leaves the image in place, "xx" moves it by two characters, and backticks at
  // both ends make it part of inline code, where the chosen file must not be written.
  test.each([
    ['is still there', '', 'b ![sun](c.png "Sun")'],
    ['has moved meanwhile', 'xx', 'xxb ![sun](c.png "Sun")'],
    ['was changed meanwhile', '`', `\`b ${IMAGE}\``],
  ])('takes a chosen file for an image that %s', async (_, typed, after) => {
    let choose = (_path: string): void => {}
    const page = await editImage({ imagePathPicker: () => new Promise((resolve) => (choose = resolve)) })
    await page.click('.pk-image-selector [role="tab"]')
    await page.click('.pk-image-selector .select')
    const content = page.kivo.editor.scrollPage?.lastContentInDescendant()
    // Only the backtick is added at the end as well, as it needs a partner to form code.
    const end = typed === '`' ? typed : ''
    if (content) page.kivo.transact(() => content.edit(textChange(content.text, typed + content.text + end)))
    choose('c.png')
    await expect.poll(() => page.tools).toEqual([])
    expect(page.kivo.getMarkdown()).toBe(`a\n\n${after}\n`)
  })
})
