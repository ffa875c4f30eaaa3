/*
 * Checks values of unknown shape and narrows their type, without changing or throwing on them. The
 * number tests build on one another, and the tests of positions, paths and endpoints combine them
 * with `object`. Two functions differ from the rest: `strings` and `relativePaths` filter a list
 * and return what is left, so one bad item does not cost the good ones.
 */
import { isAbsolute } from 'node:path'
import type { BlockPath, SourcePosition } from '#common/applicationState/records'

/** Tests of single values, from which the validators of whole records are made. */

export function object(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function finite(value: unknown): value is number {
  return Number.isFinite(value)
}

export function nonnegative(value: unknown): value is number {
  return finite(value) && value >= 0
}

/**
 * Zero passes; -1, 1.5, NaN and the string '1' do not, since nothing is converted.
 */
export function wholeNumber(value: unknown): value is number {
  return Number.isInteger(value) && nonnegative(value)
}

export function oneOf<const T>(value: unknown, allowed: readonly T[]): value is T {
  return (allowed as readonly unknown[]).includes(value)
}

const IDENTITY = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

/** The text form of a UUID. It is safe as the name of a file or folder. */
export function validIdentity(value: unknown): value is string {
  return typeof value === 'string' && IDENTITY.test(value)
}

/**
 * Takes lower case only, unlike `validIdentity`, which takes both cases.
 */
export function hash(value: unknown): value is string {
  return typeof value === 'string' && /^[\da-f]{64}$/.test(value)
}

export function strings(value: unknown): readonly string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : []
}

/** The paths that stay below the folder they are relative to. */
export function relativePaths(value: unknown): readonly string[] {
  // Compares whole segments: 'a/../b' is dropped, while 'a..b' stays.
  return strings(value).filter((path) => !isAbsolute(path) && !path.split(/[/\\]/).includes('..'))
}

export function sourcePosition(value: unknown): value is SourcePosition {
  return object(value) && wholeNumber(value.line) && wholeNumber(value.ch)
}

/**
 * An empty path passes. The three refused names would lead a walk along the path into an object's
 * prototype.
 */
export function blockPath(value: unknown): value is BlockPath {
  return (
    Array.isArray(value) &&
    value.every(
      (step) =>
        wholeNumber(step) ||
        (typeof step === 'string' && !['__proto__', 'constructor', 'prototype'].includes(step)),
    )
  )
}

export function endpoint(value: unknown): boolean {
  return object(value) && blockPath(value.path) && nonnegative(value.offset)
}

export function tablePosition(value: unknown): boolean {
  return object(value) && wholeNumber(value.row) && wholeNumber(value.column)
}
