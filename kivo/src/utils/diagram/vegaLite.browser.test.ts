/*
 * Runs drawVegaLite in a real browser and reads the result from the DOM that it leaves in the
 * target. Tests that need the web replace fetch through answer, which also records the addresses
 * asked for. They cover where the data of a chart may come from, which addresses are left in its
 * drawing, and whether one chart can affect the next. A refused chart shows as a rejected promise
 * whose message names the cause.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { drawVegaLite } from './vegaLite'

let target: HTMLElement
beforeEach(() => {
  target = document.body.appendChild(document.createElement('div'))
  // Vitest runs a function returned from beforeEach after the test, so a replaced fetch does not
  // reach the next one.
  return () => vi.restoreAllMocks()
})

const draw = (chart: object): Promise<void> => drawVegaLite(JSON.stringify(chart), target)

const BARS = {
  data: { values: [{ a: 'first bar', b: 2 }] },
  mark: 'bar',
  encoding: { x: { field: 'a' }, y: { field: 'b', type: 'quantitative' } },
}

const WEB = 'https://example.org'

/**
 * Makes a new Response for each call, since a body can be read only once.
 */
function answer(respond: (address: string) => BodyInit) {
  return vi.spyOn(window, 'fetch').mockImplementation(async (address) => new Response(respond(`${address}`)))
}

describe('the data of a chart', () => {
  test('comes from the web for each of its parts, from each address once', async () => {
    const files = new Map([
      [`${WEB}/a.csv`, 'id,word\r\n1,"a ""comma"", quoted"\r\n'],
      [`${WEB}/a.tsv`, 'word\tn\ntab\t1'],
      [`${WEB}/a.json`, '[{"id":1,"word":"looked up"}]'],
      [
        `${WEB}/map`,
        JSON.stringify({
          type: 'Topology',
          arcs: [],
          objects: { towns: { type: 'Point', coordinates: [0, 0], properties: { word: 'town' } } },
        }),
      ],
    ])
    const fetched = answer((address) => files.get(address) ?? '')
    // The channel has nothing but text, so no axis adds texts of its own to those compared below.
    const words = { mark: 'text', encoding: { text: { field: 'word' } } }
    const lookup = { data: { url: `${WEB}/a.json` }, key: 'id', fields: ['word'] }
    await draw({
      data: { url: `${WEB}/a.csv` },
      hconcat: [
        { layer: [words, { ...words, data: { url: `${WEB}/a.tsv` } }] },
        { ...words, data: { url: `${WEB}/a.csv` } },
        { ...words, data: { values: [{ id: 1 }] }, transform: [{ lookup: 'id', from: lookup }] },
        {
          data: { url: `${WEB}/map`, format: { type: 'topojson', feature: 'towns' } },
          mark: 'text',
          encoding: { text: { field: 'properties.word' } },
        },
        { ...words, data: { values: [{ word: 'row', data: { url: `${WEB}/row` } }] } },
      ],
    })
    // In document order, which is the order of the parts above. The first text comes from the data
    // that the layer inherits.
    const shown = Array.from(target.querySelectorAll('text'), (text) => text.textContent)
    expect(shown).toEqual(['a "comma", quoted', 'tab', 'a "comma", quoted', 'looked up', 'town', 'row'])
    // Two parts name a.csv but it may be asked for once. The address within a row is plain data
    // and must not appear here. Both lists are sorted because the order of the requests does not
    // matter.
    expect(fetched.mock.calls.map(([address]) => address).toSorted()).toEqual([...files.keys()].toSorted())
  })

  // Here fetch is the real one. Each message has to contain the address, so that an author finds
  // the part that failed.
  test.each<[string, unknown, string]>([
    ['a file', 'file:///etc/passwd', '/etc/passwd'],
    ['an address without a server', 'notes.json', 'notes.json'],
    ['an address that an expression makes up', { signal: `'${location.origin}/' + 'made-up'` }, 'made-up'],
    ['a server that is not there', 'http://localhost:1/a.csv', 'http://localhost:1/a.csv'],
  ])('does not come from %s, and the chart says so', async (_, url, named) => {
    await expect(draw({ ...BARS, data: { url } })).rejects.toThrow(named)
  })

  test('has an end', async () => {
    const part = new Uint8Array(1_000_000)
    // The stream hands out another million bytes whenever it is asked and never closes, so only a
    // limit on size can end the loading.
    answer(() => new ReadableStream({ pull: (stream) => stream.enqueue(part) }))
    await expect(draw({ ...BARS, data: { url: `${WEB}/endless` } })).rejects.toThrow(
      'endless: The data is too large',
    )
  })
})

describe('a drawing tells nothing', () => {
  // Draws two linked pictures for each row, one with an address that stands in the row and one
  // that an expression joins from the row's name. Four addresses are possible in all.
  const pictures = (data: object) => ({
    data,
    transform: [{ calculate: `'${WEB}/' + datum.name`, as: 'madeUp' }],
    layer: ['address', 'madeUp'].map((field) => ({
      mark: { type: 'image', width: 9, height: 9 },
      encoding: { url: { field }, href: { field } },
    })),
  })
  const row = { name: 'secret', address: `${WEB}/cat.png` }
  const addresses = () =>
    Array.from(target.querySelectorAll('a, image'), (element) => element.getAttribute('xlink:href'))

  test('its links and pictures have addresses of the source', async () => {
    await draw(pictures({ values: [row] }))
    // The link and the picture of the first layer. The joined address, ending in "/secret", is no
    // whole string of the source, so both of its uses are gone.
    expect(addresses()).toEqual([row.address, row.address])
  })

  test('it has neither once it has loaded data, which could choose among them', async () => {
    answer(() => JSON.stringify([row]))
    // The description puts the address into the source as a whole string. That would be enough
    // without loaded data, so the test fails if loading no longer empties the list.
    await draw({ ...pictures({ url: `${WEB}/a.json` }), description: row.address })
    // Without this an empty target would pass as well.
    expect(target.querySelector('svg')).not.toBeNull()
    expect(addresses()).toEqual([])
  })

  test('a picture that it holds itself stays', async () => {
    answer(() => JSON.stringify([row]))
    const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
    await draw({ data: { url: `${WEB}/a.json` }, mark: { type: 'image', url: picture, width: 9, height: 9 } })
    expect(addresses()).toEqual([picture])
  })

  test('it refers to nothing else outside itself', async () => {
    // Wraps a text as an expression, so that the value comes into being only while the chart is
    // drawn. Of the four backslashes below one is left after TypeScript and the expression have
    // read them, and CSS reads the resulting "u\72l(" as "url(".
    const computed = (text: string) => ({ expr: `'${text}'` })
    const address = computed('url(https://example.org/a#b)')
    await draw({
      ...BARS,
      title: { text: 'Sales (a)', color: address },
      background: address,
      mark: {
        type: 'bar',
        fill: address,
        stroke: computed('u\\\\72l(https://example.org)'),
        blend: computed('multiply;mask-image:image-set("https://example.org" 1x)'),
      },
      config: {
        axis: { labelColor: address, domainColor: address, tickColor: address, gridColor: address },
        view: { fill: address },
      },
    })
    // Brackets in plain text have to survive, and the drawing has to exist for the next check to
    // mean anything.
    expect(target.innerHTML).toContain('Sales (a)')
    expect(target.innerHTML).not.toContain('example.org')
  })
})

describe('a chart that changes what the library works with', () => {
  /** Gives all texts of the worker another method, by taking their prototype for a row of data. */
  const changing = (method: string, value: string, text = '') => ({
    layer: [
      {
        data: { name: 'd', sequence: { start: 1, stop: 2 } },
        transform: [{ calculate: value, as: method }],
        mark: { type: 'text', text: { expr: "modify('d', 'x'.constructor.prototype)" } },
      },
      { data: { values: [{}] }, mark: { type: 'text', text } },
    ],
  })

  test('changes nothing for the next one', async () => {
    // A string now stands where trim was, so calling it fails and the error names it.
    await expect(draw(changing('trim', "'no function'"))).rejects.toThrow('trim')
    // All charts go through the same DrawingWorker, so this drawing shows whether the change
    // outlives the one before.
    await draw(BARS)
    expect(target.textContent).toContain('first bar')
  })

  test('can write any markup, which is judged', async () => {
    const markup = `</text><filter id="f"><feImage href="${WEB}"/></filter><rect filter="url(#f)" width="7"/>`
    // With concat in its place, a replace that should escape the text only appends to it, and the
    // markup arrives as elements.
    await draw(changing('replace', "'x'.concat", markup))
    expect(target.querySelector('rect[width="7"]')).not.toBeNull()
    // The element itself may stay, but without its address. If it were missing, the value would be
    // undefined and the check would fail.
    expect(target.querySelector('feImage')?.attributes).toHaveLength(0)
  })
})
