/*
 * Turns the roster and the room's facts into the rows of the people panel. The room's lists may
 * name a person by participant id or by media uid, so they are first made into lookups that accept
 * both. Each person who isn't banned then becomes a row, and the webinar viewers follow after
 * them. Nothing is kept between calls: how long somebody's media has been awaited comes from the
 * caller through waitedMs.
 */
import { idText } from '@protocol/fields'
import { canPresentRole, isWebinarLikeSessionType } from '@protocol/roles'
import { translate } from '@/lib/language/translate'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import type { NetworkQuality } from '@/realtime/media/statistics'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { PeopleRosterEntry } from './buildPeopleRoster'
import type { NetworkQualityWord, PeopleListRow, WebinarViewerEntry } from './PeopleListRow'

const MEDIA_CONNECT_TIMEOUT_MS = 20_000

export interface RowFacts
  extends
    Pick<
      MeetingStateValue,
      | 'sessionType'
      | 'roleAssignments'
      | 'raisedHands'
      | 'brbParticipants'
      | 'categoryAssignments'
      | 'breakoutAssignments'
      | 'lockedParticipants'
      | 'greenRoomParticipants'
      | 'shadowBannedParticipants'
      | 'bannedParticipants'
      | 'spotlightedParticipants'
    >,
    Pick<RealtimeSession, 'joined' | 'activeSpeakerId' | 'networkQualities' | 'participantPlaybackVolumes'> {
  /** The user of this page decides who is on stage. */
  managesStage: boolean
  /** Nobody from the audience can be brought on stage, except speakers who were there before. */
  stageAccessOff: boolean
  /** The breakout room that this page is in or visits. */
  ownBreakoutRoomId: string | null
  webinarViewers: readonly WebinarViewerEntry[]
}

/** The media network's grade in a word; an unknown link counts as healthy. */
function networkQualityWord(quality: NetworkQuality | undefined): NetworkQualityWord {
  // The downlink counts only if the uplink's grade is 0 or missing. Uplink 0 with downlink 3 gives
  // 'fair', while uplink 2 with downlink 5 gives 'good'. Grades above 3 are 'poor'.
  const grade = quality?.uplinkNetworkQuality || quality?.downlinkNetworkQuality || 0
  if (grade <= 2) return 'good'
  return grade === 3 ? 'fair' : 'poor'
}

/**
 * Lists both ids of each entry, for lists whose entries are objects instead of plain ids.
 */
const idsOf = (entries: readonly Record<string, unknown>[]) =>
  entries.flatMap(({ participantId, agoraUid }) => [idText(participantId), idText(agoraUid)])

/** Returns whether a list holds a person under either of their ids. */
function membership(ids: readonly string[]) {
  // Made once per list, so that checking a person doesn't search the list again for each row.
  const members = new Set(ids.map(idText))
  return ({ id, meetingParticipantId }: PeopleRosterEntry) =>
    members.has(meetingParticipantId) || members.has(id)
}

/**
 * Returns a list so that flatMap drops a viewer without any session id, for whom no stable row id
 * could be made. Viewers have no devices in the room, so the remaining fields are fixed values.
 */
function viewerRow({ sessionId, viewerSessionId, name, email = '' }: WebinarViewerEntry): PeopleListRow[] {
  if (!sessionId && !viewerSessionId) return []
  // The prefix keeps viewers apart from participants in maps keyed by row id. A sessionId of 'a1'
  // gives 'wv:a1'; viewerSessionId is used if sessionId is missing or empty.
  const id = `wv:${sessionId || viewerSessionId}`
  return [
    {
      id,
      agoraUid: id,
      name: name || translate('Viewer'),
      email,
      avatar: null,
      role: 'viewer',
      isLocal: false,
      isWebinarViewer: true,
      isAudience: true,
      isOnStage: false,
      isBackstage: false,
      canBeStaged: false,
      mediaConnectionState: 'connected',
      networkQuality: 'good',
      areDevicesKnown: false,
      isMuted: true,
      isCameraOn: false,
      isSpeaking: false,
      volume: 100,
      raisedHandParticipantId: null,
      handRaisedAt: null,
      isBRB: false,
      category: null,
      breakoutRoom: null,
      controlsLocked: false,
      isShadowBanned: false,
      isSpotlighted: false,
      unmuteRequested: false,
    },
  ]
}

/** The rows as the room has them. `waitedMs` says how long somebody's media has been awaited. */
export function buildPeopleListRows(
  roster: Iterable<PeopleRosterEntry>,
  facts: RowFacts,
  waitedMs: (uid: string) => number,
): PeopleListRow[] {
  const isBanned = membership(facts.bannedParticipants)
  const isAway = membership(idsOf(facts.brbParticipants))
  const isLocked = membership(facts.lockedParticipants)
  const isBackstage = membership(facts.greenRoomParticipants)
  const isShadowBanned = membership(facts.shadowBannedParticipants)
  const isSpotlighted = membership(idsOf(facts.spotlightedParticipants))
  // Files each hand under both ids of its owner. If two hands share an id, the later one in the
  // list wins.
  const hands = new Map(facts.raisedHands.flatMap((hand) => idsOf([hand]).map((id) => [id, hand] as const)))

  const rowOf = (entry: PeopleRosterEntry): PeopleListRow => {
    const { id: uid, meetingParticipantId: id, role, isLocal } = entry
    // An attendee belongs to the audience only in webinar-like sessions; in others they are
    // expected to send media like a presenter.
    const isAudience =
      role === 'viewer' || (role === 'attendee' && isWebinarLikeSessionType(facts.sessionType))
    const breakout = facts.breakoutAssignments[uid] ?? facts.breakoutAssignments[id]
    // Null stands for the main room on both sides, so two people outside the breakout rooms are in
    // reach of each other. Someone backstage is out of reach whatever their room.
    const isInReach = (breakout?.roomId ?? null) === facts.ownBreakoutRoomId && !isBackstage(entry)
    // Without this page's own media connection, missing media says nothing about the others.
    const sendsMediaHere = isInReach && !isAudience && !isLocal
    // An entry that doesn't come from the snapshot isn't awaited. Audience members, the user
    // themselves and people out of reach aren't either, and show as 'connected'.
    const isAwaited = sendsMediaHere && entry.fromSnapshot && facts.joined
    // Calls waitedMs only for people who are awaited. This matters because PeopleRows notes the
    // start of the wait in that call. A wait of 19,999 ms is still 'connecting', and one of 20,000
    // is 'failed'.
    const awaitedState = isAwaited && waitedMs(uid) >= MEDIA_CONNECT_TIMEOUT_MS ? 'failed' : 'connecting'
    const hand = hands.get(id) ?? hands.get(uid)
    // While somebody is awaited, their network quality stays 'connecting' even after the
    // connection state has become 'failed', and they don't count as speaking. With stage access
    // off, a person can still be staged if their role may present or if roleAssignments has an
    // entry under their participant id.
    return {
      id,
      agoraUid: uid,
      name: entry.displayName || (isLocal ? translate('You') : translate('Participant {id}', { id: uid })),
      email: '',
      avatar: entry.avatar,
      role,
      isLocal,
      isWebinarViewer: false,
      isAudience,
      isOnStage: canPresentRole(role),
      isBackstage: isBackstage(entry),
      canBeStaged:
        facts.managesStage && (!facts.stageAccessOff || canPresentRole(role) || id in facts.roleAssignments),
      mediaConnectionState: isAwaited ? awaitedState : 'connected',
      networkQuality: isAwaited ? 'connecting' : networkQualityWord(facts.networkQualities.get(uid)),
      areDevicesKnown: isLocal || !entry.fromSnapshot,
      isMuted: !entry.micOn,
      isCameraOn: entry.webcamOn,
      isSpeaking: !isAwaited && facts.activeSpeakerId === uid,
      volume: facts.participantPlaybackVolumes[uid] ?? 100,
      raisedHandParticipantId: hand?.participantId ?? null,
      handRaisedAt: hand?.raisedAt ?? null,
      isBRB: isAway(entry),
      category: facts.categoryAssignments[id] ?? facts.categoryAssignments[uid] ?? null,
      breakoutRoom: breakout?.roomName ?? null,
      controlsLocked: isLocked(entry),
      isShadowBanned: isShadowBanned(entry),
      isSpotlighted: isSpotlighted(entry),
      unmuteRequested: false,
    }
  }
  // Copies the roster into an array first, since it may be an iterator that can be read once.
  // Banned people are dropped before their rows are built, so no wait is recorded for them.
  const present = [...roster].filter((entry) => !isBanned(entry))
  return [...present.map(rowOf), ...facts.webinarViewers.flatMap(viewerRow)]
}
