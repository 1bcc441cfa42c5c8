import { useEffect, useState } from 'react'

/** Long enough for a double click to end, and for a press that had already begun. */
const ARRIVAL_MS = 500

/**
 * Whether a row of a list has just moved, or another row has taken its place. Somebody who presses
 * there now still means the row that was there before.
 */
export function useHasJustMoved(place: number | string): boolean {
  const [knownPlace, setKnownPlace] = useState(place)
  useEffect(() => {
    const timer = setTimeout(() => setKnownPlace(place), ARRIVAL_MS)
    return () => clearTimeout(timer)
  }, [place])
  return knownPlace !== place
}
