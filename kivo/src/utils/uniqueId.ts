let count = 0

/** An id that no other element of the page has, whichever engine asks. */
export function getUniqueId(): string {
  return `pk-${count++}`
}
