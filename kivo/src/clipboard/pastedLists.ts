import { textsIn } from './pastedWhiteSpace'

/** Makes lists of what other programs write in their place. */
export function restoreLists(body: Element, isFromOffice: boolean): void {
  const restored = new Set<Element>()
  for (const paragraph of body.querySelectorAll('p[style*="mso-list:"]')) restoreItem(paragraph, restored)
  for (const picture of body.querySelectorAll('li[role="checkbox"] > img:first-child')) restoreBox(picture)
  for (const list of body.querySelectorAll('ul, ol')) joinParts(list, isFromOffice)
  for (const list of body.querySelectorAll('ul > ul, ul > ol, ol > ul, ol > ol')) {
    const owner = list.previousElementSibling
    if (owner?.localName === 'li') owner.append(list)
  }
  // Word processors put the text of every item into a paragraph, which would make all their lists loose.
  const texts = isFromOffice ? 'li > p' : ':is(li[aria-level] > p, li > p[style])'
  for (const paragraph of body.querySelectorAll(`${texts}:first-child:not(:has(~ p))`))
    paragraph.replaceWith(...paragraph.childNodes)
  leaveOuterLists(body)
  restoreFirstBox(body)
}

/** What stands in a list beside its items would begin the next one. It is a title, or a line of the item above. */
export function setTextsApart(list: Element): void {
  let item: Element | null = null
  for (const part of [...list.childNodes])
    if (part instanceof Element && part.matches('li, ul, ol, :has(li)')) {
      item = part
      // Where no text follows, it is removed as an idle one.
      item.append(list.ownerDocument.createElement('br'))
    } else if (item) item.append(part)
    else list.before(part)
}

/** A word processor in the browser shows the boxes of tasks as pictures. */
function restoreBox(picture: Element): void {
  const box = picture.ownerDocument.createElement('input')
  box.type = 'checkbox'
  box.toggleAttribute('checked', picture.parentElement?.ariaChecked === 'true')
  picture.nextElementSibling?.prepend(box)
  picture.remove()
}

/** A selection that begins with the first letter of a task lacks its box. */
function restoreFirstBox(body: Element): void {
  const text = textsIn(body).find(({ data }) => data.trim())
  const item = text?.parentElement?.closest('li')
  if (item && !hasBox(item) && hasBox(item.nextElementSibling))
    item.insertAdjacentHTML('afterbegin', '<input type="checkbox">')
}

const hasBox = (item: Element | null): boolean =>
  item?.querySelector('[type="checkbox"]')?.closest('li') === item

/** With an inner item, or a line of code in an item, browsers copy all lists that it stands in. */
function leaveOuterLists(body: Element): void {
  // Where a selection goes on behind the inner items, these come to stand among the outer ones.
  for (const list of body.querySelectorAll('ul > li:first-child > ul:only-child')) {
    const item = list.parentElement
    if (item?.textContent.trim() === list.textContent.trim()) item.replaceWith(...list.children)
  }
  const text = body.textContent.trim()
  if (!text || body.querySelector('img')) return
  const parts = body.querySelectorAll('ul, ol, pre')
  const [outer, ...inner] = [...parts].filter((part) => part.textContent.trim() === text)
  const copied = inner.at(-1)?.closest('li > *')
  if (copied) outer?.replaceWith(copied)
}

/** Office programs end a list where another level begins, and go on with a new one, in as many lists as it is deep. */
function joinParts(list: Element, isFromOffice: boolean): void {
  const isSame = (next: Element) => isFromOffice && next.localName === 'ul' && list.localName === 'ul'
  for (;;) {
    const next = list.nextElementSibling
    if (!next?.matches('ul, ol') || !(next.firstElementChild?.matches('ul, ol') || isSame(next))) return
    for (let between = list.nextSibling; between !== next; between = between?.nextSibling ?? next)
      if (between?.textContent?.trim()) return
    list.append(...next.children)
    next.remove()
  }
}

/** Office programs write an item as a paragraph, with its level in the style and its mark in the text. */
function restoreItem(paragraph: Element, restored: Set<Element>): void {
  const level = Number(
    /mso-list:(?:(?!mso-list:)[^;])*\blevel(\d)/.exec(paragraph.getAttribute('style') ?? '')?.[1],
  )
  const mark = paragraph.querySelector('[style*="mso-list:Ignore"]')
  if (!level || !mark) return
  // The last part of "2.1." counts the items of this level. A letter alone is the bullet of some fonts.
  const number = /[.)]/.test(mark.textContent) && /([\da-z]+)[.)]?$/i.exec(mark.textContent.trim())?.[1]
  mark.remove()

  const { ownerDocument: page, previousElementSibling: before } = paragraph
  const name = number ? 'ol' : 'ul'
  const addList = (place: (list: Element) => void): Element => {
    const list = page.createElement(name)
    if (number && Number(number) > 1) list.setAttribute('start', number)
    restored.add(list)
    place(list)
    return list
  }
  const isContinued = before && restored.has(before) && (level > 1 || before.localName === name)
  let list = isContinued ? before : addList((top) => paragraph.before(top))
  for (let depth = 2; depth <= level && list.lastElementChild; depth++) {
    const owner: Element = list.lastElementChild
    const last = owner.lastElementChild
    const goesOn = last && restored.has(last) && (depth < level || last.localName === name)
    list = goesOn ? last : addList((nested) => owner.append(nested))
  }
  const item = page.createElement('li')
  item.append(...paragraph.childNodes)
  list.append(item)
  paragraph.remove()
}
