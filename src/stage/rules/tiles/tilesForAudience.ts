import { canPresentRole } from '@protocol/roles'

interface AudienceTile {
  kind?: string
  participantId?: string | null
  role?: string | null
  isCameraOn?: boolean
  isSpotlighted?: boolean
  hasRaisedHand?: boolean
}

/** Who has which role in the room, and who is looking. */
export interface AudienceFacts {
  hostId: string | null
  cohostIds: readonly string[]
  roleAssignments: Readonly<Record<string, unknown>>
  managesRoom: boolean
  isRecorder: boolean
}

/** The tiles that a page of the audience shows: those who present, and never the rest of the audience. */
export function tilesForAudience<Tile extends AudienceTile>(
  tiles: readonly Tile[],
  facts: AudienceFacts,
): Tile[] {
  return tiles.filter((tile) => {
    const id = tile.participantId ?? ''
    const role = facts.roleAssignments[id] ?? tile.role
    const runsRoom = id === facts.hostId || facts.cohostIds.includes(id)
    if (tile.kind === 'screen-share' || tile.isSpotlighted || runsRoom) return true
    if (facts.managesRoom && tile.hasRaisedHand) return true
    return role ? canPresentRole(role) : facts.isRecorder && tile.isCameraOn
  })
}
