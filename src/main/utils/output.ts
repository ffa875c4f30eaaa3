/** Resolves when the text has left the process, also where a pipe takes it later. */
export function writeToOutput(text: string): Promise<void> {
  return new Promise((resolve) => {
    process.stdout.write(text, () => resolve())
  })
}
