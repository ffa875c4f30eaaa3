/** Rejects with `complaint` when the value takes longer than the limit, in milliseconds. */
export function withinLimit<Value>(coming: Promise<Value>, limit: number, complaint: string): Promise<Value> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(complaint)), limit).unref()
    coming.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
