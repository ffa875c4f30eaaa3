/**
 * Gives the import path with the `?descriptions` suffix the types of the package's own `gemoji`
 * export.
 */
declare module 'gemoji/index.js?descriptions' {
  export { gemoji } from 'gemoji'
}
