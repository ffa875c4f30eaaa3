import { isAbsolute } from 'node:path'
import { unescape as decode } from 'node:querystring'
import type { Fetch } from 'shell'
import type { Picture } from '../../diskProgram/pictureFolder'
import { disk } from '../../filesystem'
import { imageType } from '../../filesystem/imageType'
import { fetchImage } from '../network/image'
import { type DocumentTree, findAll, type Metadata, mapLists } from './tree'

/** Begins with a host, or with a scheme that is neither "file" nor a drive. */
const NOT_A_FILE = /^(?:[\\/]{2}|(?!file:)[a-z][a-z\d+.-]+:)/i
/** Windows would look for it on another machine, and log in there. */
const HOST = /^[\\/]{2}/
const LOADED_AT_ONCE = 6

export type Refusal = 'noImage' | 'notLoaded'

export interface PictureOptions {
  /** Where relative paths count from. */
  readonly folder?: string | undefined
  readonly fetch: Fetch
  /** The output refers to such a picture where it is. */
  readonly staysLinked: (address: string) => boolean
  /** Puts a picture where pandoc or the output will find it, and returns its address there. */
  readonly store: (picture: Picture) => Promise<string>
}

export interface LoadedPictures {
  /** The new address for each old one. */
  readonly stored: ReadonlyMap<string, string>
  readonly refused: ReadonlyMap<string, Refusal>
}

export const addressesOfPictures = (document: DocumentTree): readonly string[] => [
  ...new Set(findAll(document, 'Image').map(({ c: [, , [address]] }) => address)),
]

/**
 * Pandoc packs anything that a document calls an image: a key, a password list, a page of the intranet. So it gets no
 * address that a document wrote. The pictures are loaded here, judged by their content, and stored where `store` wants
 * them; everything else is left out and listed.
 */
export function loadPictures(addresses: readonly string[], options: PictureOptions): Promise<LoadedPictures> {
  const wanted = addresses.filter((address) => address && !options.staysLinked(address))
  return storeAll(new Set(wanted), options)
}

/** A document with its pictures where they have been stored, and without those that were refused. */
export function withLoadedPictures(
  document: DocumentTree,
  { stored, refused }: LoadedPictures,
  cover: string,
): DocumentTree {
  const coverFile = stored.get(cover)
  const meta: Metadata = coverFile ? { 'cover-image': { t: 'MetaString', c: coverFile } } : {}
  const checked = mapLists({ ...document, meta: { ...document.meta, ...meta } }, (list) =>
    list.flatMap((element) => {
      const address = element.t === 'Image' ? element.c[2][0] : null
      return element.t === 'Image' && (!address || refused.has(address)) ? element.c[1] : element
    }),
  )
  return withPictureAddresses(checked, stored)
}

export function withPictureAddresses(
  document: DocumentTree,
  addresses: ReadonlyMap<string, string>,
): DocumentTree {
  return mapLists(document, (list) =>
    list.map((element) => {
      if (element.t !== 'Image') return element
      const [attributes, description, [address, title]] = element.c
      return { t: 'Image', c: [attributes, description, [addresses.get(address) ?? address, title]] }
    }),
  )
}

async function storeAll(
  addresses: ReadonlySet<string>,
  { folder, fetch, store }: PictureOptions,
): Promise<LoadedPictures> {
  const stored = new Map<string, string>()
  const refused = new Map<string, Refusal>()
  const waiting = addresses.values()
  const work = async () => {
    for (const address of waiting) {
      const bytes = await (NOT_A_FILE.test(address) ? download(address, fetch) : readFrom(folder, address))
      const type = bytes && imageType(bytes)
      if (bytes && type) stored.set(address, await store({ address, type, bytes }))
      else refused.set(address, bytes ? 'noImage' : 'notLoaded')
    }
  }
  await Promise.all(Array.from({ length: LOADED_AT_ONCE }, work))
  return { stored, refused }
}

async function download(address: string, fetch: Fetch): Promise<Uint8Array | null> {
  const options = { redirect: 'follow', allowGenericContentType: true } as const
  // The desktop fetches from the web only; Node decodes data without any request.
  const load = /^data:/i.test(address) ? globalThis.fetch : fetch
  const result = await fetchImage(address.replace(/^(?=\/\/)/, 'https:'), options, load)
  return result.ok ? result.data : null
}

/** An address may be written as a path or as part of a URL. */
async function readFrom(folder: string | undefined, address: string): Promise<Uint8Array | null> {
  const path = address.replace(/^file:(?:\/\/[^/]*)?(?:\/(?=[a-z]:))?/i, '')
  const bare = path.replace(/[?#].*/s, '')
  for (const name of new Set([path, decode(path), bare, decode(bare)])) {
    if (HOST.test(name) || (!isAbsolute(name) && folder === undefined)) continue
    // Not normalised: ".." behind a symbolic link leads elsewhere than it reads.
    const content = await disk.readPicture(isAbsolute(name) ? name : `${folder}/${name}`).catch(() => null)
    if (content) return content
  }
  return null
}
