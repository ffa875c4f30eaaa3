/** Texts that others have written, in many languages: they come with the packages that are installed. */
const PROSE = import.meta.glob<string>('/node_modules/{*,@*/*}/README*.md', {
  query: '?raw',
  import: 'default',
})
const CODE = import.meta.glob<string>('/node_modules/*/{index,lib/*,src/*}.js', {
  query: '?raw',
  import: 'default',
})

/** The lines of a text, which `random` chooses. */
async function foreignLines(
  files: Readonly<Record<string, () => Promise<string>>>,
  random: () => number,
): Promise<string[]> {
  const read = Object.values(files)
  const text = await read[Math.floor(random() * read.length)]?.()
  return (text ?? '').split(/\r?\n/)
}

export const foreignProse = (random: () => number): Promise<string[]> => foreignLines(PROSE, random)
export const foreignCode = (random: () => number): Promise<string[]> => foreignLines(CODE, random)
