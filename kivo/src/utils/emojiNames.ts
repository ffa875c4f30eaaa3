// Loaded on demand. Importing the package itself that way would bring its descriptions along.
export { nameToEmoji } from 'gemoji'
