/*
 * Checks in a browser that a double click stays with the child of the body that its first click
 * hit, whether that click opens a cover or removes one. For a cover outside the body, the second
 * click goes through to the page.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { keepClicksTogether } from './withholding'

test('the second click of a double click reaches neither what has opened nor what a dialog has uncovered', async () => {
  keepClicksTogether(window)
  const hits: string[] = []
  const cover = (name: string, onClick = () => {}): HTMLElement => {
    const made = document.body.appendChild(document.createElement('button'))
    // The buttons fill the viewport, so a press lands on the one added last.
    made.style.cssText = 'position: fixed; inset: 0'
    made.addEventListener('click', () => {
      hits.push(name)
      onClick()
    })
    return made
  }
  const page = cover('page', () => cover('dialog', () => document.body.lastElementChild?.remove()))
  await userEvent.dblClick(page)
  expect(hits).toEqual(['page'])
  await userEvent.dblClick(document.body.lastElementChild ?? page)
  expect(hits).toEqual(['page', 'dialog'])

  // A click beside a menu is one outside the body.
  const beside = cover('menu', () => beside.remove())
  document.documentElement.append(beside)
  await userEvent.dblClick(beside)
  expect(hits).toEqual(['page', 'dialog', 'menu', 'page'])
})
