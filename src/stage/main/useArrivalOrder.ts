import { useState } from 'react'
import { type TileFacts, tileKey } from '../rules/tiles/TileFacts'

/** Compares two tiles, also of people who have left. */
export type TileOrder = (one: TileFacts, other: TileFacts) => number

/** The own tile, then the others as they came: a newcomer takes the last place and pushes nobody aside. */
export function useArrivalOrder(tiles: readonly TileFacts[]): TileOrder {
  const [arrivals, setArrivals] = useState<string[]>([])
  const newcomers = tiles.map(tileKey).filter((key) => !arrivals.includes(key))
  if (newcomers.length > 0) setArrivals([...arrivals, ...newcomers])
  const placeOf = (tile: TileFacts) => (tile.isLocal ? -1 : arrivals.indexOf(tileKey(tile)))
  return (one, other) => placeOf(one) - placeOf(other)
}
