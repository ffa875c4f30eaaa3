import { errorMessage } from '@quirelle/primitives'

/** The system's code of a failure ("ENOENT"), if it has one. */
export function errorCode(error: unknown): string | undefined {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined
}

/** Nothing stands at the path that a file operation was given. */
export function isMissing(error: unknown): boolean {
  const code = errorCode(error)
  return code === 'ENOENT' || code === 'ENOTDIR'
}

/** A failure that callers can recognise by its code, with a message of ours. */
export function codedError(code: string, message: string): Error {
  return Object.assign(new Error(message), { code })
}

/** A failure as a message to another process or thread carries it. */
export interface Failure {
  readonly message: string
  readonly code?: string | undefined
}

export function failureOf(error: unknown): Failure {
  return { message: errorMessage(error), code: errorCode(error) }
}

export function errorOf({ message, code }: Failure): Error {
  return code === undefined ? new Error(message) : codedError(code, message)
}
