/** Outlines in a square of 100 × 100, as SVG paths. */
export const POTS = {
  vase: 'M38 14H62C62 28 80 36 78 60C77 78 67 92 62 92H38C33 92 23 78 22 60C20 36 38 28 38 14Z',
  bowl: 'M10 46H90C90 70 74 86 61 89V94H39V89C26 86 10 70 10 46Z',
  mug: 'M24 30H70V84Q70 92 62 92H32Q24 92 24 84ZM70 42H76Q90 42 90 57T76 72H70V65H76Q82 65 82 57T76 49H70Z',
  bottle: 'M43 8H57V34C57 44 76 48 76 68C76 84 68 92 62 92H38C32 92 24 84 24 68C24 48 43 44 43 34Z',
} as const

export type Pot = keyof typeof POTS

/** The shape of running glaze. The parts of a pot below it get the glaze's colour. */
export const GLAZE = 'M0 0H100V56Q94 72 88 56T76 58T64 56T52 62T40 56T28 60T16 56T4 58T0 56Z'

export interface PotColors {
  clay: string
  glaze: string
  ground: string
}

const drawPot = (pot: Pot, { clay, glaze }: Omit<PotColors, 'ground'>, place: string, id: string) =>
  `<g transform="${place}"><clipPath id="${id}"><path d="${POTS[pot]}"/></clipPath>
  <ellipse cx="50" cy="94" rx="34" ry="4" fill="#000" opacity=".14"/>
  <g clip-path="url(#${id})"><path fill="${clay}" d="M0 0H100V100H0Z"/><path fill="${glaze}" d="${GLAZE}"/>
  <path fill="#fff" opacity=".16" d="M0 0H38V100H0Z"/></g></g>`

/** A square picture of one pot, for a product. */
export const potPicture = (pot: Pot, colors: PotColors) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="600" viewBox="0 0 600 600">
  <path fill="${colors.ground}" d="M0 0H600V600H0Z"/><path fill="#fff" opacity=".25" d="M0 452H600V600H0Z"/>
  ${drawPot(pot, colors, 'translate(100 78) scale(4)', 'pot')}</svg>`

/** A wide picture of a full shelf, for covers and backdrops. */
export function shelfPicture(
  ground: string,
  board: string,
  pots: readonly (readonly [Pot, string, string])[],
) {
  const row = pots.map(([pot, clay, glaze], index) =>
    drawPot(
      pot,
      { clay, glaze },
      `translate(${630 + 270 * (index - (pots.length - 1) / 2)} 306) scale(3.4)`,
      `pot${index}`,
    ),
  )
  return `<svg xmlns="http://www.w3.org/2000/svg" width="1600" height="900" viewBox="0 0 1600 900">
  <path fill="${ground}" d="M0 0H1600V900H0Z"/><path fill="#fff" opacity=".07" d="M0 0H1600L0 700Z"/>
  ${row.join('\n  ')}<path fill="${board}" d="M0 630H1600V656H0Z"/></svg>`
}

/** The mark of the business: a bowl with two waves of glaze. */
export const markPicture = (color: string, ground: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256" viewBox="0 0 100 100">
  <rect width="100" height="100" rx="24" fill="${ground}"/>
  <path fill="${color}" d="M20 44H80C80 64 68 76 58 78V82H42V78C32 76 20 64 20 44Z"/>
  <path fill="none" stroke="${color}" stroke-width="5" stroke-linecap="round" d="M36 34q4-6 0-12M50 34q4-6 0-12M64 34q4-6 0-12"/></svg>`
