/**
 * Types the CommonMark specification's examples, which pair Markdown with its expected HTML.
 */
declare module 'commonmark-spec' {
  export const tests: readonly {
    readonly markdown: string
    readonly html: string
    readonly section: string
    readonly number: number
  }[]
}
