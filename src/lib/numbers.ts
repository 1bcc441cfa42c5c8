/** The value, or the bound that it goes beyond. */
export const clamp = (value: number, least: number, most: number): number =>
  Math.min(most, Math.max(least, value))

export const randomBetween = (least: number, most: number): number => least + Math.random() * (most - least)

/** One of the choices by chance; undefined for an empty list. */
export const pickRandom = <Choice>(choices: readonly Choice[]): Choice | undefined =>
  choices[Math.floor(Math.random() * choices.length)]
