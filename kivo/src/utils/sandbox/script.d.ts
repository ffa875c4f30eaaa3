/** The text of a script that holds the module and all that it loads; the build makes it. */
declare module '*?script' {
  const code: string
  export default code
}
