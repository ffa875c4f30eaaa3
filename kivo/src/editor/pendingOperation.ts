import { type JSONOp, type } from 'ot-json1'
import { EditedTexts } from './editedTexts'

interface Part {
  readonly operation: JSONOp
  readonly size: number
}

/**
 * Operations queued one after the other that become one. Parts of about equal size are composed, so that thousands of
 * small edits cost little more each than the first.
 */
export class PendingOperation {
  private parts: Part[] = []
  /** What was queued last, as long as it edits no more than texts. */
  private texts = new EditedTexts()

  get isEmpty(): boolean {
    return this.parts.length === 0 && this.texts.isEmpty
  }

  add(operation: JSONOp): void {
    if (!operation || this.texts.add(operation)) return
    this.closeTexts()
    this.addPart(operation)
  }

  /** Everything queued as one operation. */
  compose(): JSONOp {
    this.closeTexts()
    // Composing with nothing would check all of a long operation.
    const operation = this.parts.reduceRight<JSONOp>(
      (later, { operation: earlier }) => (later ? type.compose(earlier, later) : earlier),
      null,
    )
    this.parts = operation ? [{ operation, size: this.parts.reduce((sum, { size }) => sum + size, 0) }] : []
    return operation
  }

  clear(): void {
    this.parts = []
    this.texts = new EditedTexts()
  }

  private closeTexts(): void {
    if (this.texts.isEmpty) return
    this.addPart(this.texts.toOperation())
    this.texts = new EditedTexts()
  }

  private addPart(operation: JSONOp): void {
    let part: Part = { operation, size: 1 }
    for (let last = this.parts.at(-1); last && last.size <= part.size; last = this.parts.at(-1)) {
      this.parts.pop()
      part = { operation: type.compose(last.operation, part.operation), size: last.size + part.size }
    }
    this.parts.push(part)
  }
}
