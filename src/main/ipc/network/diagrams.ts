import type { Fetch, Messages } from 'shell'
import { preferencesSchema } from '#common/preferences/schema'
import { log } from '../../utils/logger'
import { failure, fetchImage } from './image'

/** A web address without a user, a query or a fragment. */
const SERVER = /^https?:\/\/[^\s?#@]{1,512}$/
const ENCODED_DIAGRAM = /^[\w-]{1,20000}$/

export function registerDiagramHandlers(
  messages: Messages,
  configuredServer: () => string,
  fetch: Fetch,
): void {
  messages.handle(
    'lv::diagram::fetch-plantuml',
    async (_, server: string, encoded: string, format: string) => {
      const address = buildPlantumlUrl(server, encoded, format, configuredServer())
      // One text for all refusals: a page learns nothing about the configured server.
      if (!address) return failure('Invalid PlantUML request')
      const result = await fetchImage(address, { redirect: 'error' }, fetch)
      if (!result.ok) log.warn('plantuml fetch failed:', result.error)
      return result
    },
  )
}

/** Pages name no address of their own: only the user's server, or the one that is used without a choice. */
export function buildPlantumlUrl(
  server: string,
  encoded: string,
  format: string,
  configured: string,
): string | null {
  const allowed = trimAddress(configured) || trimAddress(preferencesSchema.plantumlServer.default)
  const isAllowed = SERVER.test(server) && SERVER.test(allowed) && trimAddress(server) === allowed
  if (!isAllowed || !['svg', 'png'].includes(format) || !ENCODED_DIAGRAM.test(encoded)) return null
  return `${allowed}/${format}/${encoded}`
}

function trimAddress(address: string): string {
  return address.trim().replace(/(?<!\/)\/+$/, '')
}
