/*
 * Checks under which conditions an image reaches the clipboard, using an in-memory clipboard made
 * anew for each test. The usual path is a ticket from `begin`, a `write` with that ticket, and a
 * look at `writes`. Several tests put a change, a newer copy or a cancellation between the two
 * steps. Others depend on how far a call gets before its first await, so the order of their lines
 * matters.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { ClipboardItem, Page } from 'shell'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ImageClipboard } from './imageClipboard'

const PNG = Buffer.from('image')
const ENCODED = Buffer.from('encoded')
const page = {} as Page
const otherPage = {} as Page

/** A clipboard whose reads and writes can be held up by `pause`. */
class TestClipboard {
  item: ClipboardItem = new Map([['text/plain', 'before']])
  writes: object[] = []
  pause: Promise<unknown> | null = null

  async read() {
    await this.pause
    return [this.item]
  }

  async encodePng(image: Uint8Array) {
    // Compares by identity, so another buffer with equal bytes would count as no image too.
    return image === PNG ? ENCODED : null
  }

  async write(item: { png?: Uint8Array; text?: string; html?: string }) {
    await this.pause
    this.writes.push(item)
    this.item = new Map([['image/png', item.png ?? '']])
  }
}

let clipboard: TestClipboard
let images: ImageClipboard
beforeEach(() => {
  clipboard = new TestClipboard()
  images = new ImageClipboard(clipboard)
})

/**
 * Tickets count up from 1, so the -1 of a refused copy matches none of them.
 */
const begin = async (owner = page) => (await images.begin(owner)) ?? -1

test('writes image, text and HTML as one item', async () => {
  const ticket = await begin()
  expect(await images.write(page, PNG, { ticket, text: 'a', html: '<b>' })).toBe(true)
  expect(clipboard.writes).toEqual([{ png: ENCODED, text: 'a', html: '<b>' }])
  expect(await images.write(page, PNG, { ticket })).toBe(false)
})

describe('writes nothing', () => {
  test.each<[string, (ticket: number) => unknown]>([
    ['when the clipboard has changed', () => (clipboard.item = new Map([['text/plain', 'after']]))],
    ['when a newer copy has begun', () => images.begin(otherPage)],
    ['when the copy was cancelled', (ticket) => images.cancel(page, ticket)],
  ])('%s', async (_, meanwhile) => {
    const ticket = await begin()
    await meanwhile(ticket)
    expect(await images.write(page, PNG, { ticket })).toBe(false)
    expect(clipboard.writes).toEqual([])
  })

  test('when the copy is cancelled while the clipboard is being read', async () => {
    const ticket = await begin()
    const written = images.write(page, PNG, { ticket })
    // `write` has only got as far as encoding here, so its later check of the ticket finds no
    // active copy.
    images.cancel(page, ticket)
    expect(await written).toBe(false)
    expect(clipboard.writes).toEqual([])
  })

  test('for another page, or for bytes that are no image', async () => {
    const ticket = await begin()
    expect(await images.write(otherPage, PNG, { ticket })).toBe(false)
    expect(await images.write(page, Buffer.from('GIF'), { ticket })).toBe(false)
    // Neither refusal uses up the ticket.
    expect(await images.write(page, PNG, { ticket })).toBe(true)
  })
})

test('the newest of two copies wins, whichever is read first', async () => {
  clipboard.pause = wait(20)
  const older = images.begin(page)
  const newer = images.begin(page)
  // Both calls take their tickets, 1 and 2, before either read ends, so the older one finds itself
  // replaced.
  expect(await Promise.all([older, newer])).toEqual([null, 2])
})

test('a copy begun during a write knows the clipboard as it is afterwards', async () => {
  const write = vi.spyOn(clipboard, 'write')
  let resume = () => {}
  clipboard.pause = new Promise<void>((resolve) => (resume = resolve))
  const first = images.write(page, PNG)
  await vi.waitFor(() => expect(write).toHaveBeenCalled(), 60_000)
  // The held write still awaits the old promise; clearing the field frees only later reads and
  // writes. `begin` waits for that write, so its fingerprint is that of the new image.
  clipboard.pause = null
  setTimeout(resume)
  const ticket = await begin()
  expect(await images.write(page, PNG, { ticket })).toBe(true)
  expect(await first).toBe(true)
})

test('a failed write does not hold up the next copy', async () => {
  const write = vi.spyOn(clipboard, 'write').mockRejectedValueOnce(new Error('busy'))
  await expect(images.write(page, PNG)).rejects.toThrow('busy')
  expect(await images.write(page, PNG, { ticket: await begin() })).toBe(true)
  expect(write).toHaveBeenCalledTimes(2)
})

test('a marker must be that of the page', async () => {
  clipboard.item = new Map([['text/html', '<p data-quirelle-copy="mine">']])
  expect(await images.begin(page, 'other')).toBeNull()
  // The refused copy has used up ticket 1.
  expect(await images.begin(page, 'mine')).toBe(2)
})
