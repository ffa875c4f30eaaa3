import { errorMessage } from '@quirelle/primitives'

/** For all data of a chart, in milliseconds. */
const TIME_LIMIT = 15_000
/** For all data of a chart, in bytes. */
const SIZE_LIMIT = 50_000_000

/**
 * Fetches the data that a chart names by web addresses, and returns it by these addresses. Which requests are sent
 * depends on the source alone, so no server learns from them what another one has answered. That holds for redirects, too.
 */
export async function fetchChartData(chart: unknown): Promise<ReadonlyMap<string, Blob>> {
  const signal = AbortSignal.timeout(TIME_LIMIT)
  let size = 0
  const fetchData = async (address: string): Promise<Blob> => {
    const response = await fetch(address, { credentials: 'omit', referrerPolicy: 'no-referrer', signal })
    if (!response.ok) throw new Error(`${response.status} ${response.statusText}`)
    const parts: Uint8Array<ArrayBuffer>[] = []
    for await (const part of response.body ?? []) {
      parts.push(part)
      size += part.length
      if (size > SIZE_LIMIT) throw new Error('The data is too large')
    }
    // As a text it would hold up the page for seconds.
    return new Blob(parts)
  }
  const data = Array.from(addressesOfData(chart), async (address) => {
    try {
      return [address, await fetchData(address)] as const
    } catch (error) {
      throw new Error(`No data from ${address}: ${errorMessage(error)}`)
    }
  })
  return new Map(await Promise.all(data))
}

/** What holds rows of data, in which a name means nothing to the chart. */
const ROWS = ['values', 'datasets']

/** Any part of a chart can have data of its own: a layer, a view beside others, or a lookup. */
function addressesOfData(part: unknown, found = new Set<string>()): ReadonlySet<string> {
  if (typeof part !== 'object' || part === null) return found
  for (const [name, value] of Object.entries(part)) {
    if (name === 'data' && isWebAddress(value?.url)) found.add(value.url)
    if (!ROWS.includes(name)) addressesOfData(value, found)
  }
  return found
}

const isWebAddress = (value: unknown): value is string =>
  typeof value === 'string' && /^https?:\/\//i.test(value)
