import type { SendState } from '@protocol/mediaSignaling'
import { isScreenShareUid } from '@protocol/mediaUids'
import { breakoutChannelName } from '@protocol/room/records'
import { breakoutOf, isBreakoutOpenTo } from './breakouts/breakoutAssignments'
import { isOfFormerOwner, isGrantGood } from './doors/isGrantGood'
import { hasUid } from './doors/mediaUidOwners'
import type { LivePlatform } from './live'
import { mediaNetworkOf } from './media/mediaNetwork'
import type { MediaRights, MediaVerdict } from './media/MediaRights'
import type { MediaHolder, MediaTokenContent } from './media/tokens'
import { presentStandingOf } from './people/standingOfAccount'
import { isOutOfSight } from './people/talks'
import type { LiveRoom } from './rooms/liveRoom'
import type { Participant } from './rooms/participant'
import { isCameraBarred, maySend, waitsForStream } from './rooms/rights'
import { runsRoom } from './rooms/roles'
import type { RoomState } from './rooms/roomState'
import { endShare } from './stage/screenShares'

type Member = Extract<MediaHolder, { is: 'person' | 'voice' }>

/** People who only watch hear what the whole room hears. */
const AUDIENCE: MediaRights = {
  audio: 'off',
  video: 'off',
  isBackstage: false,
  hears: 'stage',
  isAudience: true,
}

/**
 * What others get of a shared screen: all of it while it is on the stage of its channel. Its client
 * sends a little earlier, because the room only shows what has been published.
 */
function sharingRights(
  live: LivePlatform,
  { key }: LiveRoom,
  state: RoomState,
  participant: Participant,
  channel: string,
): SendState {
  const { participantId } = participant.person
  const scope = channel === key ? '' : channel.slice(breakoutChannelName(key, '').length)
  if (state.stages[scope]?.screenShare.presenterId === participantId) return 'on'
  const { presenterId, until } = state.shareReservations[scope] ?? {}
  return presenterId === participantId && Number(until) > live.platform.clock.now() ? 'muted' : 'off'
}

/** The most that others get of a person's camera and microphone. */
function sendingRights(
  state: RoomState,
  participant: Participant,
  { holder, role }: MediaTokenContent,
): Record<'audio' | 'video', SendState> {
  const { participantId } = participant.person
  if (role === 'audience' || !maySend(state, participantId)) return AUDIENCE
  const video = isCameraBarred(state, participant) ? 'muted' : 'on'
  return {
    audio: participant.forceMuteVersion === null ? 'on' : 'muted',
    video: holder.is === 'voice' ? 'off' : video,
  }
}

/**
 * Whether a client only sends, beside its person's own one. It receives nothing, because one
 * admission is for one listener.
 */
const onlySends = ({ uid, holder }: MediaTokenContent) => holder.is === 'voice' || isScreenShareUid(uid)

/** Somebody on the room's list of people. */
function judgePerson(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  participant: Participant,
  token: MediaTokenContent,
): MediaVerdict {
  if (isOutOfSight(room, participant)) return 'waiting'
  // Pages leave a channel by themselves when their person moves to another room.
  if (!isChannelOpenTo(room, state, participant, token) || waitsForStream(state, participant))
    return 'waiting'
  // In a breakout room, people see and hear each other.
  const isBackstage =
    token.channel === room.key && state.greenRoomParticipants.includes(participant.person.participantId)
  // Whoever was taken off the stage is among the audience.
  const isWithTeam = isBackstage && maySend(state, participant.person.participantId)
  const ears = isWithTeam || runsRoom(state, participant) ? 'backstage' : 'stage'
  const hears = onlySends(token) ? 'nobody' : ears
  if (isScreenShareUid(token.uid)) {
    const share = sharingRights(live, room, state, participant, token.channel)
    return { audio: share, video: share, isBackstage, hears }
  }
  const { audio, video } = sendingRights(state, participant, token)
  return { audio, video, isBackstage, hears }
}

/**
 * Whether a channel is open to a participant. Everybody is in one room at a time, except those who
 * run the meeting. A screen on the main stage stays there when its person goes to a breakout room.
 */
function isChannelOpenTo(
  { key }: LiveRoom,
  state: RoomState,
  participant: Participant,
  { channel, uid }: MediaTokenContent,
): boolean {
  if (channel === key) {
    const isShown = state.stages['']?.screenShare.screenShareAgoraUid === uid
    return isShown || runsRoom(state, participant) || breakoutOf(state, participant) === null
  }
  const breakout = state.breakouts?.rooms.find(({ roomId }) => channel === breakoutChannelName(key, roomId))
  return breakout !== undefined && isBreakoutOpenTo(state, participant, breakout.roomId)
}

function judgeMember(
  live: LivePlatform,
  room: LiveRoom,
  token: MediaTokenContent,
  holder: Member,
): MediaVerdict {
  const { participantId, agoraUid } = holder
  // Somebody who knew an account's old password may have the id and the uid of its owner's page.
  if (holder.is === 'person' && isOfFormerOwner(live, room, holder)) return 'out'
  const participant = room.participants.get(agoraUid)
  if (room.state && participant?.person.participantId === participantId)
    return judgePerson(live, room, room.state, participant, token)
  if (holder.is === 'voice') return 'out'
  // An attendee's former uid is worth nothing beside the present one.
  const hasSeat = room.audience.seatOf(holder.viewerId, participantId) !== null
  const isWatching = !onlySends(token) && hasSeat && hasUid(live, room, holder)
  // Somebody who is also in the room hears what they hear there. From a breakout room, that is
  // nothing of the main one.
  if (isWatching && !room.participantOf(participantId) && token.channel === room.key) return AUDIENCE
  const standing = holder.accountUserId ? presentStandingOf(live, room, holder.accountUserId) : null
  return isGrantGood(live, room, holder, standing) ? 'waiting' : 'out'
}

/** Says what the client of a token may do in its channel now. People who are not in the room get nothing. */
function judge(live: LivePlatform, token: MediaTokenContent): MediaVerdict {
  const { holder, role } = token
  const most = role === 'host' ? 'on' : 'off'
  if (holder.is === 'tester') return { audio: most, video: most, isBackstage: false, hears: 'backstage' }
  const room = live.rooms.byId(holder.roomId)
  if (room?.sittingId !== holder.sittingId) return 'out'
  return holder.is === 'recorder' ? AUDIENCE : judgeMember(live, room, token, holder)
}

/** Updates the media when people come, leave or are put out, and when a host gives or takes a right. */
export function setMediaRules(live: LivePlatform) {
  const media = mediaNetworkOf(live.platform)
  media.judge = (token) => judge(live, token)
  live.rooms.followChanges(({ id }) => media.review(id))
  // Ends the share of a browser that is gone. Otherwise nobody could share until its person is
  // given up, too.
  media.lost.subscribe(({ uid, token: { holder } }) => {
    const room = holder.is === 'person' && isScreenShareUid(uid) ? live.rooms.byId(holder.roomId) : null
    for (const [scope, stage] of Object.entries(room?.state?.stages ?? {})) {
      const { screenShareAgoraUid, presenterId } = stage.screenShare
      if (room && screenShareAgoraUid === String(uid) && !room.participantOf(presenterId)?.socket)
        endShare(room, { scope, stage })
    }
  })
}
