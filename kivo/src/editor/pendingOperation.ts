import { type JSONOp, type } from 'ot-json1'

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

  get isEmpty(): boolean {
    return this.parts.length === 0
  }

  add(operation: JSONOp): void {
    let part: Part = { operation, size: 1 }
    for (let last = this.parts.at(-1); last && last.size <= part.size; last = this.parts.at(-1)) {
      this.parts.pop()
      part = { operation: type.compose(last.operation, part.operation), size: last.size + part.size }
    }
    this.parts.push(part)
  }

  /** Everything queued as one operation. */
  compose(): JSONOp {
    const operation = this.parts.reduceRight<JSONOp>(
      (later, { operation: earlier }) => type.compose(earlier, later),
      null,
    )
    this.parts = operation ? [{ operation, size: this.parts.reduce((sum, { size }) => sum + size, 0) }] : []
    return operation
  }

  clear(): void {
    this.parts = []
  }
}
