/** What Markdown, HTML, TeX and the other formats give a meaning to, and a letter, a digit and the blanks. */
export const CHARACTERS = [...' \t\n\r\u00a0aA0-_=+*~`^$#%&@!?.,:;|\\/<>()[]{}"\'']
const IN_PAIRS = [...' \na*`|\\<"']

/** Single characters and pairs of them: what breaks a reader stands in runs, of a damaged file or of one made for it. */
const RUNS = [
  ...CHARACTERS,
  ...IN_PAIRS.flatMap((first) =>
    IN_PAIRS.filter((second) => second !== first).map((second) => first + second),
  ),
]

const LONG = 48_000
const TIMES = 8
/** In milliseconds. What takes less on the long text, at least once, does not grow with the square. */
const QUICK = 300
/** A cost that grows with the length is 8 times as high, one that grows with its square 64 times. */
const MOST_GROWTH = 24
const ATTEMPTS = 5

/** In milliseconds. Where it can be had, the time that this process has used: the others of a busy machine are not in it. */
function timeUsed(): number {
  const usage = globalThis.process?.cpuUsage?.()
  return usage ? (usage.user + usage.system) / 1000 : performance.now()
}

/**
 * The runs on which `work` costs more and more for each character. Both lengths are measured in one go, and the best of
 * several times counts, so that a busy machine makes no difference.
 */
export async function findGrowth(
  work: (text: string) => unknown,
  runs: readonly string[] = RUNS,
): Promise<readonly string[]> {
  const cost = async (run: string, length: number) => {
    const text = run.repeat(length / run.length)
    const start = timeUsed()
    await work(text)
    return timeUsed() - start
  }
  const found: string[] = []
  for (const run of runs) {
    let long = Number.POSITIVE_INFINITY
    let short = Number.POSITIVE_INFINITY
    let isFast = false
    for (let attempt = 0; attempt < ATTEMPTS && !isFast; attempt++) {
      long = Math.min(long, await cost(run, LONG))
      if (long > QUICK) short = Math.min(short, await cost(run, LONG / TIMES))
      isFast = long <= Math.max(QUICK, short * MOST_GROWTH)
    }
    if (!isFast) found.push(run)
  }
  return found
}
