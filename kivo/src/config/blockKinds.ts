export const HEADING_LEVELS = [1, 2, 3, 4, 5, 6] as const
export type HeadingLevel = (typeof HEADING_LEVELS)[number]

const BULLETS = ['-', '*', '+'] as const

export const toBullet = (value: unknown): (typeof BULLETS)[number] =>
  BULLETS.find((bullet) => bullet === value) ?? '-'

export const DIAGRAM_TYPES = ['mermaid', 'plantuml', 'vega-lite', 'flowchart', 'sequence'] as const
export type DiagramType = (typeof DIAGRAM_TYPES)[number]

export const ALERT_TYPES = ['NOTE', 'TIP', 'IMPORTANT', 'WARNING', 'CAUTION'] as const
export type AlertType = (typeof ALERT_TYPES)[number]

export interface GithubAlertMeta {
  readonly type: AlertType
  /** The marker line as written, when it is not "[!TYPE]". */
  readonly marker?: string
  readonly blankLineAfterMarker?: true
}

export type CellAlignment = 'none' | 'left' | 'center' | 'right'

export type FrontMatterMeta =
  | { readonly lang: 'yaml'; readonly style: '-' }
  | { readonly lang: 'toml'; readonly style: '+' }
  | { readonly lang: 'json'; readonly style: ';' | '{' }

/** The properties of a new front matter block for the option `frontmatterType`. */
export function frontMatterMeta(type: string): FrontMatterMeta {
  switch (type) {
    case '+':
      return { lang: 'toml', style: '+' }
    case ';':
    case '{':
      return { lang: 'json', style: type }
    default:
      return { lang: 'yaml', style: '-' }
  }
}

/** The lines above and below a front matter, by its style. */
export const FRONT_MATTER_DELIMITERS = {
  '-': ['---', '---'],
  '+': ['+++', '+++'],
  ';': [';;;', ';;;'],
  '{': ['{', '}'],
} as const
