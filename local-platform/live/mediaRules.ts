import type { SendState } from '@protocol/mediaSignalling'
import { isScreenShareUid } from '@protocol/mediaUids'
import { breakoutChannelName } from '@protocol/room/records'
import { isBreakoutOpenTo } from './breakouts/breakoutPlaces'
import { isGrantGood } from './doors/isGrantGood'
import type { Live } from './live'
import { mediaNetworkOf } from './media/mediaNetwork'
import type { MediaVerdict } from './media/MediaRights'
import type { MediaHolder, MediaTokenContent } from './media/tokens'
import { presentStandingOf } from './people/withdrawLostStanding'
import type { LiveRoom } from './rooms/liveRoom'
import type { Place } from './rooms/place'
import { isCameraBarred, isPresenting, maySend } from './rooms/rights'
import { runsRoom } from './rooms/roles'
import type { RoomState } from './rooms/roomState'
import { endShare } from './stage/screenShares'

type Member = Extract<MediaHolder, { is: 'person' | 'voice' }>

/** The place that the holder of a token has in the room now, on its list or among its audience. */
function placeOfHolder(room: LiveRoom, holder: Member): Place | null {
  const place = room.places.get(holder.agoraUid)
  if (place?.person.participantId === holder.participantId) return place
  return (holder.is === 'person' && room.audience.seats.get(holder.viewerId)?.place) || null
}

/** What reaches the others of a person's clients: of each medium the most that the room allows. */
function sendingRights(
  live: Live,
  state: RoomState,
  place: Place,
  { uid, holder, role }: MediaTokenContent,
): Record<'audio' | 'video', SendState> {
  const { participantId } = place.person
  if (isScreenShareUid(uid)) {
    const share = isPresenting(state, participantId, live.platform.clock.now()) ? 'on' : 'off'
    return { audio: share, video: share }
  }
  if (role === 'audience' || !maySend(state, participantId)) return { audio: 'off', video: 'off' }
  const video = isCameraBarred(state, place) ? 'muted' : 'on'
  return {
    audio: place.forceMuteVersion === null ? 'on' : 'muted',
    video: holder.is === 'voice' ? 'off' : video,
  }
}

const isBackstage = ({ greenRoomParticipants }: RoomState, { person }: Place) =>
  greenRoomParticipants.includes(person.participantId)

function judgeMember(live: Live, room: LiveRoom, token: MediaTokenContent, holder: Member): MediaVerdict {
  const { state } = room
  const place = placeOfHolder(room, holder)
  if (!state || !place) {
    if (holder.is === 'voice') return 'out'
    const standing = holder.accountUserId ? presentStandingOf(live, room, holder.accountUserId) : null
    return isGrantGood(live, room, holder, standing) ? 'waiting' : 'out'
  }
  // Pages leave a channel by themselves when their person moves to another room.
  if (!isChannelOpenTo(room, state, place, token.channel)) return 'waiting'
  const isThere = isBackstage(state, place)
  return {
    ...sendingRights(live, state, place, token),
    isBackstage: isThere,
    hearsBackstage: isThere || runsRoom(state, place),
  }
}

function isChannelOpenTo({ key }: LiveRoom, state: RoomState, place: Place, channel: string): boolean {
  if (channel === key) return true
  const breakout = state.breakouts?.rooms.find(({ roomId }) => channel === breakoutChannelName(key, roomId))
  return breakout !== undefined && isBreakoutOpenTo(state, place, breakout.roomId)
}

/** Says what the client of a token may do in its channel now. Whoever is nobody in the room gets nothing. */
function judge(live: Live, token: MediaTokenContent): MediaVerdict {
  const { holder, role } = token
  const most = role === 'host' ? 'on' : 'off'
  if (holder.is === 'tester') return { audio: most, video: most, isBackstage: false, hearsBackstage: true }
  const room = live.rooms.byId(holder.roomId)
  if (room?.sittingId !== holder.sittingId) return 'out'
  if (holder.is !== 'recorder') return judgeMember(live, room, token, holder)
  return { audio: 'off', video: 'off', isBackstage: false, hearsBackstage: false }
}

/** Lets the media follow the rooms: whoever comes, goes or is put out, and each right that a host gives or takes. */
export function setMediaRules(live: Live) {
  const media = mediaNetworkOf(live.platform)
  media.judge = (token) => judge(live, token)
  live.rooms.changed.subscribe(({ key }) =>
    media.review((channel) => channel === key || channel.startsWith(breakoutChannelName(key, ''))),
  )
  // A share whose browser is gone keeps nobody else from sharing until its person is given up, too.
  media.lost.subscribe(({ uid, token: { holder } }) => {
    const room = holder.is === 'person' && isScreenShareUid(uid) ? live.rooms.byId(holder.roomId) : null
    for (const [scope, stage] of Object.entries(room?.state?.stages ?? {})) {
      const { screenShareAgoraUid, presenterId } = stage.screenShare
      if (room && screenShareAgoraUid === String(uid) && !room.placeOf(presenterId)?.socket)
        endShare(room, { scope, stage })
    }
  })
}
