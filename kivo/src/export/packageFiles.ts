/** Reads a file that was installed with the engine. `fetch` would refuse one of a page that is a file itself. */
function read(url: URL, accept: string): Promise<Blob> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    const fail = (): void => reject(new Error(`${url} could not be read`))
    request.open('GET', url)
    // Development servers answer with a module to whoever asks for no style sheet.
    request.setRequestHeader('Accept', accept)
    request.responseType = 'blob'
    request.onerror = fail
    request.onload = () => {
      const isRead = request.response instanceof Blob && request.response.size > 0 && request.status < 400
      if (isRead) resolve(request.response)
      else fail()
    }
    request.send()
  })
}

export const readStyleSheet = async (url: URL): Promise<string> => (await read(url, 'text/css')).text()

const dataUrls = new Map<string, Promise<string>>()

/** The file as an address that holds all of it. It is read once. */
export function readDataUrl(url: URL, type: string): Promise<string> {
  const known = dataUrls.get(url.href)
  if (known) return known
  const data = read(url, type).then((blob) => encode(blob, type))
  dataUrls.set(url.href, data)
  data.catch(() => dataUrls.delete(url.href))
  return data
}

function encode(blob: Blob, type: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onerror = () => reject(reader.error)
    reader.onload = () => resolve(String(reader.result))
    reader.readAsDataURL(blob.slice(0, blob.size, type))
  })
}
