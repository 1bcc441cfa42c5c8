import { isRecord } from '@protocol/fields'
import type { RoomNotices } from '@protocol/room/events'
import { textOrNull, toIdTexts } from '../../records/fields'
import { mergeParticipantsSync } from '../../records/participants/mergeParticipants'
import type { Joining } from '../connection/Joining'
import type { RoomCore, RosterChange } from '../RoomCore'
import type { RoomSnapshot } from '../state/RoomState'
import { changePeople, type PeopleById, withoutFormerIds } from './mergePeople'

/** For this long after connecting, a list that lacks this person may be older than their join. */
const OWN_SEAT_GRACE_MS = 5_000

/** The room's people: the full list, and each change to it. */
export class Roster {
  readonly #room: RoomCore
  readonly #joining: Joining
  /** What changed since the connection began, until the full list is there; null afterwards. */
  #early: RosterChange[] | null = null
  #keepOwnUntil = 0

  constructor(room: RoomCore, joining: Joining) {
    this.#room = room
    this.#joining = joining
  }

  awaitList(): void {
    this.#early = []
    this.#keepOwnUntil = Date.now() + OWN_SEAT_GRACE_MS
  }

  /** After a move between servers, the held list is still complete. */
  forgetEarly(): void {
    this.#early = null
  }

  readonly change = (change: RosterChange): void => {
    this.#early?.push(change)
    this.#update(({ participants }) => ({ participants: changePeople(participants, change) }))
  }

  readonly take = (roster: Partial<RoomNotices['meeting-state:participants-sync']>): void => {
    if (!isRecord(roster.participants)) return
    const incoming = (this.#early ?? []).reduce<PeopleById>(changePeople, roster.participants)
    this.#early = null
    this.#update((held) => ({
      ...(roster.hostId === undefined
        ? {}
        : { hostId: textOrNull(roster.hostId), hostAgoraUid: textOrNull(roster.hostAgoraUid) }),
      ...(isRecord(roster.roleAssignments) ? { roleAssignments: roster.roleAssignments } : {}),
      ...(Array.isArray(roster.cohostIds) ? { cohostIds: toIdTexts(roster.cohostIds) } : {}),
      participants: this.#merge(held.participants, incoming, roster.rosterRepair === true),
    }))
    // Comes last: a page that has joined but does not know its role counts as audience, and would
    // stop sending.
    this.#joining.readRoster(incoming, roster.joinAttemptId)
  }

  #merge(held: PeopleById, incoming: PeopleById, isRepair: boolean): PeopleById {
    const { agoraUid } = this.#room.self
    const { participantId } = this.#room.inputs
    const own = { agoraUid, participantId, keepUntil: this.#keepOwnUntil }
    const merged: PeopleById = mergeParticipantsSync(withoutFormerIds(held, incoming), incoming, own)
    if (!isRepair) return merged
    // A repair list does not tell whose connection is up, so that is taken from the held list.
    const entries = Object.entries(merged).map(([uid, person]) => {
      const { connectionState, disconnectedAt = null } = held[uid] ?? {}
      return [uid, connectionState ? { ...person, connectionState, disconnectedAt } : person] as const
    })
    return Object.fromEntries(entries)
  }

  #update(change: (held: RoomSnapshot) => Partial<RoomSnapshot>): void {
    this.#room.store.change('snapshot', (held) => ({ ...held, ...change(held) }))
  }
}
