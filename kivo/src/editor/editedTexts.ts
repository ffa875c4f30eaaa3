import type { JSONOp, JSONOpList, Key } from 'ot-json1'
import { type TextOp, type as textType } from 'ot-text-unicode'

/**
 * Edits of any number of texts, while nothing else changes, that become one operation. They need not be composed like other
 * operations, which look at all that went before: none of them moves the place of another.
 */
export class EditedTexts {
  private readonly inside = new Map<Key, EditedTexts>()
  private edit: TextOp = []

  get isEmpty(): boolean {
    return this.inside.size === 0 && this.edit.length === 0
  }

  /** Takes the operation if it edits one text and does nothing else. */
  add(operation: JSONOpList): boolean {
    const keys = operation.filter((part) => typeof part !== 'object')
    const change = operation[keys.length]
    const isLast = operation.length === keys.length + 1
    if (!isLast || typeof change !== 'object' || Array.isArray(change)) return false
    if (!change.es || Object.keys(change).length > 1) return false
    let text: EditedTexts = this
    for (const key of keys) text = text.child(key)
    text.edit = text.edit.length > 0 ? textType.compose(text.edit, change.es) : change.es
    return true
  }

  toOperation(): JSONOp {
    if (this.edit.length > 0) return [{ es: this.edit }]
    const changes: JSONOpList[] = []
    for (const [key, child] of [...this.inside].sort(([a], [b]) => (a < b ? -1 : 1))) {
      const operation = child.toOperation()
      if (operation) changes.push([key, ...operation])
    }
    return changes.length > 1 ? changes : (changes[0] ?? null)
  }

  private child(key: Key): EditedTexts {
    const known = this.inside.get(key)
    if (known) return known
    const child = new EditedTexts()
    this.inside.set(key, child)
    return child
  }
}
