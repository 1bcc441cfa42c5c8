import { idText } from '@protocol/fields'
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

/** One person, under however many ids they have come. */
export interface ChatDirectoryEntry {
  /** The main participant id: where messages to them go. */
  id: string
  name: string
  /** Absent for somebody who is known from their messages only. */
  agoraUid?: string
  accountUserId: string | null
  aliasIds?: string[]
}

export type ChatDirectory = readonly ChatDirectoryEntry[]

export interface DirectorySources extends LocalPerson {
  liveParticipants?: readonly PersonTile[]
  snapshotParticipants?: ParticipantMap
  messages?: readonly { userId?: string; user?: unknown; accountUserId?: unknown }[]
}

const accountOf = (id: unknown) => idText(id) || null

function listEntries(sources: DirectorySources): ChatDirectoryEntry[] {
  const { liveParticipants = [], snapshotParticipants = {}, messages = [] } = sources
  const onTiles = sightingsOfTiles(liveParticipants, snapshotParticipants).map(
    ({ id, uid, record, tile }) => ({
      id,
      name: firstName(tile?.name, record.name) || `Participant ${uid}`,
      agoraUid: uid,
      accountUserId: accountOf(record.accountUserId),
    }),
  )
  const inRoom = sightingsOfRoom(snapshotParticipants).flatMap((sighting) => {
    const { id, uid, record } = sighting
    const name = firstName(record.name, record.displayName)
    const isListed =
      record.connectionState !== 'disconnected' &&
      isPerson(sighting) &&
      !isLocalPerson(sighting, name, sources)
    return isListed ? [{ id, name, agoraUid: uid, accountUserId: accountOf(record.accountUserId) }] : []
  })
  const inChat = messages
    .filter(({ user }) => user !== sources.localDisplayName)
    .map(({ userId, user, accountUserId }) => ({
      id: idText(userId),
      name: firstName(user),
      accountUserId: accountOf(accountUserId),
    }))
  return [...onTiles, ...inRoom, ...inChat].filter(({ id, name }) => id && name && !isControlLabel(name))
}

/** Who is who: the people of tiles, room and messages, each once. Ids of one account are one person. */
export function buildChatDirectory(sources: DirectorySources = {}): ChatDirectoryEntry[] {
  const directory: ChatDirectoryEntry[] = []
  const byId = new Map<string, ChatDirectoryEntry>()
  const byAccount = new Map<string | null, ChatDirectoryEntry>()
  for (const entry of listEntries(sources)) {
    const person = byId.get(entry.id) ?? byAccount.get(entry.accountUserId) ?? entry
    if (person === entry) directory.push(entry)
    else if (!byId.has(entry.id)) person.aliasIds = [...(person.aliasIds ?? []), entry.id]
    byId.set(entry.id, person)
    person.accountUserId ??= entry.accountUserId
    if (person.accountUserId && !byAccount.has(person.accountUserId))
      byAccount.set(person.accountUserId, person)
  }
  return directory
}

/** Every id under which a person may stand in a message or a conversation's key. */
const idsOfPerson = ({ id, agoraUid, aliasIds = [] }: ChatDirectoryEntry): string[] =>
  agoraUid ? [id, ...aliasIds, agoraUid] : [id, ...aliasIds]

/** Directories are replaced, never changed, so an index serves as long as its directory. */
const indexes = new WeakMap<ChatDirectory, Map<string, ChatDirectoryEntry>>()

/** The person who has this participant id, alias id or media uid. */
export function findInDirectory(directory: ChatDirectory, id: unknown): ChatDirectoryEntry | undefined {
  const index =
    indexes.get(directory) ??
    new Map([
      ...directory.flatMap((person) => idsOfPerson(person).map((one) => [one, person] as const)),
      ...directory.map((person) => [person.id, person] as const),
    ])
  indexes.set(directory, index)
  return index.get(idText(id))
}
