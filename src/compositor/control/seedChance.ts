const ownRandom = Math.random

/**
 * Makes the page's chance repeat from here on, so that particles fly the same way in every rendering. The page is a
 * document of its own, and nothing on it needs real chance.
 */
export function seedChance(seed: number): void {
  let state = Math.imul(seed + 1, 0x9e37_79b1)
  Math.random = () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

export function restoreChance(): void {
  Math.random = ownRandom
}
