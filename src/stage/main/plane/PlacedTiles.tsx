/*
 * Renders a slot for each placed tile, plus the tiles of people who have just left the session,
 * until their fade is over. useLeavingTiles compares each new placement with the last one while
 * rendering and keeps whoever is gone in its state. PlacedTiles merges both lists, sorts them by
 * arrival and makes the leaving ones inert.
 */
import { useEffect, useState } from 'react'
import type { Size } from '../../geometry/boxes'
import { tileKey } from '../../rules/tiles/TileFacts'
import type { StageParticipant } from '../../tile/StageSurroundings'
import { StageTile } from '../../tile/StageTile'
import type { PlacedTile } from '../arrangement/Arrangement'
import type { TileOrder } from '../useArrivalOrder'
import { Slot } from './Slot'

const LEAVE_MS = 300

interface PlacedTilesProps {
  placed: readonly PlacedTile[]
  /** Everybody in the session, on screen or not. */
  participants: readonly StageParticipant[]
  byArrival: TileOrder
  stage: Size
  isAnimated: boolean
  pinnedId: string | null
  onPin: (tileId: string) => void
  onSourceAspectChange: (tileId: string, aspect: number) => void
}

/** The tiles of people who have just left the session, for as long as they fade out. */
function useLeavingTiles(placed: readonly PlacedTile[], presentKeys: string[], isAnimated: boolean) {
  const [seen, setSeen] = useState<{ placed: readonly PlacedTile[]; leaving: readonly PlacedTile[] }>({
    placed,
    leaving: [],
  })
  // Somebody who is merely off screen still has a key here and does not fade. Whoever comes back
  // in time drops out of the leaving list, so the same tile is not drawn twice.
  const hasLeft = ({ tile }: PlacedTile) => isAnimated && !presentKeys.includes(tileKey(tile))
  // Setting state while rendering makes React render again before it draws, so a leaver does not
  // vanish for a frame first.
  if (seen.placed !== placed) setSeen({ placed, leaving: [...seen.leaving, ...seen.placed].filter(hasLeft) })

  const leavingKeys = seen.leaving.map(({ tile }) => tileKey(tile)).join()
  // It depends on the joined keys, not the array: the same leavers let the timer run on, while one
  // more leaver restarts it for all.
  useEffect(() => {
    if (!leavingKeys) return undefined
    const timer = setTimeout(() => setSeen((now) => ({ ...now, leaving: [] })), LEAVE_MS)
    return () => clearTimeout(timer)
  }, [leavingKeys])
  return seen.leaving
}

/** The tiles at their places. In the document they keep their order of arrival, since moving an element would restart it. */
export function PlacedTiles({
  placed,
  participants,
  byArrival,
  stage,
  isAnimated,
  pinnedId,
  ...actions
}: PlacedTilesProps) {
  const leaving = useLeavingTiles(placed, participants.map(tileKey), isAnimated)
  const ordered = [...placed, ...leaving].toSorted((one, other) => byArrival(one.tile, other.tile))
  return ordered.map((place) => {
    const { tile, box, density, z } = place
    const isLeaving = leaving.includes(place)
    return (
      <Slot key={tileKey(tile)} box={box} stage={stage} z={z} scrolls={place.isInStrip} inert={isLeaving}>
        <StageTile
          {...actions}
          tile={tile}
          density={density}
          hidesName={place.hidesName}
          fitMode={place.isCropped ? 'cover' : undefined}
          isPinned={tile.id === pinnedId}
        />
      </Slot>
    )
  })
}
