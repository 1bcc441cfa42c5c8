/** Small letters without accents, and straight apostrophes: "Inês O’Neill" becomes "ines o'neill". */
export const plainLetters = (words: string): string =>
  words.normalize('NFD').replace(/\p{M}/gu, '').replace(/[‘’]/g, "'").toLowerCase()
