/** What a value must be. `anyOf`, `const` and `enum` decide alone; the others add up. */
export interface Rule {
  /** A group, two hyphens and a sentence: further words under which the preferences window finds the setting. */
  readonly description?: string
  readonly type?: 'boolean' | 'number' | 'string' | 'array'
  readonly enum?: readonly (string | number)[]
  readonly minimum?: number
  readonly maximum?: number
  readonly pattern?: string
  readonly items?: Rule
  readonly anyOf?: readonly Rule[]
  readonly const?: string | number
  readonly default?: unknown
}

/** The values that a rule allows. */
export type ValueOf<R> = R extends { readonly enum: readonly (infer Value)[] }
  ? Value
  : R extends { readonly const: infer Value }
    ? Value
    : R extends { readonly anyOf: readonly (infer Alternative)[] }
      ? ValueOf<Alternative>
      : R extends { readonly type: 'boolean' }
        ? boolean
        : R extends { readonly type: 'number' }
          ? number
          : R extends { readonly type: 'array' }
            ? string[]
            : string

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

/** Whether `value` is one that `rule` allows. */
export function accepts(value: unknown, rule: Rule): boolean {
  if (rule.anyOf) return rule.anyOf.some((alternative) => accepts(value, alternative))
  if (rule.const !== undefined) return value === rule.const
  if (rule.enum && !rule.enum.some((allowed) => allowed === value)) return false
  if (rule.type && !hasType(value, rule.type)) return false
  if (typeof value === 'number') {
    return (
      Number.isFinite(value) && value >= (rule.minimum ?? -Infinity) && value <= (rule.maximum ?? Infinity)
    )
  }
  if (typeof value === 'string') return rule.pattern === undefined || new RegExp(rule.pattern).test(value)
  if (Array.isArray(value)) {
    const { items } = rule
    return !items || value.every((item) => accepts(item, items))
  }
  return true
}

function hasType(value: unknown, type: NonNullable<Rule['type']>): boolean {
  return type === 'array' ? Array.isArray(value) : typeof value === type
}
