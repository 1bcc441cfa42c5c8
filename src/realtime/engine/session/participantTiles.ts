import {
  findScreenShareOwnerUid,
  isScreenShareUid,
  isServiceUid,
  toCompanionUid,
  toUidKey,
} from '@protocol/mediaUids'
import { translate } from '@/lib/language/translate'
import type {
  MeetingParticipant,
  ParticipantMap,
} from '@/realtime/room/records/participants/MeetingParticipant'
import { findParticipantByIds } from '@/realtime/room/records/participants/participantIdentity'
import type { EngineInputs } from '../core/Engine'
import type { ParticipantTile } from './ParticipantTile'
import type { LocalRtcUser, RemoteAuxAudio, RemoteRtcUser } from './RealtimeSession'
import type { MediaPresence } from './RealtimeSessionOptions'

/** Uids whose picture is missing for a reason that their tile tells. */
export interface TileMarks {
  videoFallback: ReadonlySet<string>
  videoNotArriving: ReadonlySet<string>
  /** The connection between them and this page is broken. */
  linkBroken: ReadonlySet<string>
}

export interface TileInputs
  extends
    TileMarks,
    Pick<
      EngineInputs,
      'participants' | 'presenceByUid' | 'localDisplayName' | 'localAvatar' | 'heldBackTiles'
    > {
  localUid: string
  /** This page has joined, and lost its connection. */
  isOffline: boolean
  localUser: LocalRtcUser | null
  isMuted: boolean
  isCameraOn: boolean
  activeSpeakerId: string | null
  remoteUsers: readonly RemoteRtcUser[]
  /** The green room, for those who may not see it. */
  hiddenUids: ReadonlySet<string>
  /** Who has been in the channel before. */
  seenUids: ReadonlySet<string>
}

/** Whether the room says that the person is muted. Their sound then counts as silent, whatever the network carries. */
export const isMicMutedInRoom = (participants: ParticipantMap, uid: string): boolean =>
  findParticipantByIds(participants, uid)?.micMuted === true

/** The tiles of the stage: the own camera, the others in the room's order, then their screens. */
export function buildParticipantTiles(facts: TileInputs): ParticipantTile[] {
  const { localUser, localUid, heldBackTiles, hiddenUids } = facts
  const users = new Map(facts.remoteUsers.map((user) => [toUidKey(user.uid), user]))
  const expected = new Map(
    Object.entries(facts.presenceByUid).map(([key, presence]) => [
      toUidKey(presence.agoraUid) || key,
      presence,
    ]),
  )
  const isNamed = (uid: string) => expected.has(uid) || findParticipantByIds(facts.participants, uid) !== null
  const isReceived = (user?: RemoteRtcUser) =>
    !!user && (!!user.audioTrack || !!user.videoTrack || user.cameraAnnounced === true)
  // Newcomers are not told who is away, but the client of such a person can stay in the channel for a while.
  const isAway = (uid: string) => !facts.isOffline && !isNamed(uid) && !isReceived(users.get(uid))
  const isShown = (uid: string) =>
    uid !== localUid &&
    !isServiceUid(uid) &&
    !isAway(uid) &&
    !hiddenUids.has(uid) &&
    heldBackTiles !== 'all' &&
    !heldBackTiles?.has(uid)
  const cameras = [...new Set([...expected.keys(), ...users.keys()])]
    .filter(isShown)
    .map((uid) => remoteTile(facts, uid, users, expected.get(uid)))
  const screens = remoteScreens(facts).filter((user) => user.hasVideo)
  return [...(localUser ? [localTile(facts, localUser)] : []), ...cameras, ...screens.map(screenTile)]
}

/** The computer sound of the others' screens. */
export function listRemoteAuxAudio(facts: TileInputs): RemoteAuxAudio[] {
  return remoteScreens(facts).flatMap(({ uid, hasAudio, hasVideo, audioTrack }) => {
    const ownerUid = findScreenShareOwnerUid(uid, facts.remoteUsers, facts.localUid)
    return hasAudio && audioTrack ? [{ uid: toUidKey(uid), audioTrack, hasVideo, ownerUid }] : []
  })
}

/**
 * Puts the old records in the place of equal new ones, and returns the old list when nothing has
 * changed.
 */
export function keepUnchanged<Entry extends object>(
  before: readonly Entry[],
  fresh: readonly Entry[],
  idOf: (entry: Entry) => string,
): readonly Entry[] {
  const known = new Map(before.map((entry) => [idOf(entry), entry]))
  const entries = fresh.map((entry) => {
    const old = known.get(idOf(entry))
    const fields = Object.keys({ ...old, ...entry }) as (keyof Entry)[]
    return old && fields.every((field) => old[field] === entry[field]) ? old : entry
  })
  const isSame = entries.length === before.length && entries.every((entry, index) => entry === before[index])
  return isSame ? before : entries
}

const remoteScreens = ({ remoteUsers, hiddenUids }: TileInputs) =>
  remoteUsers.filter(({ uid }) => isScreenShareUid(uid) && !hiddenUids.has(toUidKey(uid)))

const cameraOf = (uid: string) =>
  ({ id: uid, rawUid: uid, ownerUid: uid, kind: 'camera', isScreenShare: false }) as const

const roleOf = ({ role, meetingRole }: MeetingParticipant) => role || meetingRole || null

function localTile(facts: TileInputs, { uid, audioTrack, videoTrack }: LocalRtcUser): ParticipantTile {
  const { isMuted, isCameraOn } = facts
  return {
    ...cameraOf(toUidKey(uid)),
    ownerParticipantId: toUidKey(uid),
    name: facts.localDisplayName || translate('You'),
    // The role that the room knows, so that all pages pick the same tile as the host's.
    role: roleOf(findParticipantByIds(facts.participants, toUidKey(uid)) ?? {}),
    avatar: facts.localAvatar,
    isLocal: true,
    isActive: true,
    isMuted,
    isCameraOn,
    isSpeaking: !isMuted && facts.activeSpeakerId === toUidKey(uid),
    audioTrack,
    videoTrack,
  }
}

function remoteTile(
  facts: TileInputs,
  uid: string,
  users: ReadonlyMap<string, RemoteRtcUser>,
  presence: MediaPresence | undefined,
): ParticipantTile {
  const user = users.get(uid)
  const person: MeetingParticipant & { logo?: string } = findParticipantByIds(facts.participants, uid) ?? {}
  const participantId = person.participantId || uid
  const callInterrupted = presence?.callInterrupted === true
  const voice = [users.get(toUidKey(toCompanionUid(uid))), user].find((client) => client?.hasAudio)
  const isMuted = !voice || callInterrupted || person.micMuted === true
  const wasHere = presence?.connectionState === 'disconnected' || facts.seenUids.has(uid)
  const isReconnecting = user ? facts.isOffline || facts.linkBroken.has(uid) : wasHere
  return {
    ...cameraOf(uid),
    participantId,
    ownerParticipantId: participantId,
    name: person.displayName || person.name || translate('Participant {uid}', { uid }),
    role: roleOf(person),
    isHost: !!person.isHost,
    accountUserId: person.accountUserId || null,
    avatar: person.avatar || person.logo || null,
    isLocal: false,
    callInterrupted,
    isConnecting: !user && !wasHere,
    isReconnecting,
    isMuted,
    isActive: !!user?.hasVideo,
    isCameraOn: !!user?.hasVideo,
    isCameraAnnounced: user?.cameraAnnounced === true,
    isVideoFallback: facts.videoFallback.has(uid),
    isVideoNotArriving: facts.videoNotArriving.has(uid),
    isSpeaking: !isMuted && facts.activeSpeakerId === uid,
    audioTrack: isMuted ? null : voice.audioTrack,
    videoTrack: isReconnecting ? null : (user?.videoTrack ?? null),
  }
}

const screenTile = ({ uid, hasAudio, audioTrack, videoTrack }: RemoteRtcUser): ParticipantTile => ({
  id: `screen-${uid}`,
  rawUid: toUidKey(uid),
  kind: 'screen-share',
  isScreenShare: true,
  ownerUid: null,
  participantId: `screen-${uid}`,
  ownerParticipantId: null,
  name: translate('Shared screen'),
  avatar: null,
  isLocal: false,
  isMuted: !hasAudio,
  isActive: true,
  isCameraOn: true,
  isSpeaking: false,
  audioTrack,
  videoTrack,
})
