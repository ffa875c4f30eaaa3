/**
 * Types this import path's default export: text goes in, a string comes out.
 */
declare module 'plantuml-encoder/dist/plantuml-encoder.js' {
  const encoder: { encode(text: string): string }
  export default encoder
}
