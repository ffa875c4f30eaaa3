/**
 * Types what is read of Prism's language list, where a single alias or requirement may be a bare
 * string.
 */
declare module 'prismjs/components.js' {
  const components: {
    readonly languages: Readonly<
      Record<
        string,
        {
          readonly title: string
          readonly alias?: string | readonly string[]
          readonly require?: string | readonly string[]
        }
      >
    >
  }
  export default components
}

declare module 'prismjs/components/*'
