// Windows logs in to a server as soon as it asks for a file there, and the server sees who does. So what a document shows comes
// only from servers on which documents have been opened.

const servers = new Set<string>()

/** `path` is that of a document. */
export function trustServerOf(path: string): void {
  const [, server] = /^[\\/]{2}([^\\/]+)/.exec(path) ?? []
  if (server) servers.add(server.toLowerCase())
}

/** Whether the address of a file leads to the machine's own disks, or to such a server. */
export const isOnTrustedServer = (address: string): boolean => {
  const { hostname } = new URL(address)
  return !hostname || servers.has(hostname)
}
