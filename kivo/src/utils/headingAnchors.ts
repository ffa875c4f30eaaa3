interface NamedHeading {
  /** As it is read, without its pictures and footnote marks. */
  readonly text: string
  /** The one that the author's HTML gives it. */
  readonly id?: string
}

/** Which anchors lead to which heading of a document. */
export class HeadingAnchors {
  /** The anchor that an export gives to each heading, and its button copies. No two are the same. */
  readonly ids: readonly string[]
  /** Every anchor, with the position of its heading. */
  private readonly positions = new Map<string, number>()

  /** `headings` are all of the document in their order, also those within quotes, lists and HTML. */
  constructor(headings: readonly NamedHeading[]) {
    for (const [position, { id }] of headings.entries())
      if (id && !this.positions.has(id)) this.positions.set(id, position)
    // GitHub's anchors come first, so that none of them leads to another heading here than there.
    this.claim(headings, githubAnchor)
    this.ids = this.claim(headings, generateGithubSlug)
  }

  /** The position of the heading that a link to `anchor` means, or -1. */
  find(anchor: string): number {
    return this.positions.get(decodedAnchor(anchor)) ?? -1
  }

  /** Gives each heading an anchor of its own, with a number where others have the same name. */
  private claim(headings: readonly NamedHeading[], nameOf: (text: string) => string): string[] {
    const numbers = new Map<string, number>()
    return headings.map(({ id, text }, position) => {
      if (id) return id
      const name = nameOf(text) || 'heading'
      let number = numbers.get(name) ?? 0
      const anchor = () => (number ? `${name}-${number}` : name)
      while ((this.positions.get(anchor()) ?? position) !== position) number++
      numbers.set(name, number)
      this.positions.set(anchor(), position)
      return anchor()
    })
  }
}

/** The name of a heading in anchors, before equal ones are numbered. */
export const generateGithubSlug = (text: string): string => githubAnchor(text.trim()).replace(/-+/g, '-')

/** GitHub leaves a hyphen for every blank: "Tea & cake" becomes "tea--cake". */
const githubAnchor = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc}\s-]/gu, '')
    .replace(/\s/g, '-')

export function decodedAnchor(anchor: string): string {
  try {
    return decodeURIComponent(anchor)
  } catch {
    return anchor
  }
}
