import { useEffect, useState } from 'react'

/** A double click is over by then, and so is a press that was on its way. */
const ARRIVAL_MS = 500

/**
 * Whether a list's row has just come to another place, or something else into one place: whoever presses there still means
 * what stood there before.
 */
export function useHasJustMoved(place: number | string): boolean {
  const [knownPlace, setKnownPlace] = useState(place)
  useEffect(() => {
    const timer = setTimeout(() => setKnownPlace(place), ARRIVAL_MS)
    return () => clearTimeout(timer)
  }, [place])
  return knownPlace !== place
}
