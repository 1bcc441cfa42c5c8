/*
 * Collects the other people of the room who can be mentioned, from tiles first and then from the
 * room's records. The chat's people keep the result as their candidates, and hasPartnerLeft reads
 * that list as who is still present, so leaving somebody out here also makes their private
 * conversation count as abandoned.
 */
import type { ParticipantMap } from '@/realtime/room/records/participants/MeetingParticipant'
import {
  firstName,
  isControlLabel,
  isLocalPerson,
  isPerson,
  sightingsOfRoom,
  sightingsOfTiles,
  type LocalPerson,
  type PersonTile,
} from './peopleSources'

/** Somebody who can be named after an "@". */
export interface MentionCandidate {
  id: string
  name: string
  agoraUid: string
  avatar: string | null
  /** The assistant. */
  isAgent?: boolean
}

interface CandidateSources extends LocalPerson {
  agoraParticipants?: readonly PersonTile[]
  snapshotParticipants?: ParticipantMap
}

/**
 * Everybody else who has a name, people on tiles first. Somebody whose connection is broken can
 * still be named.
 */
export function buildMentionCandidates(sources: CandidateSources = {}): MentionCandidate[] {
  const { agoraParticipants = [], snapshotParticipants: people = {} } = sources
  const candidates: MentionCandidate[] = []
  const taken = new Set<string>()
  for (const sighting of [...sightingsOfTiles(agoraParticipants, people), ...sightingsOfRoom(people)]) {
    const { id, uid, record, tile } = sighting
    // With a tile, the record's displayName goes before its name; without one, the order is
    // reversed.
    const name = tile
      ? firstName(tile.name, record.displayName, record.name)
      : firstName(record.name, record.displayName)
    // A sighting skipped here claims no ids. If a tile is called "Mute all" but the room's record
    // says "Hana", the tile is passed over and the record still yields Hana.
    if (!id || !name || isControlLabel(name) || taken.has(id) || taken.has(uid)) continue
    if (tile?.isLocal || !isPerson(sighting) || isLocalPerson(sighting, name, sources)) continue
    taken.add(id).add(uid)
    candidates.push({ id, name, agoraUid: uid, avatar: (tile ?? record).avatar ?? null })
  }
  return candidates
}
