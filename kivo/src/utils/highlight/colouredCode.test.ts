/*
 * Runs ColouredCode over the source of Prism, which is too long for one step, and compares lines
 * read piecemeal with those of the text read whole. The tests play the holder's part: they ask for
 * a step, have it read at once and hand back its lines.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { seededNumbers } from '../../testing/seededRandom'
import { plainLines } from './codeLines'
import { ColouredCode } from './colouredCode'
import { loadHighlighter } from './highlighter'
import { readLines } from './readLines'

const source = readFileSync(createRequire(import.meta.url).resolve('prismjs'), 'utf8')

beforeAll(loadHighlighter)
afterEach(() => void vi.useRealTimers())

function colourAll(code: ColouredCode): void {
  for (let step = code.nextStep(Infinity); step; step = code.nextStep(Infinity))
    code.takeColours(step, readLines(step.code, 'javascript'))
}

const lengths = (lines: ColouredCode['lines']) => lines.map(({ length }) => length)
/**
 * A line that looks the same when read again keeps its old object, so its isOpen flag may be out
 * of date and is left out.
 */
const withoutState = (lines: ColouredCode['lines']) => lines.map(({ length, runs }) => ({ length, runs }))

describe('colours', () => {
  test('read in steps are those of the whole text', () => {
    const code = new ColouredCode(source)
    colourAll(code)
    expect(code.lines.length).toBeGreaterThan(1500)
    expect(withoutState(code.lines)).toEqual(withoutState(readLines(source, 'javascript')))
  })

  test('follow every edit, and are as before when it is taken back', () => {
    const code = new ColouredCode(source)
    colourAll(code)
    const before = withoutState(code.lines)
    const random = seededNumbers(7)
    for (let round = 0; round < 60; round++) {
      const start = random(code.text.length)
      const removed = random(4) ? random(3) : random(3000)
      // Quotes, backticks and comment marks can change how everything behind them reads, so
      // colours far below the edit have to follow.
      const inserted = ['x', '\n', '`', '/*', '*/', '', 'a\nb\n', '"'][random(8)] ?? ''
      code.replaceText(source.slice(0, start) + inserted + source.slice(start + removed))
      // Offsets are sums of line lengths, so these must fit the new text before any step is read.
      expect(lengths(code.lines)).toEqual(lengths(plainLines(code.text)))
      colourAll(code)
      code.replaceText(source)
      colourAll(code)
      expect(withoutState(code.lines)).toEqual(before)
    }
  })

  test('that took too long are tried again after an edit, but not after each', () => {
    vi.useFakeTimers()
    const code = new ColouredCode('let a')
    const step = code.nextStep(1)
    code.replaceText('let ab')
    // The edit has made this step stale, yet null still starts the pause: takeColours notes the
    // time before it compares steps.
    if (step) code.takeColours(step, null)
    expect(code.nextStep(1)).toBeNull()
    code.replaceText('let abc')
    expect(code.nextStep(1)).toBeNull()
    vi.advanceTimersByTime(20_000)
    // Time alone does not lift the pause; replaceText does, once more than 10,000 ms have gone by.
    expect(code.nextStep(1)).toBeNull()
    code.replaceText('let abcd')
    expect(code.nextStep(1)?.code).toBe('let abcd')
  })
})
