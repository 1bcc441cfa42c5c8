/*
 * Keeps the list of people up to date from four live sources: the room, the media session, the
 * user's role and the webinar viewers. A read gathers the facts, rebuilds the rows if the facts or
 * the tick have changed, and otherwise returns the previous array. Corrections from recent actions
 * are laid over the room's rows until they are settled. Since some changes come from time passing
 * alone, a timer raises the tick while somebody is connecting or a correction is pending.
 */
import type { PermissionRole } from '@protocol/roles'
import { mayManageStage } from '@protocol/room/stageRights'
import { createLive, createLiveRecord, type Live, type LiveRecord } from '@/lib/live/Live'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { buildPeopleListRows, type RowFacts } from './buildPeopleListRows'
import { buildPeopleRoster, type RosterFacts } from './buildPeopleRoster'
import {
  CORRECTION_LASTS_MS,
  correctRow,
  settleCorrection,
  type Correction,
  type ParticipantOverride,
} from './corrections'
import type { PeopleListRow, WebinarViewerEntry } from './PeopleListRow'

/**
 * The pause before rows that depend on the clock are worked out again. A passed time limit may
 * show up to about this much late.
 */
const RECHECK_MS = 2_000
/**
 * Shared, so that a missing list is the same value at each read. A fresh empty array would look
 * like a change.
 */
const NONE: readonly never[] = []
const NO_PLACES = {}

/** What the people of a room are read from. */
export interface PeopleSources {
  room: Live<MeetingStateValue>
  media: Live<RealtimeSession>
  role: Live<{ role: PermissionRole }>
  webinarViewers?: Live<readonly WebinarViewerEntry[]>
}

function readFacts({
  room: liveRoom,
  media: liveMedia,
  role,
  webinarViewers,
}: PeopleSources): RosterFacts & RowFacts {
  const room = liveRoom.get()
  const media = liveMedia.get()
  // Breakout rooms count only while their session is active; assignments left from one that isn't
  // are replaced by NO_PLACES.
  const breakouts = room.breakoutSession?.status === 'active' ? room.breakoutSession.rooms : null
  // A host visiting a breakout room is found in that room's list. This place wins over the page's
  // own breakout channel.
  const visited = breakouts?.find(({ visitingHostUids }) => visitingHostUids.includes(String(room.agoraUid)))
  return {
    snapshot: room.snapshot,
    participantId: room.participantId,
    currentHostId: room.currentHostId,
    cohostIds: room.cohostIds,
    roleAssignments: room.roleAssignments,
    sessionType: room.sessionType,
    raisedHands: room.raisedHands,
    brbParticipants: room.brbParticipants,
    categoryAssignments: room.categoryAssignments,
    breakoutAssignments: breakouts ? room.breakoutAssignments : NO_PLACES,
    ownBreakoutRoomId: visited?.roomId ?? room.breakoutChannel?.roomId ?? null,
    lockedParticipants: room.lockedParticipants,
    greenRoomParticipants: room.greenRoomParticipants,
    shadowBannedParticipants: room.shadowBannedParticipants,
    bannedParticipants: room.bannedParticipants,
    spotlightedParticipants: room.spotlightedParticipants,
    tiles: media.participants,
    managesStage: mayManageStage(role.get().role, room.hostControls),
    stageAccessOff: room.hostControls.stageAccessOff === true,
    joined: media.joined,
    activeSpeakerId: media.activeSpeakerId,
    networkQualities: media.networkQualities,
    participantPlaybackVolumes: media.participantPlaybackVolumes,
    localRole: role.get().role,
    webinarViewers: webinarViewers?.get() ?? NONE,
  }
}

/**
 * Compares field by field with ===. That works because the fields are plain values; a field
 * holding a freshly made object would make its row look changed at every build.
 */
const isSameRow = (one: PeopleListRow, other: PeopleListRow) =>
  (Object.keys(one) as (keyof PeopleListRow)[]).every((name) => one[name] === other[name])

/** The rows of a room. They are worked out only while somebody reads them, and an unchanged row stays the same object. */
export class PeopleRows implements Live<readonly PeopleListRow[]> {
  readonly #sources: PeopleSources
  readonly #facts: LiveRecord<RosterFacts & RowFacts>
  /** Grows when the rows are out of date although the room has not changed. */
  readonly #tick = createLive(0)
  /**
   * The facts and tick of the last build. While both are the same, get returns the rows without
   * building.
   */
  #builtFrom: { facts: object; tick: number } | null = null
  /**
   * The rows before corrections, by id; #rows holds what is shown.
   */
  #roomRows = new Map<string, PeopleListRow>()
  #rows: readonly PeopleListRow[] = NONE
  #corrections: readonly Correction[] = NONE
  /**
   * When the wait for somebody's media began, by uid.
   */
  #awaitedSince = new Map<string, number>()
  #recheck: ReturnType<typeof setTimeout> | undefined

  constructor(sources: PeopleSources) {
    this.#sources = sources
    this.#facts = createLiveRecord(readFacts(sources))
  }

  readonly get = (): readonly PeopleListRow[] => {
    this.#facts.patch(readFacts(this.#sources))
    const [facts, tick] = [this.#facts.get(), this.#tick.get()]
    if (this.#builtFrom?.facts !== facts || this.#builtFrom.tick !== tick) this.#build(facts)
    this.#builtFrom = { facts, tick }
    return this.#rows
  }

  /**
   * Passes on changes without working anything out; the listener's next get does that. A missing
   * viewers source is skipped.
   */
  readonly subscribe = (onChange: () => void): (() => void) => {
    const { room, media, role, webinarViewers } = this.#sources
    const ends = [room, media, role, webinarViewers, this.#tick].map((source) => source?.subscribe(onChange))
    return () => ends.forEach((end) => end?.())
  }

  /** A person as the room has them, without corrections; nothing once they have left. */
  roomRowOf(id: string): PeopleListRow | undefined {
    // Brings the map up to date first, as it is filled only by a build.
    this.get()
    return this.#roomRows.get(id)
  }

  /** Shows the outcome of an action before the room reports it. */
  correct(before: PeopleListRow, override: ParticipantOverride): void {
    this.#corrections = [...this.#corrections, { before, override, endsAt: Date.now() + CORRECTION_LASTS_MS }]
    this.#outdate()
  }

  /**
   * An arrow function, so that setTimeout can call it without losing this.
   */
  readonly #outdate = () => this.#tick.update((tick) => tick + 1)

  #build(facts: RosterFacts & RowFacts): void {
    const now = Date.now()
    const awaitedBefore = this.#awaitedSince
    // Refilled only with the people asked about in this build, so somebody who is no longer
    // awaited loses their start and begins at zero next time. Someone first asked about at 10,000
    // gets 0 then, and 20,000 at 30,000.
    this.#awaitedSince = new Map()
    const rows = buildPeopleListRows(buildPeopleRoster(facts).values(), facts, (uid) => {
      const since = awaitedBefore.get(uid) ?? now
      this.#awaitedSince.set(uid, since)
      return now - since
    })
    this.#roomRows = new Map(rows.map((row) => [row.id, row]))
    // Settled against the room's own rows. Against corrected rows, a correction would be compared
    // with its own effect.
    this.#corrections = this.#corrections.flatMap(
      (correction) => settleCorrection(correction, this.#roomRows.get(correction.before.id), now) ?? [],
    )
    this.#keepUnchanged(rows.flatMap((row) => correctRow(row, this.#corrections) ?? []))

    // Leaves one timer at most. It isn't set again once nobody is connecting and no correction
    // remains, or while nobody reads the rows.
    clearTimeout(this.#recheck)
    const isAnybodyConnecting = rows.some((row) => row.mediaConnectionState === 'connecting')
    if (isAnybodyConnecting || this.#corrections.length > 0)
      this.#recheck = setTimeout(this.#outdate, RECHECK_MS)
  }

  /**
   * Puts the earlier object in place of an equal row, and keeps the earlier array if length, order
   * and objects are all the same. Readers can then tell by identity that nothing changed.
   */
  #keepUnchanged(fresh: readonly PeopleListRow[]): void {
    const shown = new Map(this.#rows.map((row) => [row.id, row]))
    const rows = fresh.map((row) => {
      const known = shown.get(row.id)
      return known && isSameRow(known, row) ? known : row
    })
    if (rows.length !== this.#rows.length || rows.some((row, index) => row !== this.#rows[index]))
      this.#rows = rows
  }
}
