const MODULUS = 2 ** 31 - 1

/** Draws whole numbers from 0 to below a limit: the same ones in every run with the seed. */
export function seededNumbers(seed: number): (limit: number) => number {
  let state = seed
  return (limit) => {
    state = (state * 48271) % MODULUS
    return state % limit
  }
}

/** Stands for `Math.random`, with the same numbers in every run with the seed. */
export function seededRandom(seed: number): () => number {
  const draw = seededNumbers(seed)
  return () => draw(MODULUS) / MODULUS
}
