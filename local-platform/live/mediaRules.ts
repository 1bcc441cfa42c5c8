import type { MediaUid } from '@protocol/mediaUids'
import {
  findScreenShareOwnerUid,
  isScreenShareUid,
  isServiceUid,
  screenShareUidFor,
  toBaseUid,
  toCompanionUid,
} from '@protocol/mediaUids'
import { breakoutChannelName } from '@protocol/room/records'
import { mediaNetworkOf } from './media/mediaNetwork'
import type { Live } from './live'
import type { LiveRoom } from './rooms/liveRoom'
import { maySend, shareRefusal } from './rooms/rights'
import { runsRoom } from './rooms/roles'
import { reviewVoices } from './translation/RoomVoices'

/** Who is behind a media client: a companion and a screen share belong to their person. */
function personOf(room: LiveRoom, uid: MediaUid) {
  const ownUid = isScreenShareUid(uid)
    ? findScreenShareOwnerUid(
        uid,
        [...room.places.keys()].map((key) => ({ uid: key })),
      )
    : String(toBaseUid(uid))
  return (ownUid && room.places.get(ownUid)) || null
}

/** Teaches the media network who may send, and that backstage people are seen and heard backstage only. */
export function setMediaRules(live: Live) {
  const roomOf = (channel: string) =>
    live.rooms.all().find(({ key }) => channel === key || channel.startsWith(`${key}-breakout-`)) ?? null

  mediaNetworkOf(live.platform).rules = {
    mayPublish(channel, uid) {
      const room = roomOf(channel)
      const place = room && personOf(room, uid)
      if (!room?.state || !place) return true
      const { participantId } = place.person
      return isScreenShareUid(uid)
        ? shareRefusal(room.state, participantId) === null
        : maySend(room.state, participantId)
    },
    mayReceive(channel, receiver, sender) {
      const room = roomOf(channel)
      const { state } = room ?? {}
      if (!room || !state || (isServiceUid(sender) && !isScreenShareUid(sender))) return true
      const isBackstage = (uid: MediaUid) => {
        const place = personOf(room, uid)
        return place !== null && state.greenRoomParticipants.includes(place.person.participantId)
      }
      if (!isBackstage(sender)) return true
      const listener = personOf(room, receiver)
      return listener !== null && (isBackstage(receiver) || runsRoom(state, listener))
    },
  }
}

/** After a change of roles or of the green room: what is no longer allowed ends at once. */
export function refreshMedia({ platform }: Live, room: LiveRoom) {
  const { key, state } = room
  reviewVoices(room)
  const media = mediaNetworkOf(platform)
  media.refresh(key)
  for (const { roomId } of state?.breakouts?.rooms ?? []) media.refresh(`${key}-breakout-${roomId}`)
}

/** Ends the media of everybody, of one screen share, or of one person with their companion and screen share. */
export function endMedia({ platform }: Live, { key, state }: LiveRoom, uid?: MediaUid) {
  const media = mediaNetworkOf(platform)
  const isPerson = uid !== undefined && !isScreenShareUid(uid)
  const clients = isPerson ? [uid, screenShareUidFor(uid), toCompanionUid(uid) ?? uid] : [uid]
  const breakouts = (state?.breakouts?.rooms ?? []).map(({ roomId }) => breakoutChannelName(key, roomId))
  for (const channel of [key, ...breakouts]) for (const client of clients) media.putOut(channel, client)
}
