/*
 * Checks which icon class a file name gets, and that the style sheet gives such a class a picture
 * that the browser can decode.
 */
import { expect, test } from 'vitest'
import { getClassByLanguage, getClassByName } from './fileIcons'

// "constructor" is a property that plain objects inherit, so a careless lookup by name would find
// something there.
test.each([
  ['notes.MD', 'markdown-icon'],
  ['notes.mdown', 'markdown-icon'],
  ['Dockerfile', 'docker-icon'],
  ['app.dockerfile', 'docker-icon'],
  ['a.test.ts', 'test-ts-icon'],
  ['zzz.zzznope', undefined],
  ['constructor', undefined],
])('the icon of %s is %s', (name, icon) => {
  expect(getClassByName(name)?.split(' ')[0]).toBe(icon)
})

test('the classes draw a picture that can be loaded', async () => {
  const icon = document.body.appendChild(document.createElement('i'))
  icon.className = getClassByLanguage('javascript') ?? ''
  const picture = new Image()
  picture.src = /url\("(.*)"\)/.exec(getComputedStyle(icon, '::before').backgroundImage)?.[1] ?? ''
  await picture.decode()
  expect([icon.classList[0], picture.src]).toEqual(['js-icon', expect.stringContaining('javascript')])
})
