/*
 * Grows and then shrinks a long ordered list at random places, and checks that elements, numbers
 * and tree keep the same order. The caret stays in one item throughout, and typing there after
 * both phases shows that it survived the changes around it.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor, textWithCaret, treeState } from '../testing/editor'
import { seededRandom } from '../testing/seededRandom'
import { createBlock } from './base/blockTypes'
import { OrderList } from './commonMark/orderList'

let kivo: Kivo
afterEach(() => kivo.destroy())

const items = (count: number) => Array.from({ length: count }, (_, index) => `${index + 7}. item ${index}`)

function list(): OrderList {
  const first = kivo.editor.scrollPage?.find(0)
  if (!(first instanceof OrderList)) throw new Error('The document has no list')
  return first
}

/** The number that the browser draws: it counts on from the last one that it was told. */
function shownNumbers(): number[] {
  // An item without a value attribute reports 0, so it counts on from the one before: 3, 0, 0
  // reads as 3, 4, 5.
  let number = 0
  return [...list().domNode.querySelectorAll('li')].map((item) => {
    const isFirst = item === item.parentElement?.firstElementChild
    expect(item.hasAttribute('value')).toBe(isFirst || item.parentElement === list().domNode)
    number = item.value || number + 1
    return number
  })
}

test.each([190, 1000])(
  'a list of %i items stays in order and numbered as items come and go',
  async (count) => {
    kivo = openEditor(items(count).join('\n'))
    const random = seededRandom(3)
    const caretItem = list().find(95)
    // The caret stands behind "it" in "item 95", where the letters typed below must appear.
    caretItem?.firstContentInDescendant()?.setCursor(2, 2, true)
    for (const grows of [true, false]) {
      for (let round = 0; round < 180; round++) {
        const item = list().find(Math.floor(random() * list().length()))
        // In the growing phase a copy goes in before a random item, or at the end in about one
        // case of ten. In the other phase the item with the caret is spared.
        if (grows && item)
          list().insertBefore(createBlock(kivo, item.getState()) as typeof item, random() < 0.1 ? null : item)
        else if (item !== caretItem) item?.remove()
      }
      // A new start changes the number of all items at once, also of those that no edit touched.
      list().setStart(grows ? 3 : 5)
      kivo.flush()
      await Promise.resolve()
      // Far items get their elements when somebody asks for them, and their numbers soon after that.
      const elements = list().map(({ domNode }) => domNode)
      await Promise.resolve()
      expect([...list().domNode.querySelectorAll('li')]).toEqual(elements)
      expect(shownNumbers()).toEqual(list().map((_, index) => index + (grows ? 3 : 5)))
      expect(treeState(kivo)).toEqual(kivo.getState())
      await userEvent.keyboard('x')
      // The first phase leaves "itx|em 95" and the second "itxx|em 95", hence one or more x.
      expect(textWithCaret(kivo)).toMatch(/^itx+\|em 95$/)
    }
  },
)
